-- People's own stickers: pictures and sounds that everybody may load, packs, and what each has in their panel.

insert into app.limits values
  -- Of one person, outside of packs.
  ('stickers', 200, null),
  ('pack_stickers', 120, null),
  ('sticker_packs', 50, null),
  ('sticker_bytes', 2097152, null),
  ('sticker_sound_bytes', 614400, null),
  ('sticker_sound_ms', 5000, null),
  ('sticker_jobs', 200, '1 hour');

create table app.sticker_packs (
  id uuid primary key default gen_random_uuid(),
  maker_id uuid references app.people on delete set null,
  title text not null
);

-- They stay when nobody has them in a panel: messages show them.
create table app.stickers (
  -- The name of its picture.
  id uuid primary key,
  maker_id uuid references app.people on delete set null,
  pack_id uuid references app.sticker_packs on delete set null,
  emoji text not null check (app.units(emoji) <= 32),
  mime text not null,
  sound text,
  sound_ms int,
  place bigint not null generated always as identity
);
create index on app.stickers (pack_id, place);
create index on app.stickers (sound) where sound is not null;
create index on messages (sticker_sound) where sticker_sound is not null;

create table app.panel_stickers (
  user_id uuid not null references app.people on delete cascade,
  sticker_id uuid not null references app.stickers on delete cascade,
  place bigint not null generated always as identity,
  primary key (user_id, sticker_id)
);

create table app.panel_packs (
  user_id uuid not null references app.people on delete cascade,
  pack_id uuid not null references app.sticker_packs on delete cascade,
  place bigint not null generated always as identity,
  primary key (user_id, pack_id)
);

-- Pages show these from the app's own address: nothing else may lie there.
create function app.need_sticker_file(path text, mime text, size bigint) returns void language plpgsql stable as $$ begin
  perform app.need(path = app.uuid_or_null(path)::text, 'no_access');
  perform app.need(mime in ('image/webp', 'image/png', 'image/gif') or app.is_sticker_sound(mime), 'no_access');
  perform app.need(size <= app.allowed(case when mime like 'image/%' then 'sticker_bytes' else 'sticker_sound_bytes' end),
    'too_large', '54000');
end $$;

create function app.is_sticker_sound(mime text) returns boolean language sql immutable as $$
  select mime in ('audio/mpeg', 'audio/mp3', 'audio/mp4', 'audio/m4a', 'audio/x-m4a', 'audio/wav', 'audio/x-wav')
$$;

create function app.sticker_file_in_use(path text) returns boolean language sql stable as $$
  select exists (select from app.stickers where id = app.uuid_or_null(path))
    or exists (select from app.stickers where sound = path)
    or exists (select from messages where sticker_sound = path)
$$;

create function app.my_sticker_file(path text) returns app.stored_files language sql stable as $$
  select f from app.stored_files f where f.bucket = 'stickers' and f.path = my_sticker_file.path and f.owner_id = app.me()
$$;

-- Limits are counted by one request of a person at a time.
create function app.hold_panel() returns void language sql as
$$ select from app.people where id = app.me() for no key update $$;

create function app.need_sticker_room() returns void language plpgsql as $$ begin
  perform app.need(app.allowed('stickers') > (
    select count(*) from app.panel_stickers where user_id = app.me()), 'VE054', 'VE054');
end $$;

create function app.need_my_pack(pack uuid) returns void language plpgsql stable as $$ begin
  perform app.need(exists (select from app.sticker_packs where id = pack and maker_id = app.me()), 'VE055', 'VE055');
end $$;

create function app.pack_title(title text) returns text language plpgsql stable as $$
declare kept constant text := app.trim(left(app.trim(regexp_replace(title, '\s+', ' ', 'g')), 64));
begin
  perform app.need(kept <> '', 'VE056', 'VE056');
  return kept;
end $$;

create function my_stickers() returns table (sticker_id uuid, emoji text, mime text, mine boolean)
language sql stable security definer as $$
  select s.id, s.emoji, s.mime, s.maker_id is not distinct from app.me()
  from app.panel_stickers p join app.stickers s on s.id = p.sticker_id
  where p.user_id = app.me() order by p.place desc
$$;

create function create_sticker(p_id uuid, p_emoji text, p_pack uuid default null) returns void
language plpgsql security definer as $$
declare file constant app.stored_files := app.my_sticker_file(p_id::text);
begin
  perform app.hold_panel();
  -- Its answer was lost.
  if exists (select from app.stickers where id = p_id and maker_id = app.me()) then return; end if;
  perform app.need(file.mime like 'image/%', 'VE055', 'VE055');
  if p_pack is null then
    perform app.need_sticker_room();
  else
    perform app.need_my_pack(p_pack);
    perform app.need(app.allowed('pack_stickers') > (
      select count(*) from app.stickers where pack_id = p_pack), 'VE058', 'VE058');
  end if;
  insert into app.stickers (id, maker_id, pack_id, emoji, mime)
  values (p_id, app.me(), p_pack, coalesce(app.first_emoji(p_emoji), '🙂'), file.mime);
  if p_pack is null then insert into app.panel_stickers values (app.me(), p_id); end if;
