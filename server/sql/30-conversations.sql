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
  badge text,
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

-- Of a group or channel.
create function app.good_title(title text) returns boolean language sql immutable as
$$ select app.units(app.trim(title)) between 2 and 48 and app.can_be_seen(title) $$;

-- One chat for each pair; a person paired with themselves has the saved messages.
create table app.direct_chats (
  low uuid not null references app.people on delete cascade,
  high uuid not null references app.people on delete cascade,
  conversation_id uuid not null unique references conversations on delete cascade,
  -- While one of them alone has opened it.
  opened_by uuid,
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
create index on conversation_members (conversation_id, last_read_at);
create index on conversation_members (conversation_id) where role <> 'member';

-- How many members each conversation has: counted as they come and go, since every list asks.
create table app.crowds (
  conversation_id uuid primary key references conversations on delete cascade,
  members int not null
);

create function app.count_members() returns trigger language plpgsql security definer as $$ begin
  if tg_op = 'INSERT' then
    insert into app.crowds select conversation_id, count(*) from came group by 1 order by 1
    on conflict (conversation_id) do update set members = crowds.members + excluded.members;
  else
    update app.crowds c set members = c.members - gone.members
    from (select conversation_id, count(*) as members from went group by 1) gone
    where gone.conversation_id = c.conversation_id;
  end if;
  return null;
end $$;
create trigger count_new after insert on conversation_members referencing new table as came
  for each statement execute function app.count_members();
create trigger count_gone after delete on conversation_members referencing old table as went
  for each statement execute function app.count_members();
-- Also those that are laid down past all rules.
alter table conversation_members enable always trigger count_new, enable always trigger count_gone;

create table app.member_state (
  conversation_id uuid not null,
  user_id uuid not null,
  joined_at timestamptz not null default app.now(),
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

-- Asked by nearly every row rule: in this language its plan is kept.
create function app.my_conversations() returns setof uuid language plpgsql stable security definer rows 50 as
$$ begin return query select conversation_id from conversation_members where user_id = app.me(); end $$;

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
-- Of what somebody has read tells `mark_conversation_read`.
create trigger live_update after update on conversation_members
  for each row when ((old.role, old.rights) is distinct from (new.role, new.rights)) execute function app.note_change();
-- Each message moves updated_at: as an event that would wake every open chat for nothing.
create trigger live after update on conversations for each row
  when (to_jsonb(old) - 'updated_at' is distinct from to_jsonb(new) - 'updated_at')
  execute function app.note_change();

-- My other devices hear of what is mine alone, and nobody else does.
create function app.tell_me(name text, content jsonb) returns void language sql as $$
  insert into app.changes (name, event, content, only_for) values (name, 'UPDATE', content, app.me())
$$;

-- Through my own member row.
create function app.tell_me(conversation uuid) returns void language sql as $$
  select app.tell_me('conversation_members', to_jsonb(m))
  from conversation_members m where m.conversation_id = conversation and m.user_id = app.me()
$$;

-- Rights ------------------------------------------------------------------------------------------------
-- What a function asks first depends on what it is about to do:
--   app.may_read(chat)               read a channel's posts, which needs no membership where it is open
--   app.my_chat(chat)                read anything else, or keep something for me alone
--   app.need_part(chat)              take part: react, vote, comment
--   app.need_voice(chat, topic)      write, or change what was written
--   app.chat_to_change(chat, right)  change the chat itself
--   app.at_the_door(chat, person), then app.need_welcome(chat)   come in
-- and before it touches a message, app.message_to_change(message).

create function app.has_right(conversation uuid, wanted text, person uuid default app.me())
returns boolean language sql stable as $$
  select exists (
    select from conversation_members m
    where m.conversation_id = conversation and m.user_id = person
      and (m.role = 'owner' or (m.role = 'admin' and (m.rights is null or wanted = any (m.rights))))
  )
$$;

create function app.blocked(one uuid, other uuid) returns boolean language sql stable as $$
  select exists (select from blocks
    where (blocker_id = one and blocked_id = other) or (blocker_id = other and blocked_id = one))
$$;

-- The other person of a direct chat has blocked me: what isn't mine I delete for myself alone.
create function app.shut_out(conversation uuid) returns boolean language sql stable as $$
  select exists (select from app.direct_chats
    where conversation_id = conversation and app.blocked_by(case app.me() when low then high else low end))
$$;

-- Anybody can open a chat with a stranger: until a word is said there, it means nothing to whom it was opened to.
create function app.is_unasked(chat uuid, person uuid) returns boolean language sql stable as $$
  select exists (select from app.direct_chats where conversation_id = chat and opened_by <> person)
    and not exists (select from messages where conversation_id = chat)
$$;

-- Whether they let the other begin to write to them.
create function app.takes_from(person uuid, other uuid) returns boolean language sql stable as $$
  select (select who_can_message from app.people where id = person) = 'everyone' or other in (select app.known_people(person))
$$;

-- Whether a member may write: in a channel it takes the right; a direct chat is closed by a block, and by
-- the other's leaving, since nobody would read it. What staff have frozen is closed to its owner, too.
create function app.can_post(chat conversations, person uuid default app.me()) returns boolean language sql stable as $$
  select not app.is_frozen(chat.id) and case chat.kind
    when 'channel' then app.has_right(chat.id, 'post', person)
    when 'dm' then exists (
      select from app.direct_chats d cross join lateral (select case person when low then high else low end as id) other
      where d.conversation_id = chat.id and not app.blocked(low, high)
        and (not app.is_unasked(chat.id, other.id) or app.takes_from(other.id, person)))
    else true
  end
$$;

create function app.my_chat(conversation uuid) returns conversations language plpgsql stable as $$
declare chat conversations;
begin
  select c.* into chat from conversations c join conversation_members m on m.conversation_id = c.id
  where c.id = conversation and m.user_id = app.me();
  perform app.need(found, 'no_access');
  return chat;
end $$;

create function app.need_welcome(conversation uuid) returns void language plpgsql stable as $$
declare ban app.bans;
begin
  select * into ban from app.bans
  where conversation_id = conversation and user_id = app.me() and (until is null or until > app.now());
  perform app.need(not found, 'banned_here', details => json_build_object('until', ban.until, 'reason', ban.reason)::text);
end $$;

-- Whoever comes in or comments and whoever keeps them out wait for each other: the ban would otherwise miss what is new.
create function app.at_the_door(conversation uuid, person uuid) returns void language sql as
$$ select pg_advisory_xact_lock(hashtextextended(conversation::text || person::text, 2)) $$;

create function app.need_part(conversation uuid) returns void language plpgsql stable as $$ begin
  -- Without a session a bot may still speak.
  perform app.need(not app.banned(app.me()), 'user_banned');
  perform app.need_welcome(conversation);
  perform app.need(exists (
    select from conversation_members where conversation_id = conversation and user_id = app.me()), 'not_member');
  -- Subscribers react and comment without the right to post.
  perform app.need((select case c.kind when 'channel' then not app.is_frozen(c.id) else app.can_post(c) end
    from conversations c where c.id = conversation), 'cannot_post');
end $$;

-- Whoever may write a text may send anything else, and is refused with the same words.
create function app.need_voice(conversation uuid, topic uuid default null) returns void language plpgsql stable as $$
declare place conversation_topics;
begin
  perform app.need_part(conversation);
  perform app.need((select c.kind <> 'channel' or app.can_post(c) from conversations c where c.id = conversation), 'cannot_post');
  if topic is null then return; end if;
  select * into place from conversation_topics where id = topic and conversation_id = conversation;
  perform app.need(found, 'topic_foreign');
  perform app.need(not place.closed or exists (select from conversation_members
    where conversation_id = conversation and user_id = app.me() and role <> 'member'), 'topic_closed');
end $$;

-- In a direct chat both may change its settings while they may write; elsewhere it takes the right.
create function app.may_change(chat conversations, wanted text) returns boolean language sql stable as
$$ select case chat.kind when 'dm' then app.can_post(chat) else app.has_right(chat.id, wanted) end $$;

create function app.chat_to_change(conversation uuid, wanted text) returns conversations language plpgsql stable as $$
declare chat conversations := app.my_chat(conversation);
begin
  perform app.need(app.may_change(chat, wanted), case chat.kind when 'dm' then 'cannot_post' else 'not_admin' end);
  return chat;
end $$;

-- People who share a conversation in which they can see each other.
create function app.known_people(person uuid) returns setof uuid language sql stable as $$
  select distinct other.user_id
  from conversation_members mine
  join conversations c on c.id = mine.conversation_id
  join conversation_members other on other.conversation_id = c.id and other.user_id <> person
  where mine.user_id = person and (c.kind <> 'channel' or mine.role <> 'member' or other.role <> 'member')
    and (c.kind <> 'dm' or not app.is_unasked(c.id, person))
$$;
