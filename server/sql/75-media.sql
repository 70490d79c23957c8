-- Sending media, and changing what was sent. Each function answers the new message's id.

create function app.send(conversation uuid, kind text, caption text, answered uuid, topic uuid, once boolean default false)
returns uuid language plpgsql as $$
declare message uuid;
begin
  if once then
    perform app.need(exists (
      select from app.direct_chats d where d.conversation_id = conversation and low <> high), 'view_once_dm', 'VE065');
  end if;
  insert into messages (conversation_id, message_type, body, reply_to, topic_id, view_once)
  values (conversation, kind, app.trim(coalesce(caption, '')), answered, topic, once) returning id into message;
  return message;
end $$;

-- Size and type are those of the stored file, whatever the sender says.
create function app.attach(message uuid, place int, path text, family text, width int, height int, duration int default null)
returns void language plpgsql as $$
declare stored app.stored_files;
begin
  select f.* into stored from app.stored_files f join messages m on m.id = message
  where f.bucket = 'attachments' and f.path = attach.path and f.owner_id = app.me() and not f.held
    and split_part(f.path, '/', 1) = m.conversation_id::text and f.path not like '%.p.jpg'
    and not exists (select from message_attachments a where a.storage_path = f.path);
  perform app.need(found, 'files_gone', 'VE004');
  perform app.need(stored.mime like family || '/%', 'Неизвестный тип вложения');
  insert into message_attachments (message_id, position, storage_path, mime_type, width, height, duration_ms, size_bytes)
  values (message, place, stored.path, stored.mime, width, height, duration, stored.size);
end $$;

create function app.attach_album(message uuid, items jsonb) returns void language sql as $$
  select app.attach(message, n::int - 1, i ->> 'path', 'image', (i ->> 'width')::int, (i ->> 'height')::int)
  from jsonb_array_elements(items) with ordinality e(i, n)
$$;

create function app.attach_object(message uuid, stored app.service_files, mime text, width int, height int, duration int,
  poster_receipt text) returns void language plpgsql as $$
declare
  poster app.service_files;
begin
  if poster_receipt is not null then
    perform app.need(stored.kind = 'video', 'poster_without_video');
    poster := app.take_receipt(poster_receipt, stored.conversation_id, '{poster}');
  end if;
  insert into message_attachments (message_id, storage_path, mime_type, width, height, duration_ms, file_name, poster_path, size_bytes)
  values (message, 'srv/' || stored.id || '.' || stored.ext,
    case when stored.ext = 'bin' and mime ~ '^[a-z]+/[a-zA-Z0-9.+-]{1,100}$' then mime else stored.mime end,
    coalesce(stored.width, width), coalesce(stored.height, height), duration, stored.name,
    'srv/' || poster.id || '.' || poster.ext, stored.size);
end $$;

create function send_attachment_in_topic(p_conversation uuid, p_path text, p_mime text, p_size bigint, p_type text,
  p_width int, p_height int, p_duration_ms int, p_reply_to uuid, p_topic uuid) returns uuid
language plpgsql security definer as $$
declare message uuid;
begin
  perform app.need(p_type in ('image', 'audio'), 'Неизвестный тип вложения');
  message := app.send(p_conversation, p_type, '', p_reply_to, p_topic);
  perform app.attach(message, 0, p_path, p_type, p_width, p_height, p_duration_ms);
  return message;
end $$;

create function send_attachment(p_conversation uuid, p_path text, p_mime text, p_size bigint, p_type text,
  p_width int, p_height int, p_duration_ms int, p_reply_to uuid) returns uuid language sql as $$
  select send_attachment_in_topic(p_conversation, p_path, p_mime, p_size, p_type, p_width, p_height, p_duration_ms, p_reply_to, null)
$$;

create function send_attachment_once(p_conversation uuid, p_path text, p_mime text, p_size bigint, p_width int,
  p_height int, p_reply_to uuid, p_seconds int default null) returns uuid language plpgsql security definer as $$
declare message uuid := app.send(p_conversation, 'image', '', p_reply_to, null, once => true);
begin
  perform app.attach(message, 0, p_path, 'image', p_width, p_height);
  insert into app.once values (message, p_seconds);
  return message;
end $$;

create function send_album_in_topic(p_conversation uuid, p_body text, p_items jsonb, p_reply_to uuid, p_topic uuid)
returns uuid language plpgsql security definer as $$
declare message uuid;
begin
  perform app.need(jsonb_typeof(p_items) = 'array' and jsonb_array_length(p_items)
    between 1 and case when app.trim(coalesce(p_body, '')) = '' then 10 else 9 end, 'VE003', 'VE003');
  message := app.send(p_conversation, 'image', p_body, p_reply_to, p_topic);
  perform app.attach_album(message, p_items);
  return message;
