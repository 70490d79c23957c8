-- Conversations, their members and what each member keeps to themselves.

create table conversations (
  id uuid primary key default gen_random_uuid(),
  kind text not null check (kind in ('dm', 'group', 'channel')),
  title text,
  handle text unique,
  description text,
  avatar_path text,
  decoration text,
  language text,
  updated_at timestamptz not null default app.now(),
  comments_off boolean not null default false,
  is_public boolean not null default false,
  adult boolean not null default false,
  in_feed boolean not null default true,
  topics_on boolean not null default false,
  translate boolean not null default false,
  suggestions_on boolean not null default false,
  -- No foreign key: a second one to messages would make the embedding of either in the other ambiguous.
  pinned_message_id uuid,
  auto_delete_seconds int,
  protected boolean not null default false,
  protected_since timestamptz
);

-- One chat for each pair; a person paired with themselves has the saved messages.
create table app.direct_chats (
  low uuid not null references app.people on delete cascade,
  high uuid not null references app.people on delete cascade,
  conversation_id uuid not null unique references conversations on delete cascade,
  primary key (low, high),
  check (low <= high)
);
create index on app.direct_chats (high);

create table conversation_members (
  conversation_id uuid not null references conversations on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  role text not null default 'member' check (role in ('owner', 'admin', 'member')),
  rights text[],
  last_read_at timestamptz,
  primary key (conversation_id, user_id)
);
create index on conversation_members (user_id);

create table app.member_state (
  conversation_id uuid not null,
  user_id uuid not null,
  read_at timestamptz not null default app.now(),
  marked_unread boolean not null default false,
  muted boolean not null default false,
  pinned_at timestamptz,
  archived_at timestamptz,
  hidden_at timestamptz,
  primary key (conversation_id, user_id),
  foreign key (conversation_id, user_id) references conversation_members on delete cascade
);

create table app.bans (
  conversation_id uuid not null references conversations on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  until timestamptz,
  reason text,
  primary key (conversation_id, user_id)
);

create function app.start_member_state() returns trigger language plpgsql security definer as $$ begin
  insert into app.member_state (conversation_id, user_id) values (new.conversation_id, new.user_id);
  return null;
end $$;
create trigger start_member_state after insert on conversation_members
  for each row execute function app.start_member_state();

create function app.my_conversations() returns setof uuid language sql stable security definer rows 50 as
$$ select conversation_id from conversation_members where user_id = app.me() $$;

-- Those whose whole list of members I may see: in a channel, plain members see themselves and the admins.
create function app.my_open_lists() returns setof uuid language sql stable security definer rows 50 as $$
  select m.conversation_id from conversation_members m join conversations c on c.id = m.conversation_id
  where m.user_id = app.me() and (c.kind <> 'channel' or m.role <> 'member')
$$;

grant execute on function app.my_conversations(), app.my_open_lists() to authenticated;

alter table conversations enable row level security;
create policy members_read on conversations for select using (id in (select app.my_conversations()));

alter table conversation_members enable row level security;
create policy members_read on conversation_members for select using (
  user_id = app.me()
  or conversation_id in (select app.my_open_lists())
  or (role <> 'member' and conversation_id in (select app.my_conversations()))
);
grant select on conversations, conversation_members to authenticated;

create trigger live after insert or delete on conversation_members for each row execute function app.note_change();
create trigger live_update after update on conversation_members
  for each row when (old is distinct from new) execute function app.note_change();
-- Each message moves updated_at: as an event that would wake every open chat for nothing.
create trigger live after update on conversations for each row
  when (to_jsonb(old) - 'updated_at' is distinct from to_jsonb(new) - 'updated_at')
  execute function app.note_change();

-- My other devices hear of what is mine alone through my own member row, and nobody else does.
create function app.tell_me(conversation uuid) returns void language sql as $$
  insert into app.changes (name, event, content, only_for)
  select 'conversation_members', 'UPDATE', to_jsonb(m), m.user_id
  from conversation_members m where m.conversation_id = conversation and m.user_id = app.me()
$$;

-- Rights ------------------------------------------------------------------------------------------------

create function app.has_right(conversation uuid, wanted text, person uuid default app.me())
returns boolean language sql stable as $$
  select exists (
    select from conversation_members m
    where m.conversation_id = conversation and m.user_id = person
      and (m.role = 'owner' or (m.role = 'admin' and (m.rights is null or wanted = any (m.rights))))
  )
$$;

create function app.my_chat(conversation uuid) returns conversations language plpgsql stable as $$
declare chat conversations;
begin
  select c.* into chat from conversations c join conversation_members m on m.conversation_id = c.id
  where c.id = conversation and m.user_id = app.me();
  perform app.need(found, 'no_access');
  return chat;
end $$;

