-- Calls: who rings in which chat. Members only start them; functions change them.

insert into app.limits values
  ('calls', 10, '1 minute'),
  ('call_history', 100, null),
  ('unanswered_calls', null, '60 seconds'),
  -- "Declined" is what the called person says while it rings.
  ('declined_calls', null, '40 seconds'),
  -- Time to come back after everybody lost the line.
  ('empty_calls', null, '30 seconds'),
  ('device_keys', 20, null),
  -- Switches: 1 is on.
  ('sealed_calls', 1, null),
  ('call_journals', 0, null);

create table call_sessions (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  started_by uuid default app.me() references app.people on delete set null,
  video boolean not null default false,
  status text not null default 'active' check (status in ('active', 'ended', 'missed', 'declined')),
  created_at timestamptz not null,
  -- 32 people with 20 devices each; everybody in the chat hears the row.
  key_envelopes jsonb check (length(key_envelopes::text) <= 131072),
  answered_device text
);
create index on call_sessions (conversation_id, created_at);
alter table call_sessions enable row level security;
create policy members_read on call_sessions for select using (conversation_id in (select app.my_conversations()));
create policy start on call_sessions for insert with check (started_by = app.me() and status = 'active');
grant select, insert on call_sessions to authenticated;
create trigger live after insert or update on call_sessions for each row execute function app.note_change();

create table app.call_times (
  call_id uuid primary key references call_sessions on delete cascade,
  -- That of the device which calls.
  session_id uuid default app.my_session(),
  -- When the second person joined.
  talk_at timestamptz,
  -- Since when anybody may come back who lost the line, and when the last one really went.
  empty_at timestamptz,
  left_at timestamptz,
  ended_at timestamptz
);
create index on app.call_times (session_id) where talk_at is null;

-- The last sign of life of a server with calls, in one row: it may end without a word.
create table app.last_tick (at timestamptz not null);

-- Who is in a call's room, a row for each device. A seat goes with whatever gave the right to it, and the relay
-- closes the line of a seat that is gone.
create table app.call_seats (
  id text primary key,
  call_id uuid not null references call_sessions on delete cascade,
  conversation_id uuid not null,
  user_id uuid not null,
  session_id uuid not null references app.sessions on delete cascade,
  foreign key (conversation_id, user_id) references conversation_members on delete cascade
);
create index on app.call_seats (call_id);
create index on app.call_seats (session_id);
create index on app.call_seats (conversation_id, user_id);

-- The device with which somebody has taken or refused a group's call.
create table app.group_answers (
  call_id uuid not null references call_sessions on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  device text not null,
  primary key (call_id, user_id)
);

-- Read in place of the column: in a group it still rings for the others, so each person sees a device of their own.
create function answered_device(call call_sessions) returns text language sql stable security definer as $$
  select coalesce(call.answered_device,
    (select device from app.group_answers where call_id = call.id and user_id = app.me()))
$$;

-- Somebody is called there, or another device of anybody is in it.
create function app.call_is_alive(call uuid) returns boolean language sql stable as $$
  select exists (select from app.call_times where call_id = call and talk_at is null and empty_at is null)
    or exists (select from app.call_seats where call_id = call and session_id <> app.my_session())
$$;

create function app.take_call() returns trigger language plpgsql security definer as $$
declare chat conversations;
begin
  select * into chat from conversations where id = new.conversation_id for no key update;
  perform app.need_voice(new.conversation_id);
  perform app.need(chat.kind <> 'channel', 'cannot_post');
  -- A group has one call at a time: whoever is refused joins it.
  perform app.need(chat.kind = 'dm' or not exists (
    select from call_sessions where conversation_id = chat.id and status = 'active' and app.call_is_alive(id)), 'call_runs');
  perform app.need(app.may_try('calls', app.me()::text), 'too_many_calls');
  new.created_at := app.now();
  new.answered_device := null;
  return new;
end $$;
create trigger take before insert on call_sessions for each row execute function app.take_call();

create function app.start_times() returns trigger language plpgsql security definer as $$ begin
  insert into app.call_times (call_id) values (new.id);
  return null;
end $$;
create trigger start_times after insert on call_sessions for each row execute function app.start_times();

-- Whoever has signed out calls nobody any more.
create function app.end_ring() returns trigger language plpgsql security definer as $$ begin
  update call_sessions c set status = 'missed' from app.call_times t
  where t.call_id = c.id and c.status = 'active' and t.session_id = old.id and t.talk_at is null;
  return null;
end $$;
create trigger end_ring after delete on app.sessions for each row execute function app.end_ring();

-- Rooms --------------------------------------------------------------------------------------------------

-- The running call that is meant, or the newest one of the chat. A second call there has a room of its own.
create function app.call_to_join(conversation uuid, call uuid) returns uuid language sql stable as $$
  select id from call_sessions
  where conversation_id = conversation and status = 'active' and (call is null or id = call)
  order by created_at desc limit 1
$$;
grant execute on function app.call_to_join(uuid, uuid) to authenticated;

