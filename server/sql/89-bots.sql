-- Bots: accounts that a program of their owner's drives. What it asks for comes through `/botapi`.

create extension pgcrypto schema app;

insert into app.limits values
  -- Of one person, and how many they make.
  ('bots', 20, null),
  ('new_bots', 5, '1 day'),
  ('bot_messages', 30, '1 second'),
  ('bot_edits', 30, '1 second'),
  -- Of one call; then its program has to try again.
  ('bot_ms', 10000, null),
  ('bot_presses', 1, '1 second'),
  -- What a person has asked, and what a bot has not fetched.
  ('bot_questions', null, '10 minutes'),
  ('bot_updates', null, '1 day');

create table app.bots (
  id uuid primary key references app.people on delete cascade,
  owner_id uuid not null references app.people on delete cascade,
  created_at timestamptz not null default app.now(),
  -- The token itself is kept nowhere; what mini-apps are signed with follows from it.
  token_hash text unique,
  token_hint text,
  signing_key bytea,
  description text not null default '',
  short_description text not null default '',
  commands jsonb not null default '[]',
  privacy boolean not null default true,
  join_groups boolean not null default true,
  inline boolean not null default false,
  inline_placeholder text not null default '',
  menu_button jsonb,
  last_update bigint not null default 0,
  webhook_url text,
  webhook_secret text,
  webhook_tries int not null default 0,
  webhook_due timestamptz not null default app.now(),
  webhook_error text,
  webhook_error_at timestamptz
);
create index on app.bots (owner_id);

-- Unless staff have shut it out, or its owner, who would go on through it.
create function app.runs(bot app.bots) returns boolean language plpgsql stable as
$$ begin return not app.banned(bot.id) and not app.banned(bot.owner_id); end $$;

-- Bots know whole numbers only: each person, chat and message gets one when a bot first hears of it.
create table app.bot_numbers (
  number bigint generated always as identity (start with 7000001) primary key,
  subject uuid not null unique
);

create function app.number_of(wanted uuid) returns bigint language plpgsql as $$
declare known bigint := (select number from app.bot_numbers where subject = wanted);
begin
  if known is not null or wanted is null then return known; end if;
  insert into app.bot_numbers (subject) values (wanted) on conflict do nothing;
  return (select number from app.bot_numbers where subject = wanted);
end $$;

-- What a bot is told, in order: whoever tells it something waits for whoever does so at the same time.
create table app.bot_updates (
  bot_id uuid not null references app.bots on delete cascade,
  n bigint not null,
  at timestamptz not null default app.now(),
  content jsonb not null,
  -- Deleted before the bot has fetched it, its words are not kept here either.
  message_id uuid references messages on delete cascade,
  -- Who is typing an inline question: only their newest one waits.
  typed_by uuid references app.people on delete cascade,
  primary key (bot_id, n)
);
create index on app.bot_updates (message_id) where message_id is not null;
create index on app.bot_updates (typed_by) where typed_by is not null;

create function app.erase_bot_updates(ids uuid[]) returns void language sql as $$
  delete from app.bot_updates where message_id = any (ids);
  -- What answers it says it again.
  update app.bot_updates u set content = content #- '{message,reply_to_message}'
  from messages m where m.id = u.message_id and m.reply_to = any (ids);
$$;

create function app.tell_bot(bot uuid, kind text, content jsonb, message uuid default null, typist uuid default null)
returns void language sql as $$
  with told as (update app.bots set last_update = last_update + 1 where id = bot returning last_update)
  insert into app.bot_updates (bot_id, n, content, message_id, typed_by)
  select bot, last_update, jsonb_build_object('update_id', last_update, kind, content), message, typist from told
$$;

-- Owners -------------------------------------------------------------------------------------------------

