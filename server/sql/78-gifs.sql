-- GIFs that people keep for themselves: short films, each with its poster beside it.

insert into app.limits values
  ('gifs', 200, null),
  ('gif_bytes', 8388608, null),
  -- A film of fifteen seconds is often a little longer.
  ('gif_ms', 15500, null);

create table my_gifs (
  id uuid primary key,
  user_id uuid not null references app.people on delete cascade,
  mime text not null,
  width int not null,
  height int not null,
  duration_ms int not null,
  size_bytes bigint not null,
  has_sound boolean not null,
  has_poster boolean not null,
  created_at timestamptz not null default app.now()
);
create index on my_gifs (user_id, created_at);
alter table my_gifs enable row level security;
create policy own on my_gifs using (user_id = app.me());
grant select, delete on my_gifs to authenticated;

create function app.gif_path(gif my_gifs) returns text language sql immutable as $$ select gif.user_id || '/' || gif.id $$;

create function app.need_gif_file(path text, mime text, size bigint) returns void language plpgsql stable as $$
declare name constant text := split_part(path, '/', 2);
begin
  perform app.need(path = app.me() || '/' || name and app.uuid_or_null(regexp_replace(name, '\.jpg$', '')) is not null
    and mime = any (case when name like '%.jpg' then '{image/jpeg}' else '{video/mp4,video/quicktime}'::text[] end), 'no_access');
  perform app.need(size <= app.allowed('gif_bytes'), 'too_large', '54000');
end $$;

create function app.gif_file_in_use(path text) returns boolean language sql stable as $$
  select exists (select from my_gifs where id = app.uuid_or_null(left(split_part(path, '/', 2), 36))
    and user_id::text = split_part(path, '/', 1))
$$;

create function app.readable_gifs(paths text[]) returns setof app.stored_files language sql stable security definer as $$
  select * from app.stored_files where bucket = 'gifs' and path = any (paths) and app.my_folder(bucket, path)
$$;
grant execute on function app.readable_gifs(text[]) to authenticated;

create function app.drop_gif_files() returns trigger language plpgsql security definer as $$ begin
  delete from app.stored_files where bucket = 'gifs' and path in (app.gif_path(old), app.gif_path(old) || '.jpg');
  return null;
end $$;
create trigger drop_files after delete on my_gifs for each row execute function app.drop_gif_files();

create function save_my_gif(p_id uuid, p_width int, p_height int, p_duration_ms int, p_sound boolean) returns void
language plpgsql security definer as $$
declare
  place constant text := app.me() || '/' || p_id;
  film app.stored_files;
begin
  perform app.hold_panel();
  -- Its answer was lost.
  if exists (select from my_gifs where id = p_id and user_id = app.me()) then return; end if;
  perform app.need(app.allowed('gifs') > (select count(*) from my_gifs where user_id = app.me()), 'VE072', 'VE072');
  select * into film from app.stored_files f where f.bucket = 'gifs' and f.path = place;
  perform app.need(found and p_width > 0 and p_height > 0 and p_duration_ms between 0 and app.allowed('gif_ms'), 'VE073', 'VE073');
  insert into my_gifs (id, user_id, mime, width, height, duration_ms, size_bytes, has_sound, has_poster)
  values (p_id, app.me(), film.mime, p_width, p_height, p_duration_ms, film.size, coalesce(p_sound, false), exists (
    select from app.stored_files f where f.bucket = 'gifs' and f.path = place || '.jpg'));
end $$;
