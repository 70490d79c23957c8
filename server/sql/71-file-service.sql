-- Uploads of videos and documents, their receipts, and who may fetch them.

-- Without the folders that a name may lead through.
create function app.file_name(name text) returns text language sql immutable as
$$ select substring(app.trim(regexp_replace(name, '^.*[/\\]', '')) from '.*[^.].*') $$;

create function app.start_upload(conversation uuid, kind text, size bigint, name text) returns uuid
language plpgsql security definer as $$
declare upload uuid;
begin
  perform app.need(kind in ('video', 'poster', 'file'), 'bad_kind');
  perform app.need(size > 0, 'bad_size');
  perform app.need(size <= 1073741824, 'too_large');
  perform app.need_voice(conversation);
  perform app.need_upload(size);
  insert into app.service_files (owner_id, conversation_id, kind, size, name)
  values (app.me(), conversation, kind, size, left(app.file_name(name), 255)) returning id into upload;
  return upload;
end $$;

create function app.my_upload(upload uuid) returns setof app.service_files language sql stable security definer as
$$ select * from app.service_files where id = upload and owner_id = app.me() $$;

create function app.note_arrival(upload uuid, bytes bigint) returns void language sql security definer as $$
  update app.service_files set arrived = bytes, arrived_at = app.now()
  where id = upload and owner_id = app.me() and ready_at is null
$$;

create function app.finish_upload(upload uuid, ext text, mime text, width int, height int) returns app.service_files
language sql security definer as $$
  update app.service_files f set ext = finish_upload.ext, mime = finish_upload.mime, width = finish_upload.width,
    height = finish_upload.height, arrived = size, ready_at = app.now(), receipt = gen_random_uuid()
  where id = upload and owner_id = app.me() and ready_at is null returning f.*
$$;

create function app.readable_objects(ids uuid[]) returns table (file app.service_files, message uuid, once boolean)
language sql stable security definer as $$
  select f, m.id, m.view_once from app.service_files f
  join message_attachments a on 'srv/' || f.id || '.' || f.ext in (a.storage_path, a.poster_path)
  join messages m on m.id = a.message_id
  where f.id = any (ids) and app.may_see_media(m)
  union all select * from app.evidence_objects(ids) where (select app.on_duty())
$$;

create function app.copy_object(object uuid, conversation uuid) returns app.service_files
language plpgsql security definer as $$
declare
  source app.service_files;
  copy app.service_files;
begin
  select (file).* into source from app.readable_objects(array[object]);
  perform app.need(found, 'no_subject');
  perform app.need_free(message) from app.readable_objects(array[object]);
  perform app.need_voice(conversation);
  perform app.need_upload(source.size);
  insert into app.service_files (owner_id, conversation_id, kind, size, arrived, name, ext, mime, width, height, ready_at,
    receipt, copy_of)
  values (app.me(), conversation, source.kind, source.size, source.size, source.name, source.ext, source.mime, source.width,
    source.height, app.now(), gen_random_uuid(), source.id) returning * into copy;
  return copy;
end $$;

create function app.take_receipt(given text, conversation uuid, kinds text[]) returns app.service_files
language plpgsql as $$
declare stored app.service_files;
begin
  update app.service_files set receipt = null
  where receipt = app.uuid_or_null(given) and owner_id = app.me() and conversation_id = conversation
  returning * into stored;
  perform app.need(found, 'bad_receipt');
  perform app.need(stored.ready_at > app.now() - interval '1 day', 'receipt_expired');
  perform app.need(stored.kind = any (kinds), 'bad_kind');
  return stored;
end $$;

grant execute on function app.start_upload(uuid, text, bigint, text), app.my_upload(uuid), app.need_room(bigint),
  app.note_arrival(uuid, bigint),
  app.finish_upload(uuid, text, text, int, int), app.readable_objects(uuid[]), app.copy_object(uuid, uuid) to authenticated;
