-- Messages: what a person may send, how they get their time, and how they go.

create table messages (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  sender_id uuid default app.me() references app.people on delete set null,
  body text not null default '',
  message_type text not null default 'text'
    check (message_type in ('text', 'sticker', 'system', 'poll', 'image', 'audio', 'video', 'file')),
  created_at timestamptz not null,
  reply_to uuid references messages on delete set null,
  reply_quote text,
  edited_at timestamptz,
  deleted_at timestamptz,
  topic_id uuid references conversation_topics on delete set null,
  comments_count int not null default 0,
  comments_off boolean not null default false,
  sticker_emoji text check (app.units(sticker_emoji) <= 32),
  sticker_sound text,
  suggested_name text,
  expires_at timestamptz,
  view_once boolean not null default false,
  effect text constraint messages_effect_check check (effect in ('heart', 'party', 'fire', 'like', 'balloons',
    'sparkles', 'velmi', 'aurora', 'snow', 'heartburst', 'quake', 'neon', 'money', 'laser')),
  forwarded_from uuid references app.people on delete set null,
  forwarded_name text,
  forward_comment text,
  reply_markup jsonb,
  via_bot uuid references app.people on delete set null,
  stickers text[] check (app.longest(stickers) <= 200),
  media_rev int not null default 0,
  imported_from text,
  imported_author text,
  imported_mine boolean,
  imported_as uuid references app.people on delete set null,
  -- Names the message in its export, so that no history comes in twice. Deleted messages keep it.
  imported_key text
);
-- One time, one message: "newer than" must never pass one over.
create unique index messages_time_key on messages (conversation_id, created_at);
create unique index messages_import_key on messages (conversation_id, imported_key) where imported_key is not null;
create index on messages (sender_id, created_at);
create index on messages (topic_id, created_at) where topic_id is not null;
create index on messages (conversation_id, created_at) where topic_id is null;
create index on messages using gin (conversation_id, app.message_form(body) app.gin_trgm_ops) with (fastupdate = off);
create index on messages (reply_to) where reply_to is not null;
create index on messages (suggested_name) where suggested_name is not null;
create index on messages (expires_at) where expires_at is not null and deleted_at is null;

create table message_hidden (
  user_id uuid not null references app.people on delete cascade,
  message_id uuid not null references messages on delete cascade,
  conversation_id uuid not null,
  primary key (user_id, message_id)
);
create index on message_hidden (message_id);
alter table message_hidden enable row level security;
create policy mine on message_hidden for select using (user_id = app.me());
create trigger live after insert on message_hidden for each row execute function app.note_change();

-- Deleted messages stay readable, emptied, or no open chat would learn of the deletion.
alter table messages enable row level security;
create policy members_read on messages for select using (
  conversation_id in (select app.my_conversations())
  and (expires_at is null or deleted_at is not null or expires_at > (select app.now()))
  and not exists (select from message_hidden h where h.message_id = messages.id and h.user_id = app.me())
);
create policy send on messages for insert with check (sender_id = app.me());
grant select, insert on messages to authenticated;
grant select on message_hidden to authenticated;

-- An import tells of itself once, not of each message.
create trigger live after insert on messages for each row when (new.imported_from is null)
  execute function app.note_change();
create trigger live_update after update of body, edited_at, deleted_at, comments_count, comments_off, expires_at,
  effect, reply_markup, media_rev on messages for each row when (old is distinct from new) execute function app.note_change();

create function app.count_messages() returns trigger language plpgsql security definer as $$ begin
  if tg_op = 'INSERT' then
    insert into app.sizes
    select coalesce(topic_id, conversation_id), count(*) from came where deleted_at is null group by 1 order by 1
    on conflict (place) do update set messages = sizes.messages + excluded.messages;
  else
    insert into app.sizes
    select place, sum(n) from (
      select coalesce(topic_id, conversation_id) as place, 1 as n from came where deleted_at is null
      union all select coalesce(topic_id, conversation_id), -1 from went where deleted_at is null) moved
    group by place having sum(n) <> 0 order by place
    on conflict (place) do update set messages = sizes.messages + excluded.messages;
  end if;
  return null;
end $$;
create trigger count_new after insert on messages referencing new table as came
  for each statement execute function app.count_messages();
create trigger count_changed after update on messages referencing old table as went new table as came
  for each statement execute function app.count_messages();
-- Also those that are laid down past all rules.
alter table messages enable always trigger count_new, enable always trigger count_changed;

-- What of a conversation I am shown.
create view app.shown_messages as
  select m.* from messages m
  where m.deleted_at is null and (m.expires_at is null or m.expires_at > app.now())
    and not exists (select from message_hidden h where h.message_id = m.id and h.user_id = app.me());

create function app.my_message(message uuid, word text default 'no_subject') returns messages language plpgsql stable as $$
declare found_message messages;
begin
  select m.* into found_message from app.shown_messages m
  where m.id = message and m.conversation_id in (select app.my_conversations());
  perform app.need(found, word);
  return found_message;
