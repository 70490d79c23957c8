-- What is stored: photos and recordings in buckets, videos and documents with the file service, and avatars.
-- A file on the disk bears the name in `file` or `id`; when its row goes, the gateway removes it. While staff hold its
-- message back, links from before don't open it.

create table app.stored_files (
  bucket text not null check (bucket in ('attachments', 'velmo-avatars', 'secret-files', 'stories', 'stickers', 'gifs',
    'link-pictures')),
  path text not null check (length(path) <= 300),
  owner_id uuid references app.people on delete set null,
  mime text not null,
  size bigint not null,
  file uuid not null default gen_random_uuid(),
  created_at timestamptz not null default app.now(),
  held boolean not null default false,
  -- The file whose bytes the server has copied.
  copy_of uuid,
  primary key (bucket, path)
);
create index on app.stored_files (owner_id);
create index on app.stored_files (file);

-- What was stored for a conversation and never sent goes with it.
create function app.drop_folder() returns trigger language plpgsql security definer as $$ begin
  delete from app.stored_files where path like old.id || '/%' or path like 'c/' || old.id || '/%';
  return null;
end $$;
create trigger drop_folder after delete on conversations for each row execute function app.drop_folder();

create table app.service_files (
  id uuid primary key default gen_random_uuid(),
  owner_id uuid references app.people on delete set null,
  conversation_id uuid not null references conversations on delete cascade,
  kind text not null check (kind in ('video', 'poster', 'file')),
  size bigint not null,
  -- On the disk: what was only announced takes nobody's room.
  arrived bigint not null default 0,
  arrived_at timestamptz not null default app.now(),
  name text,
  ext text,
  mime text,
  width int,
  height int,
  -- Proof of a finished upload, for its person, conversation and kind; gone once it was used.
  receipt uuid unique,
  ready_at timestamptz,
  created_at timestamptz not null default app.now(),
  held boolean not null default false,
  copy_of uuid
);
create index on app.service_files (owner_id);

create function app.bury() returns trigger language plpgsql security definer as $$ begin
  insert into app.dead_files values ((to_jsonb(old) ->> tg_argv[0])::uuid) on conflict do nothing;
  return null;
end $$;
create trigger bury after delete on app.stored_files for each row execute function app.bury('file');
create trigger bury after delete on app.service_files for each row execute function app.bury('id');

create table message_attachments (
  message_id uuid not null references messages on delete cascade,
  position int not null default 0,
  storage_path text not null unique,
  mime_type text not null,
  width int,
  height int,
  duration_ms int,
  file_name text,
  poster_path text unique,
  size_bytes bigint,
  primary key (message_id, position)
);
alter table message_attachments enable row level security;
create policy as_the_message on message_attachments for select
  using (exists (select from messages m where m.id = message_attachments.message_id));
grant select on message_attachments to authenticated;

create function app.erase_attachments(ids uuid[]) returns void language sql as
$$ delete from message_attachments where message_id = any (ids) $$;

create function app.drop_attachment_files() returns trigger language plpgsql security definer as $$
declare
  stored uuid[];
  objects uuid[];
begin
  if tg_op = 'UPDATE' and new.storage_path = old.storage_path then return null; end if;
  with gone as (delete from app.stored_files
    where bucket = 'attachments' and path in (old.storage_path, old.storage_path || '.p.jpg') returning file)
  select array_agg(file) into stored from gone;
  with gone as (delete from app.service_files where 'srv/' || id || '.' || ext in (old.storage_path, old.poster_path)
    and id in (app.uuid_or_null(substr(old.storage_path, 5, 36)), app.uuid_or_null(substr(old.poster_path, 5, 36)))
    returning id)
  select array_agg(id) into objects from gone;
  -- Whoever has opened view-once media in time may still be loading it: its links live for a minute.
  if exists (select from app.once where message_id = old.message_id and until is not null) then
    update app.dead_files set due = app.now() + interval '60 s' where file = any (stored || objects);
  end if;
  return null;