-- In a direct chat both may change its settings; elsewhere it takes the right.
create function app.chat_to_change(conversation uuid, wanted text) returns conversations language plpgsql stable as $$
declare chat conversations := app.my_chat(conversation);
begin
  perform app.need(chat.kind = 'dm' or app.has_right(conversation, wanted), 'not_admin');
  return chat;
end $$;

create function app.blocked(one uuid, other uuid) returns boolean language sql stable as $$
  select exists (select from blocks
    where (blocker_id = one and blocked_id = other) or (blocker_id = other and blocked_id = one))
$$;

-- Whether a member may write: in a channel it takes the right; a direct chat is closed by a block, and by
-- the other's leaving, since nobody would read it.
create function app.can_post(chat conversations, person uuid default app.me()) returns boolean language sql stable as $$
  select case chat.kind
    when 'channel' then app.has_right(chat.id, 'post', person)
    when 'dm' then exists (select from app.direct_chats d where d.conversation_id = chat.id and not app.blocked(low, high))
    else true
  end
$$;

-- People who share a conversation in which they can see each other.
create function app.known_people(person uuid) returns setof uuid language sql stable as $$
  select distinct other.user_id
  from conversation_members mine
  join conversations c on c.id = mine.conversation_id
  join conversation_members other on other.conversation_id = c.id and other.user_id <> person
  where mine.user_id = person and (c.kind <> 'channel' or mine.role <> 'member' or other.role <> 'member')
$$;

-- The list ----------------------------------------------------------------------------------------------

create function list_conversations() returns table (
  id uuid, kind text, title text, preview text, preview_type text, preview_author text, preview_mine boolean,
  preview_read boolean, peer_avatar_color text, avatar_path text, decoration text, muted boolean, pinned boolean,
  archived boolean, unread int, updated_at timestamptz, members_count int, peer_id uuid, self_chat boolean,
  peer_velmo_id text, peer_last_seen_at timestamptz, peer_is_bot boolean, can_post boolean
) language sql stable security definer as $$
  select c.id, c.kind, coalesce(c.title, peer.display_name, ''),
    coalesce(last.body, ''), last.message_type,
    case when c.kind = 'group' and last.sender_id is distinct from app.me()
      then (select split_part(p.display_name, ' ', 1) from app.people p where p.id = last.sender_id) end,
    coalesce(last.sender_id = app.me(), false),
    case when last.sender_id = app.me() then exists (
      select from conversation_members m
      where m.conversation_id = c.id and m.user_id <> app.me() and m.last_read_at >= last.created_at) end,
    peer.avatar_color, coalesce(c.avatar_path, peer.avatar_path),
    case c.kind when 'dm' then peer.decoration else c.decoration end,
    s.muted, s.pinned_at is not null, s.archived_at is not null,
    greatest(s.marked_unread::int, (
      select count(*)::int from app.shown_messages m
      where m.conversation_id = c.id and m.created_at > s.read_at and m.sender_id is distinct from app.me()
        and m.imported_from is null)),
    case when last.imported_from is null then coalesce(last.created_at, c.updated_at) else c.updated_at end,
    (select count(*)::int from conversation_members m where m.conversation_id = c.id),
    peer.id, coalesce(pair.low = pair.high, false), peer.velmo_id, peer.last_seen_at, peer.is_bot, app.can_post(c)
  from app.member_state s
  join conversations c on c.id = s.conversation_id
  left join app.direct_chats pair on pair.conversation_id = c.id
  left join app.people peer on pair.low <> pair.high and peer.id in (pair.low, pair.high) and peer.id <> app.me()
  left join lateral (
    (select m.* from app.shown_messages m where m.conversation_id = c.id and m.imported_from is null
      order by m.created_at desc limit 1)
    union all
    (select m.* from app.shown_messages m where m.conversation_id = c.id and m.imported_from is not null
      order by m.created_at desc limit 1)
    limit 1
  ) last on true
  where s.user_id = app.me() and s.hidden_at is null
  order by s.pinned_at desc nulls last, 16 desc
$$;

create function my_member_flags(p_conversation uuid) returns json language sql stable security definer as $$
  select json_build_object('muted', muted) from app.member_state
  where conversation_id = p_conversation and user_id = app.me()
$$;

create function member_count(p_conversation uuid) returns int language plpgsql stable security definer as $$ begin
  perform app.my_chat(p_conversation);
  return (select count(*) from conversation_members where conversation_id = p_conversation);
end $$;

create function my_read_at(p_conversation uuid) returns timestamptz language sql stable security definer as
$$ select read_at from app.member_state where conversation_id = p_conversation and user_id = app.me() $$;

create function set_muted(p_conversation uuid, p_muted boolean) returns boolean language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set muted = p_muted where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
  return p_muted;
end $$;

create function archive_conversation(p_conversation uuid, p_archived boolean) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state
  set archived_at = case when p_archived then app.now() end, pinned_at = case when not p_archived then pinned_at end
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

