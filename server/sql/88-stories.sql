-- Photos that are shown for a day to the people one writes with.

insert into app.limits values ('stories', null, '24 hours');

create table stories (
  id uuid primary key default gen_random_uuid(),
  author_id uuid not null default app.me() references app.people on delete cascade,
  kind text not null default 'photo' check (kind = 'photo'),
  storage_path text not null unique,
  width int check (width > 0),
  height int check (height > 0),
  caption text check (app.units(caption) <= 200),
  created_at timestamptz not null default app.now()
);
create index on stories (author_id);
create index on stories (created_at);
alter table stories enable row level security;
create policy own on stories using (author_id = app.me());
grant select, delete, insert (author_id, kind, storage_path, width, height, caption) on stories to authenticated;

create function app.take_story() returns trigger language plpgsql security definer as $$ begin
  perform app.need(exists (select from app.stored_files
    where bucket = 'stories' and path = new.storage_path and owner_id = app.me()), 'no_access');
  return new;
end $$;
create trigger take before insert on stories for each row execute function app.take_story();

create function app.drop_story_file() returns trigger language plpgsql security definer as $$ begin
  delete from app.stored_files where bucket = 'stories' and path = old.storage_path;
  return null;
end $$;
create trigger drop_file after delete on stories for each row execute function app.drop_story_file();

create table app.story_views (
  story_id uuid references stories on delete cascade,
  user_id uuid references app.people on delete cascade,
  primary key (story_id, user_id)
);
create index on app.story_views (user_id);

-- Those the caller may see: anybody can open an empty chat with a stranger, so that takes a message from the author.
create view app.shown_stories as
select s.*, s.author_id = app.me() or exists (
  select from app.story_views v where v.story_id = s.id and v.user_id = app.me()) as seen
from stories s
where s.created_at > app.since('stories') and (s.author_id = app.me() or (
  -- First, or each look would weigh everybody's stories.
  s.author_id in (select app.known_people(app.me())) and not app.blocked(s.author_id, app.me()) and (
    s.author_id in (select m.user_id from conversation_members m join conversations c on c.id = m.conversation_id
      where c.kind = 'group' and c.id in (select app.my_conversations()))
    or app.has_written(s.author_id, app.me()))));

create function list_stories() returns table (
  author_id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text, decoration text,
  cover_path text, total bigint, unseen bigint, last_at timestamptz
) language sql stable security definer as $$
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path, p.decoration,
    (array_agg(s.storage_path order by s.created_at desc))[1], count(*), count(*) filter (where not seen), max(s.created_at)
  from app.shown_stories s join app.people p on p.id = s.author_id
  group by p.id order by bool_and(seen), max(s.created_at) desc
$$;

create function author_stories(p_author uuid) returns table (
  id uuid, kind text, storage_path text, width int, height int, duration_ms int, caption text, created_at timestamptz,
  seen boolean, views bigint
) language sql stable security definer as $$
  select id, kind, storage_path, width, height, null::int, caption, created_at, seen,
    (select count(*) from app.story_views where story_id = s.id)
  from app.shown_stories s where author_id = p_author order by created_at
$$;

create function see_story(p_story uuid) returns void language sql security definer as $$
  insert into app.story_views select id, app.me() from app.shown_stories where id = p_story and author_id <> app.me()
  on conflict do nothing
$$;

create function app.readable_stories(paths text[]) returns setof app.stored_files
language sql stable security definer as $$
  select f.* from app.stored_files f join app.shown_stories on storage_path = f.path
  where f.bucket = 'stories' and f.path = any (paths)
$$;
grant execute on function app.readable_stories(text[]) to authenticated;
