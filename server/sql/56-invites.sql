-- Links by which one enters a group or a channel, and those who wait to be let in.

create function app.new_token() returns text language sql volatile as $$
  select translate(encode(string_agg(substring(uuid_send(gen_random_uuid()) for 6), ''), 'base64'), '+/', '-_')
  from generate_series(1, 3)
$$;

-- Links by which one enters. Of each conversation one always stands, from when it is first asked for, and is nobody's.
create table app.invites (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  token text not null unique default app.new_token(),
  standing boolean not null default false,
  title text not null default '' check (length(title) <= 32),
  approval boolean not null default false,
  expires_at timestamptz,
  max_uses int,
  used int not null default 0,
  revoked_at timestamptz,
  created_at timestamptz not null default app.now(),
  creator_id uuid default app.me() references app.people on delete set null
);
create unique index on app.invites (conversation_id) where standing and revoked_at is null;

create function app.standing_invite(conversation uuid) returns app.invites language plpgsql as $$
declare invite app.invites;
begin
  insert into app.invites (conversation_id, standing, creator_id) values (conversation, true, null)
  on conflict (conversation_id) where standing and revoked_at is null do nothing;
  select * into invite from app.invites where conversation_id = conversation and standing and revoked_at is null;
  return invite;
end $$;

-- Until when and for how many it lets people in.
create function app.refusal_of(invite app.invites) returns text language sql stable as $$
  select case
    when invite.revoked_at is not null or app.is_frozen(invite.conversation_id) then 'invite_invalid'
    when invite.expires_at <= app.now() then 'invite_expired'
    when invite.used >= invite.max_uses then 'invite_full'
  end
$$;

-- Running them ------------------------------------------------------------------------------------------

create function primary_invite(p_conversation uuid)
returns table (link_id uuid, link_token text, link_approval boolean, link_uses int)
language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'invite'), 'not_admin');
  return query select i.id, i.token, i.approval, i.used from app.standing_invite(p_conversation) i;
end $$;

create function reset_primary_invite(p_conversation uuid) returns text language plpgsql security definer as $$
declare asks boolean;
begin
  perform app.need(app.has_right(p_conversation, 'invite'), 'not_admin');
  update app.invites set revoked_at = app.now()
  where conversation_id = p_conversation and standing and revoked_at is null returning approval into asks;
  insert into app.invites (conversation_id, standing, approval, creator_id)
  values (p_conversation, true, coalesce(asks, false), null)
  on conflict (conversation_id) where standing and revoked_at is null do nothing;
  return (app.standing_invite(p_conversation)).token;
end $$;

create function list_invites(p_conversation uuid) returns table (
  invite_id uuid, link_token text, link_title text, primary_link boolean, approval boolean, expires timestamptz,
  max_uses int, used int, revoked timestamptz, created timestamptz, creator_name text, waiting int
) language sql stable security definer as $$
  select i.id, i.token, i.title, i.standing, i.approval, i.expires_at, i.max_uses, i.used, i.revoked_at, i.created_at,
    app.called(i.creator_id), (select count(*)::int from conversation_join_requests r where r.invite_id = i.id and r.status = 'pending')
  from app.invites i
  where i.conversation_id = p_conversation and app.has_right(p_conversation, 'invite')
  order by i.revoked_at is not null, not i.standing, i.created_at desc, i.id
$$;

-- What was set before may stay, also an end that has passed.
create function app.check_invite(expires timestamptz, uses int, was timestamptz default null) returns void
language plpgsql stable as $$ begin
  perform app.need(expires is null or (expires > app.now() and isfinite(expires)) or expires is not distinct from was, 'bad_expiry');
  perform app.need(uses is null or uses between 1 and 100000, 'bad_limit');
end $$;

create function create_invite(p_conversation uuid, p_title text, p_needs_approval boolean, p_expires_at timestamptz,
  p_usage_limit int) returns text language plpgsql security definer as $$
declare made text;
begin
  perform app.need(app.has_right(p_conversation, 'invite'), 'not_admin');
  perform app.check_invite(p_expires_at, p_usage_limit);
  -- One after the other, or links made at once would pass the limit together.
  perform from conversations where id = p_conversation for no key update;
  perform app.need(app.allowed('invites') > (
    select count(*) from app.invites i where i.conversation_id = p_conversation and app.refusal_of(i) is null), 'too_many_invites');
  insert into app.invites (conversation_id, title, approval, expires_at, max_uses)
  values (p_conversation, left(app.trim(coalesce(p_title, '')), 32), coalesce(p_needs_approval, false), p_expires_at,
    case when p_needs_approval then null else p_usage_limit end)
  returning token into made;
  return made;