create function app.take_seat(call uuid, seat text) returns void language plpgsql security definer as $$
declare running call_sessions;
begin
  select * into running from call_sessions where id = call and status = 'active' for share;
  perform app.need(found, 'call_over');
  perform app.need_voice(running.conversation_id);
  insert into app.call_seats values (seat, call, running.conversation_id, app.me(), app.my_session());
  update app.call_times t
  set empty_at = null, talk_at = coalesce(talk_at, case when 1 < (
    select count(distinct user_id) from app.call_seats s where s.call_id = call) then app.now() end)
  where t.call_id = call;
  -- Whoever talks with a stranger knows them.
  update app.direct_chats set opened_by = null where conversation_id = running.conversation_id and opened_by <> app.me();
end $$;
grant execute on function app.take_seat(uuid, text) to authenticated;

create function app.leave_seat() returns trigger language plpgsql security definer as $$ begin
  insert into app.changes (name, event, content, only_for) values ('call_seats', 'END', to_jsonb(old), old.user_id);
  update app.call_times t set empty_at = app.now(), left_at = app.now()
  where t.call_id = old.call_id and not exists (select from app.call_seats s where s.call_id = old.call_id);
  return null;
end $$;
create trigger leave after delete on app.call_seats for each row execute function app.leave_seat();

create function app.end_call() returns trigger language plpgsql security definer as $$ begin
  update app.call_times set ended_at = case when empty_at is null then app.now() else coalesce(left_at, empty_at) end
  where call_id = new.id;
  delete from app.call_seats where call_id = new.id;
  return null;
end $$;
create trigger end_call after update on call_sessions for each row
  when (old.status = 'active' and new.status <> 'active') execute function app.end_call();

-- At the server's start: whoever was in a call lost the line with the last one, and may come back.
create function app.free_seats() returns void language plpgsql as $$
declare cut uuid[];
begin
  with gone as (delete from app.call_seats returning call_id) select array_agg(call_id) into cut from gone;
  update app.call_times set left_at = greatest(talk_at, at) from app.last_tick where call_id = any (cut);
  update app.call_times t set empty_at = app.now() from call_sessions c
  where c.id = t.call_id and c.status = 'active' and t.empty_at is not null;
  insert into app.last_tick select app.now() where not exists (select from app.last_tick);
end $$;

-- Where nobody may speak any more no call runs, nor does one ring that nobody could take.
create function app.silence(conversation uuid) returns void language sql security definer as $$
  update call_sessions c set status = case when t.talk_at is null then 'missed' else 'ended' end
  from app.call_times t
  where t.call_id = c.id and c.status = 'active' and c.conversation_id = conversation
$$;

create function app.end_blocked_calls() returns trigger language plpgsql security definer as $$ begin
  perform app.silence(conversation_id) from app.direct_chats
  where low = least(new.blocker_id, new.blocked_id) and high = greatest(new.blocker_id, new.blocked_id);
  return null;
end $$;
create trigger end_calls after insert on blocks for each row execute function app.end_blocked_calls();

create function app.end_left_calls() returns void language sql as $$
  -- Two who come or go in the same moment don't see each other: the seats are counted once more.
  with counted as (
    select t.call_id, count(distinct s.user_id) as people
    from app.call_times t join call_sessions c on c.id = t.call_id and c.status = 'active'
    left join app.call_seats s on s.call_id = t.call_id group by 1)
  update app.call_times t
  set talk_at = coalesce(talk_at, case when people > 1 then app.now() end),
    empty_at = case when people = 0 then app.now() end, left_at = case when people = 0 then app.now() end
  from counted
  where t.call_id = counted.call_id and ((people > 1 and talk_at is null) or (people > 0 and empty_at is not null)
    or (people = 0 and talk_at is not null and empty_at is null));
  update call_sessions c set status = case when t.talk_at is null then 'missed' else 'ended' end
  from app.call_times t
  where t.call_id = c.id and c.status = 'active'
    and ((t.talk_at is null and c.created_at < app.since('unanswered_calls')) or t.empty_at < app.since('empty_calls'))
$$;

-- Whoever rings anew no longer comes back to the call that they have left. In a group nobody does.
create function app.end_own_left_calls() returns trigger language plpgsql security definer as $$ begin
  update call_sessions c set status = case when t.talk_at is null then 'missed' else 'ended' end
  from app.call_times t
  where t.call_id = c.id and c.status = 'active' and c.conversation_id = new.conversation_id and c.id <> new.id
    and ((c.started_by = new.started_by and t.empty_at is not null)
      or exists (select from conversations where id = new.conversation_id and kind = 'group'));
  return null;
end $$;
create trigger end_left after insert on call_sessions for each row execute function app.end_own_left_calls();

-- What members do with a call ------------------------------------------------------------------------------

create function finish_call(p_call_id uuid, p_missed boolean) returns void language plpgsql security definer as $$
declare
  call call_sessions;
  chat conversations;
