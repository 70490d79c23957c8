-- Forwarding: the first author stays named, unless they are to be hidden.

create table app.forward_comments (
  user_id uuid not null references app.people on delete cascade,
  conversation_id uuid not null references conversations on delete cascade,
  comment text not null,
  primary key (user_id, conversation_id)
);

-- It goes with my next forward into that chat.
create function stage_forward_comment(p_to uuid, p_comment text) returns void language plpgsql security definer as $$
declare comment constant text := app.trim(coalesce(p_comment, ''));
begin
  perform app.my_chat(p_to);
  perform app.need(app.units(comment) <= 4000, 'comment_too_long');
  delete from app.forward_comments where user_id = app.me() and conversation_id = p_to;
  if comment <> '' then insert into app.forward_comments values (app.me(), p_to, comment); end if;
end $$;

-- Whose words a message has: an account, or a mere name. A channel's posts are the channel's: who wrote one, or runs it,
-- is nothing for those who meet it elsewhere. What an import says that others wrote nobody has proved, so it leads to no
-- account, and it may have known nobody. An empty name: they have deleted their account.
create function app.author_of(source messages, out account uuid, out name text) language sql stable as $$
  select case when not own then source.forwarded_from when c.kind = 'channel' then null
      when source.imported_from is null or source.imported_as = source.sender_id then source.sender_id end,
    case when own and c.kind = 'channel' then c.title
      when own and source.imported_from is null and source.sender_id is null then ''
      when own and source.imported_from is not null and (source.imported_as = source.sender_id) is not true then coalesce(
        (select display_name from app.people where id = source.imported_as), source.imported_author)
      else source.forwarded_name end
  from conversations c, (select source.forwarded_from is null and source.forwarded_name is null as own) first
  where c.id = source.conversation_id
$$;

-- Or with its author's account a copy would become the words of whoever forwarded it.
create function app.keep_forwarded() returns trigger language plpgsql as $$ begin
  new.forwarded_name := '';
  return new;
end $$;
create trigger keep_forwarded before update of forwarded_from on messages for each row
  when (new.forwarded_from is null and old.forwarded_from is not null and new.forwarded_name is null and new.deleted_at is null)
  execute function app.keep_forwarded();

-- All that is seen of a message's photos, films and files.
create function app.files_of(message uuid) returns table (file uuid, copy_of uuid) language sql stable as $$
  select f.file, f.copy_of from message_attachments a join app.stored_files f
    on f.bucket = 'attachments' and f.path in (a.storage_path, a.storage_path || '.p.jpg')
  where a.message_id = message
  union all
  select f.id, f.copy_of from message_attachments a join app.service_files f
    on f.id in (app.uuid_or_null(substr(a.storage_path, 5, 36)), app.uuid_or_null(substr(a.poster_path, 5, 36)))
  where a.message_id = message
$$;

create function app.shows_copies(copy uuid, source uuid) returns boolean language sql stable as $$
  select not exists (select from app.files_of(copy) shown
    where shown.copy_of is null or shown.copy_of not in (select file from app.files_of(source)))
$$;

-- Or people would be shown what its author has never sent.
create function app.need_copies(copy uuid, source uuid) returns void language plpgsql stable as
$$ begin perform app.need(app.shows_copies(copy, source), 'files_gone', 'VE004'); end $$;

-- Keeps the first author, unless they are to be hidden.
create function app.forward(message uuid, target uuid, kind text, topic uuid, hide_author boolean) returns uuid
language plpgsql as $$
declare
  source messages;
  author record;
  copy uuid;
begin
  select * into source from messages where id = message;
  perform app.need(found and source.deleted_at is null and (source.expires_at is null or source.expires_at > app.now()), 'message_gone');
  perform app.need(source.conversation_id in (select app.my_conversations()) and source.message_type <> 'system', 'message_not_yours');
  perform app.need_free(source.id);
  -- Without its media nothing would be left of it.
  perform app.need(kind is not null or source.message_type not in ('image', 'audio', 'video', 'file'), 'message_gone');
  author := app.author_of(source);
  insert into messages (conversation_id, message_type, body, topic_id, sticker_emoji, sticker_sound, stickers,
    forwarded_from, forwarded_name, forward_comment)
  values (target, coalesce(kind, case source.message_type when 'sticker' then 'sticker' else 'text' end),
    case when kind = 'audio' then '' else source.body end, topic,
    source.sticker_emoji, source.sticker_sound, source.stickers,
    case when not hide_author then author.account end,
    case when not hide_author then author.name end,
    (select comment from app.forward_comments where user_id = app.me() and conversation_id = target))
  returning id into copy;
  delete from app.forward_comments where user_id = app.me() and conversation_id = target;
  return copy;
end $$;