end $$;

create function app.invite_to_change(invite uuid) returns app.invites language plpgsql as $$
declare found_one app.invites;
begin
  select * into found_one from app.invites i where i.id = invite for update;
  perform app.need(found and found_one.revoked_at is null, 'invite_invalid');
  perform app.need(app.has_right(found_one.conversation_id, 'invite'), 'not_admin');
  return found_one;
end $$;

create function update_invite(p_invite uuid, p_needs_approval boolean, p_expires_at timestamptz, p_usage_limit int,
  p_title text) returns void language plpgsql security definer as $$
declare invite constant app.invites := app.invite_to_change(p_invite);
begin
  if invite.standing then
    update app.invites set approval = coalesce(p_needs_approval, false) where id = invite.id;
    return;
  end if;
  perform app.check_invite(p_expires_at, p_usage_limit, invite.expires_at);
  update app.invites set approval = coalesce(p_needs_approval, false), expires_at = p_expires_at,
    max_uses = case when p_needs_approval then null else p_usage_limit end, title = left(app.trim(coalesce(p_title, '')), 32)
  where id = invite.id;
end $$;

create function revoke_invite(p_invite uuid) returns void language plpgsql security definer as $$
declare invite constant app.invites := app.invite_to_change(p_invite);
begin
  perform app.need(not invite.standing, 'primary_invite');
  update app.invites set revoked_at = app.now() where id = invite.id;
end $$;

-- Asking to be let in -----------------------------------------------------------------------------------

-- A decision changes the status and deletes nothing: browsers listen to new and changed rows alone.
create table conversation_join_requests (
  conversation_id uuid not null references conversations on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  status text not null default 'pending' check (status in ('pending', 'approved', 'declined', 'withdrawn')),
  invite_id uuid references app.invites on delete set null,
  requested_at timestamptz not null default app.now(),
  decided_at timestamptz,
  primary key (conversation_id, user_id)
);
create index on conversation_join_requests (invite_id) where status = 'pending';

alter table conversation_join_requests enable row level security;
create policy read on conversation_join_requests for select
  using (user_id = app.me() or app.has_right(conversation_id, 'members'));
grant select on conversation_join_requests to authenticated;
create trigger live after insert or update on conversation_join_requests for each row execute function app.note_change();

create function app.end_request(conversation uuid, person uuid, how text) returns boolean language plpgsql as $$ begin
  update conversation_join_requests set status = how, decided_at = app.now()
  where conversation_id = conversation and user_id = person and status = 'pending';
  return found;
end $$;

-- Whoever came in by another way waits no longer, nor does whoever is kept out.
create function app.end_waiting() returns trigger language plpgsql security definer as $$ begin
  perform app.end_request(new.conversation_id, new.user_id, case tg_table_name when 'bans' then 'declined' else 'approved' end);
  return null;
end $$;
create trigger end_waiting after insert on conversation_members for each row execute function app.end_waiting();
create trigger end_waiting after insert or update on app.bans for each row execute function app.end_waiting();

-- Makes a member and counts the use, in one step with whatever was asked before.
create function app.admit(place uuid, person uuid, invite uuid) returns void language plpgsql as $$ begin
  insert into conversation_members (conversation_id, user_id) values (place, person) on conflict do nothing;
  if not found then return; end if;
  update app.invites set used = used + 1 where id = invite;
  if (select kind from conversations where id = place) = 'group' then perform app.note_in_chat(place, '👋', person); end if;
end $$;

-- Whoever has tried many wrong ones finds no right one either.
create function app.invite_by(token text) returns app.invites language plpgsql as $$
declare invite app.invites;
begin
  perform app.need(app.has_tries('wrong_links', app.me()::text), 'VE030', 'VE030');
  select * into invite from app.invites i where i.token = app.trim(invite_by.token);
  if not found then perform app.may_try('wrong_links', app.me()::text); end if;
  return invite;
end $$;