create function pin_conversation(p_conversation uuid, p_pinned boolean) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  -- Two pins at a time would each count the other out.
  perform from app.people where id = app.me() for no key update;
  perform app.need(not p_pinned or 5 > (
    select count(*) from app.member_state
    where user_id = app.me() and pinned_at is not null and conversation_id <> p_conversation), 'too_many_pins');
  update app.member_state set pinned_at = case when p_pinned then app.now() end
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

create function mark_conversation_unread(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set marked_unread = true where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

-- The read position is mine; others get a copy of it while I send read receipts.
create function mark_conversation_read(p_conversation_id uuid) returns void language plpgsql security definer as $$
declare newest timestamptz := (app.my_chat(p_conversation_id)).updated_at;
begin
  update app.member_state set read_at = newest, marked_unread = false
  where conversation_id = p_conversation_id and user_id = app.me() and (read_at < newest or marked_unread);
  if not found then return; end if;
  update conversation_members set last_read_at = newest
  where conversation_id = p_conversation_id and user_id = app.me() and last_read_at is distinct from newest
    and (select send_read_receipts from app.people where id = app.me());
  if not found then perform app.tell_me(p_conversation_id); end if;
end $$;

create function hide_conversation(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set hidden_at = app.now(), pinned_at = null
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

-- Which chat is on screen where: push will use it.
create function chat_open(p_conversation uuid, p_device text default null) returns void language sql as $$ $$;
create function chat_closed(p_conversation uuid, p_device text default null) returns void language sql as $$ $$;

-- Starting and ending -----------------------------------------------------------------------------------

create function app.direct_chat(other uuid) returns uuid language plpgsql as $$
declare
  me constant uuid := app.me();
  chat uuid;
begin
  -- Both may ask at once.
  perform pg_advisory_xact_lock(hashtextextended(least(me, other)::text || greatest(me, other)::text, 0));
  select conversation_id into chat from app.direct_chats where low = least(me, other) and high = greatest(me, other);
  if found then return chat; end if;
  if other <> me then
    perform app.need(exists (select from app.people where id = other), 'no_subject');
    perform app.need(not app.blocked(me, other) and (
      (select who_can_message from app.people where id = other) = 'everyone'
      or other in (select app.known_people(me))), 'writes_closed');
  end if;
  insert into conversations (kind) values ('dm') returning id into chat;
  insert into app.direct_chats values (least(me, other), greatest(me, other), chat);
  insert into conversation_members (conversation_id, user_id) select chat, p from unnest(array[me, other]) p group by p;
  return chat;
end $$;

create function open_dm(p_other uuid) returns uuid language plpgsql security definer as $$ begin
  perform app.need(p_other <> app.me(), 'Нельзя начать диалог с самим собой');
  return app.direct_chat(p_other);
end $$;

create function saved_chat() returns uuid language sql security definer as $$ select app.direct_chat(app.me()) $$;

-- My contacts are the people I have written to myself.
create function app.has_written(person uuid, other uuid) returns boolean language sql stable as $$
  select exists (
    select from app.direct_chats d join messages m on m.conversation_id = d.conversation_id
    where d.low = least(person, other) and d.high = greatest(person, other)
      and m.sender_id = person and m.message_type <> 'system')
$$;

create function create_group(p_title text, p_member_ids uuid[]) returns json language plpgsql security definer as $$
declare
  me constant uuid := app.me();
  wanted constant uuid[] := array(select distinct p from unnest(p_member_ids) p where p <> me);
  chat uuid;
  admitted uuid[];
begin
  perform app.need(app.units(app.trim(p_title)) between 2 and 48, 'bad_title');
  perform app.need(cardinality(wanted) <= 200, 'too_many_members');
  perform app.need(app.may_try('groups', me::text), 'too_many_groups');
  select coalesce(array_agg(id), '{}') into admitted from app.people p
  where id = any (wanted) and not app.blocked(me, id) and (group_invites = 'everyone' or app.has_written(id, me));
  insert into conversations (kind, title) values ('group', app.trim(p_title)) returning id into chat;
  insert into conversation_members (conversation_id, user_id, role) values (chat, me, 'owner');
  insert into conversation_members (conversation_id, user_id) select chat, p from unnest(admitted) p;
  return json_build_object('id', chat, 'skipped', array(select p from unnest(wanted) p where p <> all (admitted)));
end $$;

create function delete_conversation(p_conversation uuid) returns void language plpgsql security definer as $$
declare chat conversations := app.my_chat(p_conversation);
begin
  perform app.need(chat.kind = 'dm' or exists (
    select from conversation_members where conversation_id = chat.id and user_id = app.me() and role = 'owner'),
    'Удалить группу может только владелец');
  if exists (select from app.direct_chats where conversation_id = chat.id and low = high) then
    perform app.erase(array(select id from messages where conversation_id = chat.id and deleted_at is null));
  else
    delete from conversations where id = chat.id;
  end if;
end $$;