create function app.new_bot_token(bot uuid) returns text language plpgsql as $$
declare
  signs constant text := 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';
  bytes constant bytea := app.gen_random_bytes(100);
  -- The last eight values would make some signs likelier than others.
  token constant text := app.number_of(bot) || ':' || (
    select string_agg(substr(signs, 1 + value % 62, 1), '') from (
      select get_byte(bytes, n) as value from generate_series(0, 99) n where get_byte(bytes, n) < 248 limit 35) fair);
begin
  update app.bots set token_hash = encode(app.digest(token, 'sha256'), 'hex'), token_hint = right(token, 4),
    signing_key = app.hmac(token::bytea, 'WebAppData'::bytea, 'sha256')
  where id = bot;
  return token;
end $$;

create function app.create_bot(wanted_name text, wanted_handle text) returns table (id uuid, token text)
language plpgsql as $$
declare
  handle constant text := app.clean_id(wanted_handle);
  bot uuid;
begin
  perform app.need(handle ~ '^[a-z][a-z0-9_]{0,16}bot$', 'BT001');
  perform app.need(app.allowed('bots') > (select count(*) from app.bots where owner_id = app.me()), 'BT004');
  perform app.need(app.may_try('new_bots', app.me()::text), 'BT005');
  perform app.need(not exists (select from app.people where velmo_id = handle)
    and not exists (select from app.reserved_ids where velmo_id = handle), 'BT002');
  perform app.need(app.units(app.trim(wanted_name)) between 1 and 64 and app.can_be_seen(wanted_name), 'BT003');
  insert into app.people (velmo_id, display_name, is_bot, group_invites)
  values (handle, app.trim(wanted_name), true, 'everyone') returning people.id into bot;
  insert into app.bots (id, owner_id) values (bot, app.me());
  return query select bot, app.new_bot_token(bot);
exception when unique_violation then
  perform app.need(false, 'BT002');
end $$;

create function app.my_bot(bot uuid) returns void language plpgsql as $$ begin
  perform from app.bots where id = bot and owner_id = app.me() for update;
  perform app.need(found, 'BT006');
end $$;

create function my_bots() returns table (
  id uuid, handle text, name text, avatar_path text, token_hint text, description text, short_description text,
  commands jsonb, privacy boolean, join_groups boolean, inline boolean, inline_placeholder text, webhook_url text,
  webhook_error text, webhook_error_at timestamptz, pending_updates bigint, disabled boolean, created_at timestamptz
) language sql stable security definer as $$
  select b.id, p.velmo_id, p.display_name, p.avatar_path, b.token_hint, b.description, b.short_description,
    b.commands, b.privacy, b.join_groups, b.inline, b.inline_placeholder, b.webhook_url,
    b.webhook_error, b.webhook_error_at, (select count(*) from app.bot_updates u where u.bot_id = b.id), not app.runs(b), b.created_at
  from app.bots b join app.people p on p.id = b.id where b.owner_id = app.me() order by b.created_at, b.id
$$;

create function app.good_commands(list jsonb) returns jsonb language plpgsql immutable as $$ begin
  perform app.need(jsonb_typeof(list) = 'array', 'BT007');
  perform app.need(coalesce(c ->> 'command', '') ~ '^[a-z0-9_]{1,32}$', 'BT007') from jsonb_array_elements(list) c;
  return coalesce((
    select jsonb_agg(jsonb_build_object('command', c ->> 'command', 'description', left(coalesce(c ->> 'description', ''), 256)) order by n)
    from jsonb_array_elements(list) with ordinality each(c, n) where n <= 100), '[]');
end $$;