create function peek_invite(p_token text) returns table (
  conversation_id uuid, kind text, title text, description text, avatar_path text, subscribers int, adult boolean,
  approval boolean, joined boolean, requested boolean
) language plpgsql security definer as $$
declare
  invite constant app.invites := app.invite_by(p_token);
  inside constant boolean := exists (
    select from conversation_members m where m.conversation_id = invite.conversation_id and m.user_id = app.me());
begin
  if not inside and app.refusal_of(invite) is not null then return; end if;
  return query select c.id, c.kind, c.title, coalesce(c.description, ''), c.avatar_path,
    (select k.members from app.crowds k where k.conversation_id = c.id), c.adult, invite.approval, inside,
    exists (select from conversation_join_requests r
      where r.conversation_id = c.id and r.user_id = app.me() and r.status = 'pending')
  from conversations c where c.id = invite.conversation_id;
end $$;

create function join_by_invite(p_token text) returns table (outcome text, conversation uuid)
language plpgsql security definer as $$
declare
  me constant uuid := app.me();
  invite app.invites := app.invite_by(p_token);
  place constant uuid := invite.conversation_id;
  before conversation_join_requests;
begin
  -- No row rather than a refusal, which would take back that the try was counted.
  if place is null then return; end if;
  perform app.at_the_door(place, me);
  if exists (select from conversation_members m where m.conversation_id = place and m.user_id = me) then
    return query select 'already', place;
    return;
  end if;
  perform app.need_welcome(place);
  -- The conversation first, as whoever deletes it does.
  perform from conversations where id = place for key share;
  select * into invite from app.invites i where i.id = invite.id for update;
  perform app.need(invite.id is not null, 'invite_invalid');
  perform app.need(app.refusal_of(invite) is null, app.refusal_of(invite));
  if not invite.approval then
    perform app.admit(place, me, invite.id);
    return query select 'joined', place;
    return;
  end if;
  select * into before from conversation_join_requests r where r.conversation_id = place and r.user_id = me;
  if before.status is distinct from 'pending' then
    perform app.need(before.status is distinct from 'declined' or before.decided_at <= app.since('declined_request'), 'request_cooldown');
    perform app.need(before.status is distinct from 'withdrawn' or before.decided_at <= app.since('withdrawn_request'), 'request_too_soon');
    insert into conversation_join_requests (conversation_id, user_id, invite_id) values (place, me, invite.id)
    on conflict on constraint conversation_join_requests_pkey do update
      set status = 'pending', invite_id = excluded.invite_id, requested_at = excluded.requested_at, decided_at = null;
  end if;
  return query select 'requested', place;
end $$;

create function cancel_join_request(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.end_request(p_conversation, app.me(), 'withdrawn');
end $$;

-- Deciding ----------------------------------------------------------------------------------------------

create function list_join_requests(p_conversation uuid) returns table (
  user_id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text, decoration text, bio text,
  requested_at timestamptz, via_title text
) language sql stable security definer as $$
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path, p.decoration, p.bio, r.requested_at, coalesce(i.title, '')
  from conversation_join_requests r join app.people p on p.id = r.user_id left join app.invites i on i.id = r.invite_id
  where r.conversation_id = p_conversation and r.status = 'pending' and app.has_right(p_conversation, 'members')
  order by r.requested_at desc, p.id
$$;

create function app.decide_request(place uuid, person uuid, approve boolean) returns boolean language plpgsql as $$
declare invite uuid;
begin
  perform app.at_the_door(place, person);
  select invite_id into invite from conversation_join_requests where conversation_id = place and user_id = person;
  if not app.end_request(place, person, case when approve then 'approved' else 'declined' end) then return false; end if;
  if approve then perform app.admit(place, person, invite); end if;
  return true;
end $$;

create function decide_join_request(p_conversation uuid, p_user uuid, p_approve boolean) returns void
language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  perform app.need(app.decide_request(p_conversation, p_user, p_approve), 'no_request');
end $$;

-- In one order, or two who do it at once would wait for each other forever.
create function decide_all_join_requests(p_conversation uuid, p_approve boolean) returns int
language plpgsql security definer as $$
declare
  person uuid;
  decided int := 0;
begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  for person in select user_id from conversation_join_requests
    where conversation_id = p_conversation and status = 'pending' order by user_id
  loop
    if app.decide_request(p_conversation, person, p_approve) then decided := decided + 1; end if;
  end loop;
  return decided;
end $$;
