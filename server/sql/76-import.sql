-- Histories that people bring from other messengers. They lie in the past: the chat stays where it is in the list,
-- nothing is unread and nobody is notified.

insert into app.limits values
  -- Of one call.
  ('import_rows', 200, null),
  ('import_keys', 1000, null),
  -- Of one person, on one day.
  ('imported_messages', 200000, null),
  ('import_photos', 120, '1 hour'),
  ('import_photo_bytes', 2147483648, '30 days');

create table app.imports (
  person_id uuid references app.people on delete cascade,
  day date,
  messages int not null,
  primary key (person_id, day)
);

-- As much of a text as this many units hold, in whole characters.
create function app.cut(value text, most int) returns text language plpgsql immutable as $$
declare over int;
begin
  value := left(value, most);
  loop
    over := app.units(value) - most;
    exit when over <= 0;
    value := left(value, -(over + 1) / 2);
  end loop;
  return value;
end $$;

-- Locked as for a send: two imports at once would take the same times.
create function app.import_target(conversation uuid, source text) returns conversations language plpgsql as $$
declare
  chat conversations;
  my_role text;
begin
  perform app.need(source in ('telegram', 'whatsapp'), 'import_bad_source');
  select * into chat from conversations where id = conversation for no key update;
  select role into my_role from conversation_members where conversation_id = conversation and user_id = app.me();
  perform app.need(found, 'not_member');
  perform app.need(chat.kind <> 'channel', 'import_not_here');
  perform app.need(app.can_post(chat) and not exists (
    select from app.bans b where b.conversation_id = chat.id and b.user_id = app.me()
      and (b.until is null or b.until > app.now())), 'import_closed');
  perform app.need(chat.kind = 'dm' or my_role <> 'member', 'import_admins_only');
  return chat;
end $$;

-- Times by the minute are common: what follows at the same one gets the next free microsecond.
create function app.free_time(conversation uuid, wanted timestamptz) returns timestamptz language sql as $$
  select case when exists (select from messages where conversation_id = conversation and created_at = wanted) then (
    select m.created_at + interval '1 microsecond' from messages m
    where m.conversation_id = conversation and m.created_at >= wanted and not exists (
      select from messages next
      where next.conversation_id = conversation and next.created_at = m.created_at + interval '1 microsecond')
    order by m.created_at limit 1)
  else wanted end
$$;

-- Answers the new messages. Rows are `k` key, `t` time, `a` author, `m` mine, `b` body and `r` key of what they answer.
create function app.take_history(chat conversations, source text, rows jsonb, kind text default 'text') returns uuid[]
language plpgsql as $$
declare
  times timestamptz[];
  made uuid[] := '{}';
  peer constant uuid := (select case app.me() when low then high else low end
    from app.direct_chats where conversation_id = chat.id and low <> high);
  told record;
  said text;
  same timestamptz;
  placed timestamptz;
  message uuid;
begin
  begin
    select coalesce(array_agg((e ->> 't')::timestamptz order by n), '{}') into times
    from jsonb_array_elements(rows) with ordinality r(e, n);
  exception when data_exception then
    perform app.need(false, 'import_bad_row');
  end;
  -- What lies before our era no browser reads.
  perform app.need(isfinite(at) and at >= '0001-01-02', 'import_bad_row') from unnest(times) at;
  perform app.need(app.units(e ->> 'k') between 1 and 64, 'import_bad_row') from jsonb_array_elements(rows) e;

  for told in
    select e ->> 'k' as key, least(times[n], app.now()) as at, e ->> 'a' as author, (e -> 'm') = 'true' as mine,
      e ->> 'b' as body, e ->> 'r' as answered
    from jsonb_array_elements(rows) with ordinality r(e, n) order by n
  loop
    said := app.cut(app.trim(coalesce(told.body, '')), 8000);
    continue when (said = '' and kind = 'text')
      or exists (select from messages where conversation_id = chat.id and imported_key = told.key);
    placed := app.free_time(chat.id, case told.at when same then placed + interval '1 microsecond' else told.at end);
    same := told.at;
    insert into messages (conversation_id, message_type, body, created_at, expires_at, reply_to,
      imported_from, imported_author, imported_mine, imported_as, imported_key)
    values (chat.id, kind, said, placed, app.now() + make_interval(secs => chat.auto_delete_seconds),
      (select id from messages where conversation_id = chat.id and imported_key = told.answered),
      source, nullif(app.cut(app.trim(told.author), 64), ''), coalesce(told.mine, false),
      case when told.mine then app.me() else peer end, told.key)
    returning id into message;
    made := made || message;
  end loop;
  if made = '{}' then return made; end if;

  insert into app.imports values (app.me(), app.now()::date, cardinality(made))
  on conflict (person_id, day) do update set messages = imports.messages + excluded.messages;
  perform app.need(messages <= app.allowed('imported_messages'), 'import_daily_limit')
  from app.imports where person_id = app.me() and day = app.now()::date;
  -- Open chats read themselves anew a while after the last of these.
  insert into app.changes (name, event, content)
  select 'messages', 'INSERT', to_jsonb(m) from messages m where m.id = message;
  return made;
end $$;

create function import_messages(p_conversation uuid, p_source text, p_rows jsonb) returns json
language plpgsql security definer as $$
declare
  chat constant conversations := app.import_target(p_conversation, p_source);
  given constant int := case jsonb_typeof(p_rows) when 'array' then jsonb_array_length(p_rows) else 0 end;
  made int;
begin
  perform app.need(given <= app.allowed('import_rows'), 'import_too_many');
  made := cardinality(app.take_history(chat, p_source, p_rows));
  return json_build_object('inserted', made, 'skipped', given - made);
end $$;

create function import_known_keys(p_conversation uuid, p_keys text[]) returns setof text
language plpgsql stable security definer as $$ begin
  perform app.need(exists (
    select from conversation_members where conversation_id = p_conversation and user_id = app.me()), 'not_member');
  perform app.need(cardinality(p_keys) <= app.allowed('import_keys'), 'import_too_many');
  return query select imported_key from messages where conversation_id = p_conversation and imported_key = any (p_keys);
end $$;

-- False: the conversation has it already.
create function import_photo(p_conversation uuid, p_source text, p_key text, p_at text, p_author text, p_mine boolean,
  p_body text, p_reply_key text, p_path text, p_mime text, p_size bigint, p_width int, p_height int) returns boolean
language plpgsql security definer as $$
declare
  made constant uuid[] := app.take_history(app.import_target(p_conversation, p_source), p_source,
    jsonb_build_array(jsonb_build_object(
      'k', p_key, 't', p_at, 'a', p_author, 'm', p_mine, 'b', p_body, 'r', p_reply_key)), 'image');
begin
  if made = '{}' then
    -- True again for whoever asks a second time, having missed the answer.
    return exists (select from messages m join message_attachments a on a.message_id = m.id
      where m.conversation_id = p_conversation and m.imported_key = p_key and a.storage_path = p_path);
  end if;
  perform app.need(app.may_try('import_photos', app.me()::text), 'VE001', 'VE001');
  perform app.attach(made[1], 0, p_path, 'image', p_width, p_height);
  perform app.need(app.allowed('import_photo_bytes') >= (
    select sum(f.size) from app.stored_files f
    join message_attachments a on a.storage_path = f.path join messages m on m.id = a.message_id
    where f.bucket = 'attachments' and f.owner_id = app.me() and f.created_at > app.since('import_photo_bytes')
      and m.imported_from is not null), 'VE002', 'VE002');
  return true;
end $$;