create function update_my_bot(p_bot uuid, p_patch jsonb) returns void language plpgsql security definer as $$
declare name constant text := app.trim(p_patch ->> 'name');
begin
  perform app.my_bot(p_bot);
  perform app.need(not p_patch ? 'name' or (app.units(name) between 1 and 64 and app.can_be_seen(name)), 'BT003');
  update app.bots set
    description = left(coalesce(p_patch ->> 'description', description), 512),
    short_description = left(coalesce(p_patch ->> 'short_description', short_description), 120),
    commands = case when p_patch ? 'commands' then app.good_commands(p_patch -> 'commands') else commands end,
    privacy = coalesce((p_patch ->> 'privacy')::boolean, privacy),
    join_groups = coalesce((p_patch ->> 'join_groups')::boolean, join_groups),
    inline = coalesce((p_patch ->> 'inline')::boolean, inline),
    inline_placeholder = left(coalesce(p_patch ->> 'inline_placeholder', inline_placeholder), 64)
  where id = p_bot;
  update app.people p set display_name = coalesce(name, display_name),
    group_invites = case when b.join_groups then 'everyone' else 'contacts' end
  from app.bots b where b.id = p.id and p.id = p_bot;
end $$;

create function set_bot_avatar(p_bot uuid, p_path text) returns void language plpgsql security definer as $$ begin
  perform app.my_bot(p_bot);
  perform app.need(starts_with(p_path, app.me() || '/bots/' || p_bot || '/') and exists (
    select from app.stored_files where bucket = 'velmo-avatars' and path = p_path and owner_id = app.me()
      and mime like 'image/%'), 'BT008');
  update app.people set avatar_path = p_path where id = p_bot;
end $$;

create function rotate_bot_token(p_bot uuid) returns text language plpgsql security definer as $$ begin
  perform app.my_bot(p_bot);
  return app.new_bot_token(p_bot);
end $$;

create function delete_my_bot(p_bot uuid) returns void language plpgsql security definer as $$ begin
  perform app.my_bot(p_bot);
  perform app.delete_account(p_bot);
end $$;

-- Its pictures lie in its owner's folder.
create function app.drop_bot() returns trigger language plpgsql security definer as $$ begin
  delete from app.stored_files where bucket = 'velmo-avatars' and path like old.owner_id || '/bots/' || old.id || '/%';
  -- Whose owner has gone, goes too.
  delete from app.people where id = old.id;
  return null;
end $$;
create trigger drop_bot after delete on app.bots for each row execute function app.drop_bot();

-- Chats --------------------------------------------------------------------------------------------------

create function bot_info(p_bot uuid) returns jsonb language sql stable security definer as $$
  select jsonb_build_object('description', description, 'short_description', short_description, 'commands', commands,
    'inline', inline, 'inline_placeholder', inline_placeholder, 'join_groups', join_groups, 'menu_button', menu_button)
  from app.bots b where id = p_bot and app.runs(b)
$$;

create function bot_commands_in(p_conversation uuid) returns table (bot_id uuid, handle text, command text, description text)
language sql stable security definer as $$
  select b.id, p.velmo_id, c ->> 'command', c ->> 'description'
  from conversation_members m join app.member_state s using (conversation_id, user_id)
  join app.bots b on b.id = m.user_id and app.runs(b) join app.people p on p.id = b.id
  cross join jsonb_array_elements(b.commands) with ordinality each(c, n)
  where m.conversation_id = p_conversation and p_conversation in (select app.my_conversations())
  order by s.joined_at, b.id, n
$$;

create index on messages (conversation_id, created_at)
  where reply_markup @? '$ ? (exists (@.keyboard[*][*]) || @.remove_keyboard == true)';

-- `p_whole`: in all topics, else in one of them, or in the general one.
create function bot_keyboard_in(p_conversation uuid, p_whole boolean default true, p_topic uuid default null)
returns table (id uuid, reply_markup jsonb) language sql stable as $$
  select last.id, last.reply_markup from (
    select m.id, m.reply_markup from messages m
    where conversation_id = p_conversation and deleted_at is null and sender_id is distinct from app.me()
      and m.reply_markup @? '$ ? (exists (@.keyboard[*][*]) || @.remove_keyboard == true)'
      and (p_whole or topic_id is not distinct from p_topic)
    order by created_at desc limit 1
  ) last where last.reply_markup -> 'remove_keyboard' is distinct from 'true'