end $$;

create function send_album(p_conversation uuid, p_body text, p_items jsonb, p_reply_to uuid) returns uuid language sql as
$$ select send_album_in_topic(p_conversation, p_body, p_items, p_reply_to, null) $$;

create function send_file_in_topic(p_conversation uuid, p_receipt text, p_body text, p_reply_to uuid, p_topic uuid,
  p_mime text default null, p_width int default null, p_height int default null, p_duration_ms int default null,
  p_poster_receipt text default null) returns uuid language plpgsql security definer as $$
declare
  stored app.service_files := app.take_receipt(p_receipt, p_conversation, '{video,file}');
  message uuid := app.send(p_conversation, stored.kind, p_body, p_reply_to, p_topic);
begin
  perform app.attach_object(message, stored, p_mime, p_width, p_height, p_duration_ms, p_poster_receipt);
  return message;
end $$;

create function send_file(p_conversation uuid, p_receipt text, p_body text, p_reply_to uuid, p_mime text default null,
  p_width int default null, p_height int default null, p_duration_ms int default null, p_poster_receipt text default null)
returns uuid language sql as $$
  select send_file_in_topic(p_conversation, p_receipt, p_body, p_reply_to, null, p_mime, p_width, p_height, p_duration_ms, p_poster_receipt)
$$;

create function send_file_once(p_conversation uuid, p_receipt text, p_width int, p_height int, p_duration_ms int,
  p_reply_to uuid, p_poster_receipt text, p_seconds int default null) returns uuid language plpgsql security definer as $$
declare
  stored app.service_files := app.take_receipt(p_receipt, p_conversation, '{video}');
  message uuid := app.send(p_conversation, 'video', '', p_reply_to, null, once => true);
begin
  perform app.attach_object(message, stored, null, p_width, p_height, p_duration_ms, p_poster_receipt);
  insert into app.once values (message, p_seconds);
  return message;
end $$;

create function set_message_effect(p_message uuid, p_effect text) returns boolean language plpgsql security definer as $$
declare m messages := app.message_to_change(p_message);
begin
  if m.sender_id is distinct from app.me() or m.message_type <> 'image' then return false; end if;
  perform app.need_voice(m.conversation_id, m.topic_id);
  update messages set effect = p_effect where id = m.id;
  return true;
end $$;

-- View once ---------------------------------------------------------------------------------------------

create function app.my_once(message uuid) returns messages language plpgsql as $$
declare m messages := app.message_to_change(message);
begin
  perform app.need(m.view_once, 'not_view_once');
  perform app.need(m.sender_id is distinct from app.me(), 'view_once_own');
  return m;
end $$;

-- A second opening never extends the first.
create function open_view_once(p_message uuid) returns timestamptz language plpgsql security definer as $$
declare m messages := app.my_once(p_message);
begin
  update app.once set until = least(m.expires_at,
    app.now() + make_interval(secs => case seconds when 0 then 300 else coalesce(seconds, 30) end))
  where message_id = m.id and until is null;
  update messages set expires_at = o.until from app.once o where o.message_id = m.id and messages.id = m.id;
  return (select until from app.once where message_id = m.id);
end $$;

create function close_view_once(p_message uuid) returns void language plpgsql security definer as $$
declare m messages := app.my_once(p_message);
begin
  if exists (select from app.once where message_id = m.id and until is not null) then
    perform app.erase(array[m.id]);
  end if;
end $$;

-- Photos of a sent message ------------------------------------------------------------------------------

create function replace_message_photo(p_message uuid, p_old_path text, p_path text, p_mime text, p_size bigint,
  p_width int, p_height int) returns void language plpgsql security definer as $$
declare
  m messages := app.message_to_change(p_message);
  place int;
begin
  perform app.need_edit(m);
  perform app.need(p_old_path not like 'srv/%', 'not_editable');
  select position into place from message_attachments where message_id = m.id and storage_path = p_old_path;
  perform app.need(found, 'no_subject');
  delete from message_attachments where message_id = m.id and position = place;
  perform app.attach(m.id, place, p_path, 'image', p_width, p_height);
  update messages set media_rev = media_rev + 1, edited_at = app.now() where id = m.id;
end $$;

create function remove_message_photo(p_message uuid, p_path text) returns void language plpgsql security definer as $$
declare m messages := app.message_to_change(p_message);
begin
  perform app.need(app.may_delete(m) and m.imported_from is null, 'not_editable');
  perform app.need(exists (select from message_attachments where message_id = m.id and storage_path = p_path), 'no_subject');
  perform app.need(1 < (select count(*) from message_attachments where message_id = m.id), 'last_photo');
  delete from message_attachments where message_id = m.id and storage_path = p_path;
  update messages set media_rev = media_rev + 1 where id = m.id;
end $$;