end $$;
create trigger drop_files after delete or update on message_attachments
  for each row execute function app.drop_attachment_files();

-- View-once media: how long it may be looked at, and until when once it was opened.
create table app.once (
  message_id uuid primary key references messages on delete cascade,
  seconds int,
  until timestamptz
);

-- Whoever isn't a member sees photos and films, as the feed shows them, and no other files.
create function app.may_see_media(m messages) returns boolean language sql stable as $$
  select exists (
      select from app.shown_messages s join conversations c on c.id = s.conversation_id
      where s.id = m.id and app.may_read(c)
        and (s.message_type in ('image', 'video') or c.id in (select app.my_conversations())))
    and (not m.view_once or m.sender_id = app.me()
      or exists (select from app.once o where o.message_id = m.id and o.until > app.now()))
$$;

-- A photo's preview lives and dies with the photo.
create function app.whole_path(path text) returns text language sql immutable as
$$ select regexp_replace(path, '\.p\.jpg$', '') $$;

-- Each area that holds files is asked here: all others go after two days.
create function app.in_use(bucket text, path text) returns boolean language sql stable as $$
  select case bucket
    when 'attachments' then exists (select from app.all_attachments where storage_path = app.whole_path(path)) or app.waits(path)
    when 'stories' then exists (select from stories where storage_path = path)
    when 'stickers' then app.sticker_file_in_use(path)
    when 'gifs' then app.gif_file_in_use(path)
    when 'link-pictures' then app.link_picture_in_use(path)
    -- A bare "path" would be the table's own column.
    else exists (select from app.avatars a where in_use.path in (a.path, a.video_path))
      or exists (select from app.people where avatar_path = path)
      or exists (select from conversations where avatar_path = path)
  end
$$;

create function app.my_folder(bucket text, path text) returns boolean language sql stable as $$
  select case
    when bucket in ('attachments', 'stickers') then true
    when bucket = 'secret-files' then app.in_my_secret_chat(path)
    when bucket <> 'stories' and path like 'c/%' then app.has_right(app.uuid_or_null(split_part(path, '/', 2)), 'info')
    else split_part(path, '/', 1) = app.me()::text
  end
$$;

create function app.uuid_or_null(value text) returns uuid language sql immutable as $$
  select case when value ~* '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$' then value::uuid end
$$;
grant execute on function app.uuid_or_null(text) to authenticated;

create function app.need_room(bytes bigint) returns void language plpgsql stable security definer as $$
declare used bigint;
begin
  select coalesce(sum(size), 0) into used from (
    select size from app.stored_files where owner_id = app.me()
    union all select arrived from app.service_files where owner_id = app.me()) f;
  perform app.need(used + bytes <= app.allowed('person_bytes'), 'VE002', 'VE002');
  select coalesce(sum(size), 0) into used from (
    select size from app.stored_files union all select arrived from app.service_files) f;
  perform app.need(used + bytes <= app.allowed('server_bytes'), 'VE007', 'VE007');
end $$;

-- A photo's preview comes beside it and doesn't count.
create function app.need_upload(bytes bigint, counts boolean default true) returns void language plpgsql as $$ begin
  perform app.need(not counts or app.may_try('uploads', app.me()::text), 'VE001', 'VE001');
  perform app.need_room(bytes);
end $$;

create function app.store_file(bucket text, path text, mime text, size bigint, replace boolean, copy_of uuid default null) returns uuid
language plpgsql security definer as $$
declare
  stored app.stored_files;
  chat uuid;