end $$;

-- Locked, then checked: what is being deleted at this moment would otherwise come back. A function that also locks
-- the conversation does so after this.
create function app.message_to_change(message uuid, word text default 'no_subject') returns messages language plpgsql as $$ begin
  perform from messages where id = message for no key update;
  return app.my_message(message, word);
end $$;

-- For what is kept in a row of its own and only has to find the message there: others may do the same meanwhile.
create function app.message_to_answer(message uuid) returns messages language plpgsql as $$ begin
  perform from messages where id = message for share;
  return app.my_message(message);
end $$;

create function app.take_message() returns trigger language plpgsql security definer as $$
declare
  -- Sent as a table row by the person, not by one of the functions.
  direct constant boolean := tg_argv[0] = 'direct';
  pace constant text := case when exists (select from app.people where id = new.sender_id and is_bot)
    then 'bot_messages' else 'messages' end;
  chat conversations;
begin
  select * into chat from conversations where id = new.conversation_id for no key update;
  -- A repeated send must hear that it was stored, whatever else would refuse it by now.
  if exists (select from messages where id = new.id) then
    raise unique_violation using constraint = 'messages_pkey',
      message = 'duplicate key value violates unique constraint "messages_pkey"';
  end if;
  -- Whoever runs a channel may change its settings without the right to post in it.
  if new.message_type <> 'system' or direct or chat.kind = 'dm' then
    perform app.need_voice(chat.id, new.topic_id);
  end if;

  if direct then
    new.stickers := app.texts(new.stickers);
    perform app.need(new.sender_id = app.me(), 'cannot_post');
    perform app.need(new.message_type <> 'system', 'system_message_forbidden');
    perform app.need(new.message_type <> 'poll', 'poll_via_create_poll');
    perform app.need(new.message_type in ('text', 'sticker'), 'Неизвестный тип вложения');
    perform app.need(app.trim(new.body) <> '' or cardinality(new.stickers) > 0, 'empty');
    -- Everything else is the server's.
    new := jsonb_populate_record(null::messages, jsonb_build_object(
      'id', new.id, 'conversation_id', new.conversation_id, 'sender_id', new.sender_id, 'body', new.body,
      'message_type', new.message_type, 'reply_to', new.reply_to, 'reply_quote', new.reply_quote,
      'topic_id', new.topic_id, 'effect', new.effect, 'stickers', nullif(new.stickers[1:10], '{}'),
      'sticker_emoji', case new.message_type when 'sticker' then app.first_emoji(new.sticker_emoji) end,
      'comments_count', 0, 'comments_off', false, 'view_once', false, 'media_rev', 0));
  end if;
  perform app.need(app.units(new.body) <= 8000, 'body_too_long');
  perform app.need(app.allowed(pace) > (
    select count(*) from messages
    where sender_id = new.sender_id and created_at > app.since(pace) and created_at <= app.now() and imported_from is null), 'VE030', 'VE030');

  -- A quote must stand in the answered text; one checked against a foreign chat would betray that text.
  new.reply_to := (select id from messages where id = new.reply_to and conversation_id = chat.id);
  new.reply_quote := nullif(app.trim(new.reply_quote), '');
  if app.units(new.reply_quote) > 1024 or not exists (
    select from app.shown_messages where id = new.reply_to and position(new.reply_quote in body) > 0) then
    new.reply_quote := null;
  end if;

  new.created_at := greatest(app.now(), chat.updated_at + interval '1 microsecond');
  if new.message_type <> 'system' then
    new.expires_at := least(new.expires_at, new.created_at + make_interval(secs => chat.auto_delete_seconds));
  end if;
  update conversations set updated_at = new.created_at where id = chat.id;
  update app.member_state set hidden_at = null where conversation_id = chat.id and hidden_at is not null;
  return new;
end $$;

create trigger take_direct before insert on messages for each row
  when (current_user = 'authenticated') execute function app.take_message('direct');
create trigger take_sent before insert on messages for each row
  when (current_user <> 'authenticated' and new.imported_from is null) execute function app.take_message('sent');

-- A service line: the body names what happened.
create function app.note_in_chat(conversation uuid, what text, author uuid default app.me()) returns void language sql as $$
  insert into messages (conversation_id, sender_id, body, message_type) values (conversation, author, what, 'system')
$$;

-- What hangs on a message goes with it, and its files follow their rows: each area that keeps something by message
-- has an `app.erase_…(ids uuid[])` beside its table, and they are found by that name.
create function app.erase(ids uuid[]) returns void language plpgsql as $$
declare area regproc;
begin
  if ids = '{}' then return; end if;
  update messages set deleted_at = app.now(), body = '', reply_quote = null, stickers = null, sticker_emoji = null,
    sticker_sound = null, effect = null, forwarded_name = null, forward_comment = null, reply_markup = null,
    comments_count = 0
  where id = any (ids) and deleted_at is null;
  for area in select oid from pg_proc
    where pronamespace = 'app'::regnamespace and starts_with(proname, 'erase_') order by proname
  loop
    execute format('select %s($1)', area) using ids;
  end loop;