$$;

create function app.bot_person(person uuid) returns jsonb language sql as $$
  select jsonb_build_object('id', app.number_of(id), 'is_bot', is_bot, 'first_name', display_name, 'username', velmo_id)
  from app.people where id = person
$$;

-- A direct chat has the number of the person in it.
create function app.bot_chat(conversation uuid, bot uuid) returns jsonb language plpgsql as $$
declare
  chat conversations;
  peer app.people;
begin
  select * into chat from conversations where id = conversation;
  if chat.kind <> 'dm' then
    return jsonb_strip_nulls(jsonb_build_object('id', app.number_of(chat.id), 'type', chat.kind, 'title', chat.title,
      'username', case when chat.is_public then chat.handle end));
  end if;
  select p.* into peer from app.direct_chats d join app.people p on p.id in (d.low, d.high) and p.id <> bot
  where d.conversation_id = chat.id;
  return jsonb_build_object('id', app.number_of(peer.id), 'type', 'private', 'first_name', peer.display_name, 'username', peer.velmo_id);
end $$;

create function app.bot_message(m messages, bot uuid, answered boolean default true) returns jsonb language plpgsql as $$
declare parent messages;
begin
  if answered and m.reply_to is not null then
    select * into parent from messages where id = m.reply_to and deleted_at is null;
  end if;
  return jsonb_strip_nulls(jsonb_build_object('message_id', app.number_of(m.id),
    'date', floor(extract(epoch from m.created_at))::bigint, 'chat', app.bot_chat(m.conversation_id, bot),
    'from', app.bot_person(m.sender_id), 'text', nullif(concat_ws(E'\n', m.forward_comment,
      case when m.message_type not in ('sticker', 'poll') then nullif(m.body, '') end), ''),
    'message_thread_id', app.number_of(m.topic_id), 'is_topic_message', case when m.topic_id is not null then true end,
    'reply_to_message', case when parent.id is not null then app.bot_message(parent, bot, false) end));
end $$;

-- In a group with privacy on, a bot hears what is meant for it.
create function app.means_bot(m messages, bot uuid, handle text) returns boolean language sql stable as $$
  select words ~* ('(^|\s)/[a-z0-9_]{1,32}(@' || handle || ')?($|[^a-z0-9_@])')
    or words ~* ('(^|[^a-z0-9_])@' || handle || '($|[^a-z0-9_])')
    or exists (select from messages where id = m.reply_to and sender_id = bot)
  from concat_ws(E'\n', m.forward_comment, m.body) words
$$;

create function app.tell_bots() returns trigger language plpgsql security definer as $$
declare
  kind constant text := (select c.kind from conversations c where c.id = new.conversation_id);
  listener record;
begin
  if kind = 'channel' or new.sender_id in (select id from app.bots) then return null; end if;
  for listener in
    select b.id from app.bots b join app.people p on p.id = b.id
    join conversation_members m on m.user_id = b.id and m.conversation_id = new.conversation_id
    where app.runs(b) and (kind = 'dm' or not b.privacy or app.means_bot(new, b.id, p.velmo_id)) order by b.id
  loop
    perform app.tell_bot(listener.id, 'message', app.bot_message(new, listener.id), new.id);
  end loop;
  return null;
end $$;
create trigger tell_bots after insert on messages for each row
  when (new.message_type <> 'system' and new.imported_from is null) execute function app.tell_bots();

-- Signed, so that the page behind a mini-app can tell who opens it.
create function bot_webapp_init(p_bot uuid, p_conversation uuid default null) returns jsonb
language plpgsql security definer as $$
declare
  bot app.bots;
  chat conversations;
  fields jsonb;