begin
  if bucket = 'attachments' then
    chat := app.uuid_or_null(split_part(path, '/', 1));
    if app.may_suggest(chat) and starts_with(path, app.suggestion_folder(chat)) then
      perform app.need_welcome(chat);
    else
      perform app.need_voice(chat);
    end if;
  end if;
  if bucket = 'secret-files' then perform app.need_secret_file(path, size); end if;
  if bucket = 'stickers' then perform app.need_sticker_file(path, mime, size); end if;
  if bucket = 'gifs' then perform app.need_gif_file(path, mime, size); end if;
  perform app.need(app.my_folder(bucket, path), 'avatar_not_allowed');
  perform app.need(bucket <> 'stories' or mime like 'image/%', 'no_access');
  -- Everybody may load them: a program would come from the app's own address.
  perform app.need(bucket <> 'velmo-avatars' or mime ~ '^(image|video)/', 'no_access');
  -- Everybody would see the preview in place of the photo: nobody puts one to somebody else's, or under a copied one
  -- that is sent as theirs.
  perform app.need(not exists (select from app.stored_files f
    where f.bucket = store_file.bucket and f.path = app.whole_path(store_file.path) and f.path <> store_file.path
      and (f.owner_id is distinct from app.me()
        or (f.copy_of is not null and (store_file.copy_of is null or app.in_use(f.bucket, f.path))))), 'no_access');
  perform app.need(size <= app.allowed('photo_bytes'), 'too_large', '54000');
  perform app.need_upload(size, path not like '%.p.jpg');
  select * into stored from app.stored_files f where f.bucket = store_file.bucket and f.path = store_file.path;
  if found then
    perform app.need(replace and bucket not in ('secret-files', 'stories', 'stickers', 'gifs') and stored.owner_id = app.me() and not app.in_use(bucket, path),
      'The resource already exists', '23505');
    delete from app.stored_files f where f.bucket = store_file.bucket and f.path = store_file.path;
  end if;
  insert into app.stored_files (bucket, path, owner_id, mime, size, copy_of)
  values (bucket, path, app.me(), mime, size, store_file.copy_of) returning * into stored;
  return stored.file;
end $$;

-- Those of the paths that I may read, with what is needed to hand them out.
create function app.readable_files(paths text[]) returns setof app.stored_files
language sql stable security definer as $$
  select f.* from app.stored_files f
  left join message_attachments a on a.storage_path = app.whole_path(f.path)
  left join messages m on m.id = a.message_id
  where f.bucket = 'attachments' and f.path = any (paths)
    and case when m.id is null then (f.owner_id = app.me() and not f.held) or app.may_see_waiting(f.path) else app.may_see_media(m) end
  union select * from app.evidence_files(paths) where (select app.on_duty())
$$;

-- What may not be forwarded may not be copied on the server either.
create function app.need_free(message uuid) returns void language plpgsql stable as $$ begin
  perform app.my_message(message, 'message_not_yours');
  perform app.need(not exists (
    select from messages m join conversations c on c.id = m.conversation_id
    where m.id = message and (m.view_once or c.protected)), 'protected_chat', 'VE063');
end $$;

create function app.file_to_copy(path text) returns setof app.stored_files
language plpgsql stable security definer as $$ begin
  perform app.need_free(a.message_id) from app.readable_files(array[path]) f
  join app.all_attachments a on a.storage_path = app.whole_path(f.path);
  return query select * from app.readable_files(array[path]);
end $$;

create function app.remove_files(bucket text, paths text[]) returns setof text language sql security definer as $$
  delete from app.stored_files f
  where f.bucket = remove_files.bucket and f.path = any (paths) and not app.in_use(f.bucket, f.path)
    and (f.owner_id = app.me() or (f.bucket not in ('attachments', 'stickers') and app.my_folder(f.bucket, f.path)))
  returning f.path
$$;

create function app.list_files(bucket text, folder text) returns setof app.stored_files
language sql stable security definer as $$
  select * from app.stored_files f
  where f.bucket = list_files.bucket and f.path like replace(replace(folder, '%', '\%'), '_', '\_') || '/%'
    and position('/' in substr(f.path, length(folder) + 2)) = 0
    and case when f.bucket in ('attachments', 'stickers') then f.owner_id = app.me() else app.my_folder(f.bucket, f.path) end
  order by f.path
$$;

grant execute on function app.store_file(text, text, text, bigint, boolean, uuid), app.readable_files(text[]),
  app.file_to_copy(text),
  app.remove_files(text, text[]), app.list_files(text, text) to authenticated;