end $$;

-- What answers have quoted would outlive it. What staff took down may come back, and its quotes with it.
create function app.erase_quotes(ids uuid[]) returns void language sql as $$
  update messages set reply_quote = null where reply_to = any (ids) and reply_quote is not null
    and reply_to not in (select message_id from app.kept_rows where message_id = any (ids));
  update scheduled_messages s set reply_quote = null from messages m
  where m.id = any (ids) and s.conversation_id = m.conversation_id and s.reply_to = m.id and s.reply_quote is not null;
$$;

-- Where one may no longer write, an old message changed would be a new one.
create function app.may_edit(m messages) returns boolean language sql stable as $$
  select (m.sender_id = app.me() or (c.kind = 'channel' and app.has_right(c.id, 'edit')))
    and app.can_post(c)
    and m.message_type not in ('sticker', 'poll', 'system') and not m.view_once
    and m.forwarded_from is null and m.forwarded_name is null and m.imported_from is null
  from conversations c where c.id = m.conversation_id
$$;

create function app.need_edit(m messages) returns void language plpgsql stable as $$ begin
  perform app.need(app.may_edit(m), 'not_editable');
  perform app.need_voice(m.conversation_id, m.topic_id);
end $$;

create function app.may_delete(m messages) returns boolean language sql stable as $$
  select m.sender_id is not distinct from app.me() or case c.kind
    when 'dm' then not app.shut_out(c.id) else app.has_right(c.id, 'delete') end
  from conversations c where c.id = m.conversation_id
$$;

create function edit_message(p_message uuid, p_body text) returns void language plpgsql security definer as $$
declare m messages := app.message_to_change(p_message);
begin
  perform app.need_edit(m);
  perform app.need(app.trim(p_body) <> '' or m.message_type <> 'text', 'empty_body');
  perform app.need(app.units(p_body) <= 8000, 'body_too_long');
  update messages set body = p_body, edited_at = app.now() where id = m.id;
end $$;

create function delete_message(p_message uuid) returns void language plpgsql security definer as $$
declare m messages := app.message_to_change(p_message);
begin
  if app.shut_out(m.conversation_id) and not app.may_delete(m) then
    perform hide_messages(array[m.id]);
    return;
  end if;
  perform app.need(app.may_delete(m), 'not_admin');
  perform app.erase(array[m.id]);
end $$;

create function hide_messages(p_messages uuid[]) returns void language plpgsql security definer as $$ begin
  perform app.need(cardinality(p_messages) <= 100, 'too_many');
  insert into message_hidden (user_id, message_id, conversation_id)
  select app.me(), m.id, m.conversation_id from app.shown_messages m join conversations c on c.id = m.conversation_id
  where m.id = any (p_messages) and c.kind <> 'channel' and c.id in (select app.my_conversations())
  on conflict do nothing;
  perform app.need(found or exists (
    select from message_hidden where user_id = app.me() and message_id = any (p_messages)), 'no_subject');
end $$;

-- Where kinds or chats are named, only in those. The newest of each chat, then of all: only they need names. Planned anew
-- for each word, since a common one is soon met and a rare one is found by its index.
create function search_messages(
  p_query text, p_limit int default 40, p_kinds text[] default null, p_chats uuid[] default null
) returns table (
  id uuid, conversation_id uuid, conversation_title text, conversation_avatar text, conversation_kind text,
  sender_id uuid, sender_name text, body text, created_at timestamptz
) language plpgsql stable security definer set plan_cache_mode = force_custom_plan as $$
declare
  wanted constant text := '%' || regexp_replace(app.trim(app.message_form(p_query)), '([%_\\])', '\\\1', 'g') || '%';
  most constant int := least(greatest(p_limit, 0), 100);
begin
  if wanted = '%%' then return; end if;
  return query
  select m.id, m.conversation_id, coalesce(c.title, peer.display_name), coalesce(c.avatar_path, peer.avatar_path), c.kind,
    writer.id, coalesce(app.called(writer.id), m.imported_author), m.body, m.created_at
  from (
    select hit.* from app.my_conversations() chat
    join conversations place on place.id = chat
      and (coalesce(p_kinds, p_chats::text[]) is null or place.kind = any (p_kinds) or chat = any (p_chats))
    cross join lateral (
      select s.* from app.shown_messages s
      where s.conversation_id = chat and s.message_type not in ('system', 'sticker')
        and app.message_form(s.body) like wanted
      order by s.created_at desc limit most
    ) hit order by hit.created_at desc limit most
  ) m
  join conversations c on c.id = m.conversation_id
  -- Whoever imported a message didn't write it.
  cross join lateral (select case when m.imported_from is null then m.sender_id else m.imported_as end as id) writer
  left join app.direct_chats pair on pair.conversation_id = c.id and pair.low <> pair.high
  left join app.people peer on peer.id in (pair.low, pair.high) and peer.id <> app.me()
  order by m.created_at desc;
end $$;