begin
  select * into bot from app.bots b where id = p_bot and app.runs(b);
  if not found then return null; end if;
  fields := jsonb_build_object('auth_date', floor(extract(epoch from app.now()))::bigint::text,
    'user', app.bot_person(app.me())::text);
  if p_conversation is not null then
    chat := app.my_chat(p_conversation);
    fields := fields || jsonb_build_object('chat_instance', app.number_of(chat.id)::text, 'chat_type', case
      when chat.kind <> 'dm' then chat.kind
      when exists (select from conversation_members where conversation_id = chat.id and user_id = bot.id) then 'sender'
      else 'private' end);
  end if;
  return fields || jsonb_build_object('hash', encode(app.hmac(convert_to((
    select string_agg(key || '=' || value, E'\n' order by key collate "C") from jsonb_each_text(fields)), 'UTF8'),
    bot.signing_key, 'sha256'), 'hex'));
end $$;

-- What people ask of bots, until it is answered and read.
create table app.bot_questions (
  id uuid primary key default gen_random_uuid(),
  bot_id uuid not null references app.bots on delete cascade,
  person_id uuid not null default app.me() references app.people on delete cascade,
  kind text not null check (kind in ('callback_query', 'inline_query')),
  answer jsonb,
  created_at timestamptz not null default app.now()
);
create index on app.bot_questions (person_id);
create index on app.bot_questions (bot_id);

create function app.ask_bot(bot uuid, kind text, content jsonb) returns uuid language plpgsql as $$
declare question uuid;
begin
  insert into app.bot_questions (bot_id, kind) values (bot, kind) returning id into question;
  if kind = 'inline_query' then delete from app.bot_updates where typed_by = app.me(); end if;
  perform app.tell_bot(bot, kind, jsonb_build_object('id', question, 'from', app.bot_person(app.me())) || content,
    typist => case kind when 'inline_query' then app.me() end);
  return question;
end $$;

create function press_bot_button(p_message uuid, p_data text) returns uuid language plpgsql security definer as $$
declare
  m constant messages := app.my_message(p_message, 'BT010');
  -- What a bot has found is sent by a person, and its buttons are still the bot's.
  bot constant uuid := coalesce(m.via_bot, m.sender_id);
begin
  perform app.need(jsonb_path_exists(m.reply_markup, '$.inline_keyboard[*][*] ? (@.callback_data == $data)',
    jsonb_build_object('data', p_data)), 'BT010');
  perform app.need(exists (select from app.bots b where id = bot and app.runs(b)), 'BT012');
  perform app.need(app.may_try('bot_presses', app.me()::text), 'BT011');
  -- Of a chat between people the bot learns nothing.
  return app.ask_bot(bot, 'callback_query', jsonb_strip_nulls(jsonb_build_object('data', p_data,
    'chat_instance', app.number_of(m.conversation_id)::text,
    'message', case when m.sender_id = bot then app.bot_message(m, bot, false) end)));
end $$;

create function bot_callback_answer(p_id uuid) returns jsonb language sql security definer as $$
  delete from app.bot_questions
  where id = p_id and person_id = app.me() and kind = 'callback_query' and answer is not null returning answer
$$;

create function bot_inline_query(p_bot_handle text, p_query text, p_offset text, p_conversation uuid) returns uuid
language plpgsql security definer as $$
declare bot constant uuid := (select b.id from app.bots b join app.people p on p.id = b.id
  where p.velmo_id = lower(p_bot_handle) and b.inline and app.runs(b));
begin
  perform app.my_chat(p_conversation);
  perform app.need(bot is not null, 'BT012');
  return app.ask_bot(bot, 'inline_query', jsonb_build_object(
    'query', coalesce(left(p_query, 256), ''), 'offset', coalesce(left(p_offset, 64), '')));
end $$;

create function app.my_inline_query(query uuid) returns app.bot_questions language plpgsql stable as $$
declare asked app.bot_questions;
begin
  select * into asked from app.bot_questions
  where id = query and person_id = app.me() and kind = 'inline_query' and created_at > app.since('bot_questions');
  perform app.need(found, 'BT015');
  return asked;
