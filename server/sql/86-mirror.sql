-- Channels of an outside messenger whose new posts are copied here.

create table app.mirrors (
  conversation_id uuid primary key references conversations on delete cascade,
  -- The admin in whose name posts are copied.
  owner_id uuid not null references app.people on delete cascade,
  channel text not null,
  -- Standing in the outside channel's description, it proves that the channel is theirs.
  code text not null default 'velmo-' || substr(md5(gen_random_uuid()::text), 1, 12),
  since timestamptz not null default app.now(),
  verified_at timestamptz,
  posted int not null default 0,
  last_error text,
  checked_at timestamptz
);
create unique index on app.mirrors (lower(channel)) where verified_at is not null;

create table app.mirrored_posts (
  conversation_id uuid references app.mirrors on delete cascade,
  post text,
  primary key (conversation_id, post)
);

create function tg_mirror_get(p_conversation uuid) returns table (
  tg_channel text, code text, verified_at timestamptz, posted int, last_error text
) language sql stable security definer as $$
  select channel, code, verified_at, posted, last_error from app.mirrors
  where conversation_id = p_conversation and app.has_right(p_conversation, 'info')
$$;

create function tg_mirror_set(p_conversation uuid, p_channel text) returns text language plpgsql security definer as $$
declare
  wanted constant text := regexp_replace(app.trim(p_channel), '^(.*/)?@?', '');
  proof text;
begin
  perform app.need(app.has_right(p_conversation, 'info'), 'tg_mirror_not_allowed');
  perform app.my_channel(p_conversation);
  perform app.need(wanted ~ '^[A-Za-z0-9_]{5,32}$', 'tg_mirror_bad_channel');
  perform app.need(not exists (select from app.mirrors
    where lower(channel) = lower(wanted) and verified_at is not null and conversation_id <> p_conversation), 'tg_mirror_taken');
  delete from app.mirrors where conversation_id = p_conversation;
  insert into app.mirrors (conversation_id, owner_id, channel) values (p_conversation, app.me(), wanted) returning code into proof;
  return proof;
end $$;

create function tg_mirror_remove(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'info'), 'tg_mirror_not_allowed');
  delete from app.mirrors where conversation_id = p_conversation;
end $$;

-- For the job that does the copying.
create function app.due_mirrors() returns setof app.mirrors language sql as $$
  update app.mirrors set checked_at = app.now()
  where checked_at is null or checked_at <= app.now() - interval '10 minutes' returning *
$$;

-- Where another channel here has proved the same one meanwhile, this one stays unproved.
create function app.prove_mirror(conversation uuid, proof text) returns boolean language plpgsql as $$ begin
  update app.mirrors set verified_at = app.now(), last_error = null
  where conversation_id = conversation and code = proof and verified_at is null;
  return found;
exception when unique_violation then
  return false;
end $$;

-- False when the post was copied already, or the mirror has gone or changed since.
create function app.begin_mirrored(mirror app.mirrors, post text) returns boolean language plpgsql as $$ begin
  perform from app.mirrors where conversation_id = mirror.conversation_id and code = mirror.code for no key update;
  if not found then return false; end if;
  insert into app.mirrored_posts values (mirror.conversation_id, post) on conflict do nothing;
  if not found then return false; end if;
  update app.mirrors set posted = posted + 1 where conversation_id = mirror.conversation_id;
  perform app.become(mirror.owner_id);
  return true;
end $$;