end $$;

create function add_sticker(p_sticker uuid) returns void language plpgsql security definer as $$ begin
  perform app.hold_panel();
  if exists (select from app.panel_stickers where user_id = app.me() and sticker_id = p_sticker) then return; end if;
  perform app.need(exists (select from app.stickers where id = p_sticker), 'VE055', 'VE055');
  perform app.need_sticker_room();
  insert into app.panel_stickers values (app.me(), p_sticker);
end $$;

create function remove_sticker(p_sticker uuid) returns void language sql security definer as
$$ delete from app.panel_stickers where user_id = app.me() and sticker_id = p_sticker $$;

-- A row a sticker; one without a sticker for an empty pack.
create function app.pack_rows(packs uuid[]) returns table (
  pack_id uuid, title text, mine boolean, added boolean, sticker_id uuid, emoji text, mime text
) language sql stable as $$
  select p.id, p.title, p.maker_id is not distinct from app.me(), panel.pack_id is not null, s.id, s.emoji, s.mime
  from app.sticker_packs p
  left join app.stickers s on s.pack_id = p.id
  left join app.panel_packs panel on panel.pack_id = p.id and panel.user_id = app.me()
  where p.id = any (packs) order by panel.place desc, s.place
$$;

create function my_sticker_packs() returns table (
  pack_id uuid, title text, mine boolean, added boolean, sticker_id uuid, emoji text, mime text
) language sql stable security definer as
$$ select * from app.pack_rows(array(select p.pack_id from app.panel_packs p where p.user_id = app.me())) $$;

create function sticker_pack_for(p_sticker uuid) returns table (
  pack_id uuid, title text, mine boolean, added boolean, sticker_id uuid, emoji text, mime text
) language sql stable security definer as
$$ select * from app.pack_rows(array(select s.pack_id from app.stickers s where s.id = p_sticker)) $$;

create function add_sticker_pack(p_pack uuid) returns void language plpgsql security definer as $$ begin
  perform app.hold_panel();
  if exists (select from app.panel_packs where user_id = app.me() and pack_id = p_pack) then return; end if;
  perform app.need(exists (select from app.sticker_packs where id = p_pack), 'VE055', 'VE055');
  perform app.need(app.allowed('sticker_packs') > (
    select count(*) from app.panel_packs where user_id = app.me()), 'VE057', 'VE057');
  insert into app.panel_packs values (app.me(), p_pack);
end $$;

create function create_sticker_pack(p_title text) returns uuid language plpgsql security definer as $$
declare pack uuid;
begin
  insert into app.sticker_packs (maker_id, title) values (app.me(), app.pack_title(p_title)) returning id into pack;
  perform add_sticker_pack(pack);
  return pack;
end $$;

create function rename_sticker_pack(p_pack uuid, p_title text) returns void language plpgsql security definer as $$ begin
  perform app.need_my_pack(p_pack);
  update app.sticker_packs set title = app.pack_title(p_title) where id = p_pack;
end $$;

create function remove_sticker_pack(p_pack uuid) returns void language sql security definer as
$$ delete from app.panel_packs where user_id = app.me() and pack_id = p_pack $$;

create function remove_pack_sticker(p_sticker uuid) returns void language plpgsql security definer as $$ begin
  perform app.need_my_pack((select pack_id from app.stickers where id = p_sticker));
  update app.stickers set pack_id = null where id = p_sticker;
end $$;

create function sticker_sounds(p_ids uuid[]) returns table (sticker_id uuid, sound text, sound_ms int)
language sql stable security definer as $$
  select id, s.sound, s.sound_ms from app.stickers s where id = any (p_ids[1:300]) and s.sound is not null
$$;

create function set_sticker_sound(p_sticker uuid, p_sound text, p_ms int) returns void
language plpgsql security definer as $$ begin
  perform app.need(exists (select from app.stickers where id = p_sticker and maker_id = app.me()), 'VE055', 'VE055');
  perform app.need(p_sound is null or p_ms between 1 and app.allowed('sticker_sound_ms')
    and app.is_sticker_sound((app.my_sticker_file(p_sound)).mime), 'VE071', 'VE071');
  update app.stickers set sound = p_sound, sound_ms = case when p_sound is not null then p_ms end where id = p_sticker;
end $$;

-- A sent sticker keeps the sound that it has now.
create function app.take_sticker_sound() returns trigger language plpgsql security definer as $$ begin
  new.sticker_sound := (select sound from app.stickers where id = app.uuid_or_null(substr(new.body, 3)));
  return new;
end $$;
create trigger take_sticker_sound before insert on messages for each row
  when (new.message_type = 'sticker' and new.sticker_sound is null and new.body like 'u/%')
  execute function app.take_sticker_sound();