create function forward_text_in_topic(p_message uuid, p_to uuid, p_topic uuid, p_hide_author boolean default false)
returns uuid language sql security definer as $$ select app.forward(p_message, p_to, null, p_topic, p_hide_author) $$;

create function forward_text(p_message uuid, p_to uuid, p_hide_author boolean default false) returns uuid language sql as
$$ select forward_text_in_topic(p_message, p_to, null, p_hide_author) $$;

create function forward_album_in_topic(p_message uuid, p_to uuid, p_items jsonb, p_topic uuid, p_hide_author boolean default false)
returns uuid language plpgsql security definer as $$
declare copy uuid := app.forward(p_message, p_to, 'image', p_topic, p_hide_author);
begin
  perform app.need(jsonb_typeof(p_items) = 'array' and jsonb_array_length(p_items) between 1 and 10, 'VE003', 'VE003');
  perform app.attach_album(copy, p_items);
  perform app.need_copies(copy, p_message);
  return copy;
end $$;

create function forward_album(p_message uuid, p_to uuid, p_items jsonb, p_hide_author boolean default false) returns uuid
language sql as $$ select forward_album_in_topic(p_message, p_to, p_items, null, p_hide_author) $$;

create function forward_voice_in_topic(p_message uuid, p_to uuid, p_path text, p_mime text, p_size bigint,
  p_duration_ms int, p_topic uuid, p_hide_author boolean default false) returns uuid language plpgsql security definer as $$
declare copy uuid := app.forward(p_message, p_to, 'audio', p_topic, p_hide_author);
begin
  perform app.attach(copy, 0, p_path, 'audio', null, null, p_duration_ms);
  perform app.need_copies(copy, p_message);
  return copy;
end $$;

create function forward_voice(p_message uuid, p_to uuid, p_path text, p_mime text, p_size bigint, p_duration_ms int,
  p_hide_author boolean default false) returns uuid language sql as
$$ select forward_voice_in_topic(p_message, p_to, p_path, p_mime, p_size, p_duration_ms, null, p_hide_author) $$;

create function forward_file_in_topic(p_message uuid, p_to uuid, p_receipt text, p_mime text, p_width int, p_height int,
  p_duration_ms int, p_poster_receipt text, p_topic uuid, p_hide_author boolean default false) returns uuid
language plpgsql security definer as $$
declare
  stored app.service_files := app.take_receipt(p_receipt, p_to, '{video,file}');
  copy uuid := app.forward(p_message, p_to, stored.kind, p_topic, p_hide_author);
begin
  perform app.attach_object(copy, stored, p_mime, p_width, p_height, p_duration_ms, p_poster_receipt);
  perform app.need_copies(copy, p_message);
  return copy;
end $$;

create function forward_file(p_message uuid, p_to uuid, p_receipt text, p_mime text, p_width int, p_height int,
  p_duration_ms int, p_poster_receipt text, p_hide_author boolean default false) returns uuid language sql as $$
  select forward_file_in_topic(p_message, p_to, p_receipt, p_mime, p_width, p_height, p_duration_ms, p_poster_receipt, null, p_hide_author)
$$;

-- Which post of a public channel my copy came from: one that says and shows the same.
create table app.forward_links (
  message_id uuid primary key references messages on delete cascade,
  conversation_id uuid not null references conversations on delete cascade,
  post_id uuid references messages on delete set null
);
create index on app.forward_links (post_id);

create function app.is_copy(copy messages, source messages) returns boolean language sql stable as
$$ select (copy.body = source.body or copy.message_type = 'audio') and app.shows_copies(copy.id, source.id) $$;

create function set_forward_link(p_message uuid, p_source uuid) returns void language plpgsql security definer as $$
declare copy messages := app.message_to_change(p_message);
begin
  perform app.need(copy.sender_id = app.me(), 'message_not_yours');
  perform app.need_voice(copy.conversation_id, copy.topic_id);
  insert into app.forward_links
  select p_message, c.id, m.id from messages m join conversations c on c.id = m.conversation_id
  where m.id = p_source and app.is_copy(copy, m) and m.deleted_at is null and c.kind = 'channel' and c.is_public
    and c.handle is not null
  -- Or it is the copy of a copy.
  union all
  select p_message, l.conversation_id, l.post_id from app.forward_links l join messages m on m.id = l.message_id
  where m.id = p_source and app.is_copy(copy, m) and m.conversation_id in (select app.my_conversations())
  limit 1
  on conflict (message_id) do update set conversation_id = excluded.conversation_id, post_id = excluded.post_id;
end $$;

create function forward_link(p_message uuid) returns table (handle text, post uuid) language plpgsql stable security definer as $$ begin
  perform app.my_message(p_message);
  return query
  select c.handle, (select m.id from messages m where m.id = l.post_id and m.deleted_at is null)
  from app.forward_links l join conversations c on c.id = l.conversation_id
  where l.message_id = p_message and c.is_public and c.handle is not null;
end $$;