end $$;

create function bot_inline_results(p_id uuid) returns jsonb language plpgsql stable security definer as
$$ begin return (app.my_inline_query(p_id)).answer; end $$;

create function bot_inline_choose(p_query uuid, p_result_id text, p_conversation uuid) returns uuid
language plpgsql security definer as $$
declare
  asked constant app.bot_questions := app.my_inline_query(p_query);
  chosen constant jsonb := (select r from jsonb_array_elements(asked.answer -> 'results') r where r ->> 'id' = p_result_id limit 1);
  words constant text := coalesce(chosen #>> '{input_message_content,message_text}', chosen ->> 'title');
  sent uuid;
begin
  perform app.need(app.trim(words) <> '', 'BT015');
  insert into messages (conversation_id, body, via_bot, reply_markup)
  values (p_conversation, words, asked.bot_id, nullif(chosen -> 'reply_markup', 'null')) returning id into sent;
  return sent;
end $$;

-- What it may do beyond its own posts, which it also edits and deletes, is nothing. Programs want each word of this.
create function app.bot_admin(kind text) returns jsonb language sql immutable as $$
  select jsonb_object_agg(may, false) || case kind when 'channel'
    then '{"can_manage_chat": true, "can_post_messages": true, "can_edit_messages": false}' else '{}' end::jsonb
  from unnest('{can_be_edited, is_anonymous, can_manage_chat, can_delete_messages, can_manage_video_chats,
    can_restrict_members, can_promote_members, can_change_info, can_invite_users, can_post_stories, can_edit_stories,
    can_delete_stories}'::text[]) may
$$;

create function add_bot_admin(p_conversation uuid, p_bot uuid) returns void language plpgsql security definer as $$
declare
  place conversations;
  bot app.bots;
  was constant text := case when exists (select from conversation_members
    where conversation_id = p_conversation and user_id = p_bot) then 'member' else 'left' end;
begin
  select * into place from conversations where id = p_conversation;
  perform app.need(place.kind <> 'dm' and (
    -- In a channel it gets the right to post, and nobody gives what they lack.
    (app.may_appoint(place.id) and (place.kind = 'group' or app.has_right(place.id, 'post')))
    or (place.kind = 'group' and app.has_right(place.id, 'members'))), 'BT016');
  perform app.at_the_door(place.id, p_bot);
  select * into bot from app.bots b where id = p_bot and app.runs(b);
  perform app.need(found and (place.kind = 'channel' or bot.join_groups) and not exists (select from app.bans
    where conversation_id = place.id and user_id = p_bot and (until is null or until > app.now())), 'BT014');
  insert into conversation_members (conversation_id, user_id, role, rights)
  values (place.id, p_bot, 'admin', case place.kind when 'channel' then '{post}'::text[] else '{}' end)
  on conflict (conversation_id, user_id) do update set role = excluded.role, rights = excluded.rights
  where conversation_members.role = 'member';
  if not found then return; end if;
  perform app.tell_bot(p_bot, 'my_chat_member', jsonb_build_object('chat', app.bot_chat(place.id, p_bot),
    'from', app.bot_person(app.me()), 'date', floor(extract(epoch from app.now()))::bigint,
    'old_chat_member', jsonb_build_object('status', was, 'user', app.bot_person(p_bot)),
    'new_chat_member', jsonb_build_object('status', 'administrator', 'user', app.bot_person(p_bot)) || app.bot_admin(place.kind)));
end $$;

-- The programs -------------------------------------------------------------------------------------------
-- The gateway has found the bot by its token and calls these in its name.

create function app.enter_bot(bot uuid) returns void language plpgsql as $$ begin
  perform app.become(bot), set_config('statement_timeout', app.allowed('bot_ms')::text, true),
    set_config('lock_timeout', app.allowed('held_ms')::text, true);
end $$;

-- By its number, or a public place by "@" and its handle. Whoever has never written to a bot hears nothing from it.
create function app.chat_named(wanted text) returns uuid language plpgsql stable as $$
declare
  named uuid;
  chat uuid;
begin
  if starts_with(wanted, '@') then
    select id into chat from conversations where handle = app.clean_id(wanted) and kind <> 'dm' and is_public;
  else
    select subject into named from app.bot_numbers where number = wanted::bigint;
    chat := named;
  end if;
  if exists (select from app.people where id = named) then
    select conversation_id into chat from app.direct_chats
    where low = least(named, app.me()) and high = greatest(named, app.me());
    perform app.need(found and app.has_written(named, app.me()), 'BT013');
  end if;
  perform app.my_chat(chat);
  return chat;
end $$;

create function app.message_of_number(chat uuid, wanted bigint) returns uuid language sql stable as $$
  select m.id from app.bot_numbers n join messages m on m.id = n.subject
  where n.number = wanted and m.conversation_id = chat and m.deleted_at is null
$$;

-- What it sends as an answer shows it the other's words. Numbers can be guessed, so these must be words that it was told.
create function app.was_told(m messages, bot uuid) returns boolean language sql stable as $$
  select m.sender_id = bot or exists (
    select from conversations c join app.member_state s on s.conversation_id = c.id and s.user_id = bot
    join app.bots b on b.id = bot join app.people p on p.id = bot
    where c.id = m.conversation_id and (c.kind = 'dm' or (c.kind = 'group' and (
      (not b.privacy and m.created_at >= s.joined_at) or app.means_bot(m, bot, p.velmo_id) or exists (
        select from messages answer where answer.reply_to = m.id and app.means_bot(answer, bot, p.velmo_id))))))
$$;

-- `thread`: the topic; else it goes where the answered message is.
create function app.bot_send(chat text, words text, markup jsonb, answered bigint, thread bigint) returns jsonb language plpgsql as $$
declare
  place constant uuid := app.chat_named(chat);
  parent constant uuid := (
    select id from messages m where id = app.message_of_number(place, answered) and app.was_told(m, app.me()));
  topic uuid := (select topic_id from messages where id = parent);
  sent messages;
begin
  perform app.need(app.trim(words) <> '', 'empty');
  if thread is not null then
    select id into topic from app.bot_numbers join conversation_topics on id = subject
    where number = thread and conversation_id = place;
    perform app.need(found, 'topic_foreign');
  end if;
  -- Whoever answers has read what it answers.
  perform mark_conversation_read(place);
  insert into messages (conversation_id, body, reply_markup, reply_to, topic_id)
  values (place, words, markup, parent, topic) returning * into sent;
  return app.bot_message(sent, app.me());
end $$;

-- Without words only the buttons change.
create function app.bot_edit(chat text, message bigint, words text, markup jsonb) returns jsonb language plpgsql as $$
declare m messages := app.message_to_change(app.message_of_number(app.chat_named(chat), message));
begin
  perform app.need(m.sender_id = app.me(), 'not_editable');
  perform app.need(app.may_try('bot_edits', app.me()::text), 'VE030', 'VE030');
  if words is not null then perform edit_message(m.id, words); else perform app.need_edit(m); end if;
  update messages set reply_markup = markup where id = m.id returning * into m;
  return app.bot_message(m, app.me());
end $$;

create function app.bot_delete(chat text, message bigint) returns void language sql as
$$ select delete_message(app.message_of_number(app.chat_named(chat), message)) $$;

create function app.bot_answer(question text, of_kind text, given jsonb) returns boolean language plpgsql as $$ begin
  update app.bot_questions set answer = given
  where id = app.uuid_or_null(question) and bot_id = app.me() and kind = of_kind and answer is null;
  return found;
end $$;

create function app.tidy_bots() returns void language sql as $$
  delete from app.bot_questions where created_at < app.since('bot_questions');
  delete from app.bot_updates where at < app.since('bot_updates');
$$;