begin
  select * into call from call_sessions where id = p_call_id for update;
  chat := app.my_chat(call.conversation_id);
  if call.status <> 'active' then return; end if;
  -- A device that was cut off while it rang thinks so.
  if p_missed and 1 < (select count(distinct user_id) from app.call_seats where call_id = call.id) then return; end if;
  if chat.kind <> 'dm' then perform app.need_part(chat.id); end if;
  perform app.need(chat.kind = 'dm' or call.started_by = app.me()
    or exists (select from conversation_members
      where conversation_id = chat.id and user_id = app.me() and role <> 'member')
    or not exists (select from app.call_seats where call_id = call.id and user_id <> app.me()), 'VE031', 'VE031');
  update call_sessions set status = case
    -- Whoever has come back after a reload doesn't know that they have talked.
    when not p_missed or exists (select from app.call_times where call_id = call.id and talk_at is not null) then 'ended'
    when call.started_by is distinct from app.me() and call.created_at > app.since('declined_calls') then 'declined'
    else 'missed'
  end where id = call.id;
end $$;

-- Whether this device is the one that talks: of a person's devices that take a call of two the first one does.
create function answer_call(p_call_id uuid, p_device text) returns boolean language plpgsql security definer as $$
declare call call_sessions;
begin
  select * into call from call_sessions where id = p_call_id for update;
  perform app.need_voice(call.conversation_id);
  perform app.need(length(p_device) between 1 and 100, 'bad_device');
  if call.status <> 'active' or call.started_by = app.me() then return true; end if;
  if (select kind <> 'dm' from conversations where id = call.conversation_id) then
    insert into app.group_answers values (call.id, app.me(), p_device) on conflict do nothing;
    perform app.tell_me('call_sessions', to_jsonb(call) || jsonb_build_object('answered_device', p_device));
    return true;
  end if;
  update call_sessions set answered_device = p_device where id = call.id and answered_device is null;
  return coalesce(call.answered_device, p_device) = p_device;
end $$;

create function list_calls() returns table (
  id uuid, conversation_id uuid, title text, color text, video boolean, incoming boolean, missed boolean,
  created_at timestamptz, duration_seconds int
) language sql stable security definer as $$
  select s.id, c.id, coalesce(c.title, peer.display_name, ''), peer.avatar_color, s.video,
    s.started_by is distinct from app.me(), s.status in ('missed', 'declined'), s.created_at,
    coalesce(extract(epoch from t.ended_at - t.talk_at)::int, 0)
  from call_sessions s
  join conversations c on c.id = s.conversation_id
  join app.call_times t on t.call_id = s.id
  left join app.direct_chats pair on pair.conversation_id = c.id
  left join app.people peer on peer.id in (pair.low, pair.high) and peer.id <> app.me()
  where s.conversation_id in (select app.my_conversations())
  order by s.created_at desc limit app.allowed('call_history')
$$;

-- Keys -----------------------------------------------------------------------------------------------------

create table device_keys (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default app.me() references app.people on delete cascade,
  public_key text not null check (public_key ~ '^[A-Za-z0-9+/]{43}=$'),
  added_at timestamptz not null default clock_timestamp()
);
create index on device_keys (user_id, added_at);
alter table device_keys enable row level security;

-- With whoever may ring out of an empty chat.
create function app.my_known_people() returns setof uuid language sql stable security definer as $$
  select app.known_people(app.me())
  union all select case app.me() when low then high else low end from app.direct_chats where app.me() in (low, high)
$$;
grant execute on function app.my_known_people() to authenticated;

create policy mine on device_keys using (user_id = app.me());
create policy acquaintances_read on device_keys for select using (user_id in (select app.my_known_people()));
grant select, delete on device_keys to authenticated;
grant insert (public_key) on device_keys to authenticated;

-- Devices that were thrown away never take their key back.
create function app.drop_old_keys() returns trigger language plpgsql security definer as $$ begin
  delete from device_keys where id in (
    select k.id from device_keys k where k.user_id = new.user_id
    order by k.added_at desc offset app.allowed('device_keys'));
  return null;
end $$;
create trigger drop_old after insert on device_keys for each row execute function app.drop_old_keys();

-- Journals of calls that went wrong, when the server wants them ---------------------------------------------

create table app.call_journals (
  user_id uuid not null references app.people on delete cascade,
  at timestamptz not null default app.now(),
  conversation_id uuid,
  call_id uuid,
  platform text not null,
  app text not null,
  lines text[] not null
);

create function call_journal_wanted() returns boolean language sql stable security definer as
$$ select app.allowed('call_journals') = 1 $$;

create function call_journal_add(p_conversation uuid, p_call uuid, p_platform text, p_app text, p_lines text[])
returns void language plpgsql security definer as $$ begin
  if not call_journal_wanted() then return; end if;
  insert into app.call_journals (user_id, conversation_id, call_id, platform, app, lines)
  values (app.me(), p_conversation, p_call, left(p_platform, 100), left(p_app, 100),
    array(select left(line, 500) from unnest(p_lines[1:600]) line));
end $$;
