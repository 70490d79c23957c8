-- Badges that say what a person or a channel is, and the requests for one.

create table app.badge_requests (
  user_id uuid unique references app.people on delete cascade,
  conversation_id uuid unique references conversations on delete cascade,
  badge text not null,
  link text not null,
  note text not null,
  status text not null default 'pending' check (status in ('pending', 'rejected')),
  reason text,
  retry_after timestamptz,
  check (num_nonnulls(user_id, conversation_id) = 1)
);

create function badges_for(p_ids uuid[]) returns table (id uuid, badge text) language sql stable security definer as $$
  select p.id, p.badge from app.people p where p.id = any (p_ids) and p.badge is not null
  union all
  select c.id, c.badge from conversations c where c.id = any (p_ids) and c.badge is not null and app.may_read(c)
$$;

-- Of a person, or of a channel.
create function app.badge_checklist(person uuid, channel uuid) returns json language sql stable as $$
  select json_build_object('kind', 'channel', 'in_feed',
    exists (select from app.admissions where conversation_id = channel and status = 'approved'))
  where channel is not null
  union all
  select json_build_object('kind', 'profile', 'has_avatar', avatar_path is not null, 'has_name', display_name <> '',
    'has_bio', bio <> '', 'days', extract(day from app.now() - created_at), 'need_days', 7)
  from app.people where id = person
$$;

create function app.ready_for_badge(person uuid, channel uuid) returns boolean language sql stable as $$
  select case list ->> 'kind'
    when 'channel' then (list ->> 'in_feed')::boolean
    else (list ->> 'has_avatar')::boolean and (list ->> 'has_name')::boolean and (list ->> 'has_bio')::boolean
      and (list ->> 'days')::int >= (list ->> 'need_days')::int end
  from app.badge_checklist(person, channel) list
$$;

-- Without a channel all of this is about the caller's own profile.
create function badge_state(p_conversation uuid default null) returns json language plpgsql stable security definer as $$
declare
  person constant uuid := case when p_conversation is null then app.me() end;
  channel constant uuid := case when p_conversation is not null then (app.my_channel(p_conversation)).id end;
begin
  return json_build_object(
    'badge', coalesce((select badge from app.people where id = person), (select badge from conversations where id = channel)),
    'request', (select json_build_object('badge', badge, 'link', link, 'note', note, 'status', status, 'reason', reason,
      'retry_after', retry_after) from app.badge_requests where user_id = person or conversation_id = channel),
    'checklist', app.badge_checklist(person, channel));
end $$;

create function request_badge(p_badge text, p_link text, p_note text, p_conversation uuid default null) returns json
language plpgsql security definer as $$
declare
  person constant uuid := case when p_conversation is null then app.me() end;
  channel constant uuid := case when p_conversation is not null then (app.my_channel(p_conversation)).id end;
  before app.badge_requests;
begin
  perform app.need(p_badge in ('blogger', 'musician', 'media', 'artist', 'developer', 'business', 'athlete', 'expert',
    'writer', 'photographer', 'actor', 'streamer'), 'badge_unknown');
  perform app.need(app.trim(p_link) ~* '^https?://[^\s/]+\.[^\s/]+' and app.units(p_link) <= 300, 'badge_bad_link');
  perform app.need(app.units(p_note) <= 300, 'details_too_long');
  select * into before from app.badge_requests where user_id = person or conversation_id = channel;
  perform app.need(before.status is distinct from 'pending', 'badge_pending');
  perform app.need(before.retry_after is null or before.retry_after <= app.now(), 'badge_retry_later');
  perform app.need(app.ready_for_badge(person, channel), 'badge_requirements');
  delete from app.badge_requests where user_id = person or conversation_id = channel;
  insert into app.badge_requests (user_id, conversation_id, badge, link, note)
  values (person, channel, p_badge, app.trim(p_link), coalesce(app.trim(p_note), ''));
  return badge_state(p_conversation);
exception when unique_violation then
  perform app.need(false, 'badge_pending');
end $$;

create function drop_badge(p_conversation uuid default null) returns json language plpgsql security definer as $$
declare
  person constant uuid := case when p_conversation is null then app.me() end;
  channel constant uuid := case when p_conversation is not null then (app.my_channel(p_conversation)).id end;
begin
  update app.people set badge = null where id = person;
  update conversations set badge = null where id = channel;
  -- Whoever was refused a short while ago can't begin anew by this, and a request for another one goes on.
  delete from app.badge_requests
  where (user_id = person or conversation_id = channel) and status = 'rejected'
    and (retry_after is null or retry_after <= app.now());
  return badge_state(p_conversation);
end $$;

-- Where nobody reviews requests: whatever meets its conditions is granted.
create function app.grant_badges() returns void language sql as $$
  with granted as (
    delete from app.badge_requests
    where status = 'pending' and app.ready_for_badge(user_id, conversation_id) returning *
  ), people as (
    update app.people p set badge = g.badge from granted g where p.id = g.user_id
  )
  update conversations c set badge = g.badge from granted g where c.id = g.conversation_id
$$;
