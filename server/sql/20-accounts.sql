-- Accounts, sessions and profiles.

-- The sign-in address is the Velmo ID and the accounts domain, so it is stored nowhere.
create table app.people (
  id uuid primary key default gen_random_uuid(),
  velmo_id text not null constraint people_velmo_id_key unique,
  password text,
  recovery text,
  recovery_at timestamptz,
  -- The session that was given the first words, until it has used its right to have them made anew.
  recovery_session uuid,
  created_at timestamptz not null default app.now(),
  display_name text not null,
  avatar_color text not null default '#1B6EF3' check (avatar_color ~ '^#[0-9A-Fa-f]{6}$'),
  avatar_path text,
  name_color int check (name_color between 0 and 8),
  decoration text check (app.units(decoration) <= 64),
  links text[] not null default '{}' check (cardinality(links) <= 5 and app.longest(links) <= 2000),
  bio text not null default '' check (app.units(bio) <= 160),
  badge text,
  is_bot boolean not null default false,
  last_seen_at timestamptz,
  region text check (region ~ '^[A-Z]{2}$'),
  show_adult boolean not null default false,
  show_last_seen boolean not null default true,
  send_read_receipts boolean not null default true,
  who_can_message text not null default 'everyone' check (who_can_message in ('everyone', 'known')),
  group_invites text not null default 'contacts' check (group_invites in ('contacts', 'everyone')),
  check (case when is_bot then app.units(display_name) between 1 and 64 else app.units(display_name) between 2 and 48 end)
);

create table app.reserved_ids (velmo_id text primary key);
insert into app.reserved_ids values
  ('velmo'), ('admin'), ('administrator'), ('moderator'), ('support'), ('help'), ('staff'), ('system'),
  ('official'), ('security'), ('service'), ('root'), ('guest'), ('anonymous'), ('deleted'), ('everyone');

-- From what somebody typed.
create function app.clean_id(typed text) returns text language sql immutable as
$$ select lower(regexp_replace(app.trim(typed), '^@', '')) $$;

create function app.good_id(value text) returns boolean language sql immutable as
$$ select value ~ '^[a-z][a-z0-9_]{3,19}$' $$;

-- `refreshes` counts the refresh tokens given out: each is derived from the session and its number.
create table app.sessions (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references app.people on delete cascade,
  refreshes int not null default 0,
  device text not null default 'unknown',
  -- The second step was taken.
  aal2 boolean not null default false,
  started_at timestamptz not null default app.now(),
  seen_at timestamptz not null default app.now()
);
create index on app.sessions (user_id);

-- An authenticator app of a person. What it shares with the server is derived from the id; `used` is the newest step of
-- time whose code has counted.
create table app.factors (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references app.people on delete cascade,
  friendly_name text check (app.units(friendly_name) <= 120),
  verified boolean not null default false,
  used bigint not null default 0,
  created_at timestamptz not null default app.now()
);
create index on app.factors (user_id);

create table app.challenges (
  id uuid primary key default gen_random_uuid(),
  factor_id uuid not null references app.factors on delete cascade,
  ends_at timestamptz not null default app.now() + interval '5 minutes'
);
create index on app.challenges (factor_id);

-- The public halves of the key pairs with which a person's devices sign in; `signed` is how often, as the device counts.
create table app.passkeys (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references app.people on delete cascade,
  credential text not null unique,
  public_key bytea not null,
  signed bigint not null,
  transports text[] not null default '{}',
  friendly_name text not null default '' check (app.units(friendly_name) <= 120),
  created_at timestamptz not null default app.now(),
  last_used_at timestamptz
);
create index on app.passkeys (user_id);

-- What a device is to sign, once: for a new passkey of this person, or for a sign-in.
create table app.passkey_challenges (
  id uuid primary key default gen_random_uuid(),
  user_id uuid references app.people on delete cascade,
  challenge text not null,
  ends_at timestamptz not null default app.now() + interval '5 minutes'
);
create index on app.passkey_challenges (ends_at);

-- The gateway closes the sockets of an ended session when it reads this.
create function app.note_end() returns trigger language plpgsql security definer as $$ begin
  insert into app.changes (name, event, content, only_for) values ('sessions', 'END', to_jsonb(old), old.user_id);
  return null;
end $$;
create trigger ended after delete on app.sessions for each row execute function app.note_end();

-- Each request begins here: it becomes this person's, or is refused because the session has ended.
create function app.enter(session uuid, person uuid, reads boolean default false) returns void language plpgsql as $$
declare seen timestamptz;
begin
  select seen_at into seen from app.sessions where id = session and user_id = person;
  perform app.need(found, 'session_revoked', '28000');
  if seen < app.now() - interval '1 minute' then
    update app.sessions set seen_at = app.now() where id = session;
  end if;
  perform set_config('velmo.person', person::text, true), set_config('velmo.session', session::text, true),
    set_config('statement_timeout', app.allowed(case when reads then 'read_ms' else 'write_ms' end)::text, true),
    set_config('lock_timeout', app.allowed('held_ms')::text, true),
    set_config('role', 'authenticated', true);
end $$;

create function app.blocked_by(person uuid) returns boolean language plpgsql stable security definer as
$$ begin return exists (select from blocks where blocker_id = person and blocked_id = app.me()); end $$;

-- When they were last there, which whoever they have blocked doesn't learn.
create function app.last_seen(person app.people) returns timestamptz language sql stable as
$$ select case when person.last_seen_at is not null and not app.blocked_by(person.id) then person.last_seen_at end $$;

grant execute on function app.blocked_by(uuid), app.last_seen(app.people) to authenticated;

-- Everybody signed in reads profiles; the last five columns are their owner's alone.
create view profiles as
  select p.id, velmo_id, display_name, avatar_color, avatar_path, name_color, decoration, links, bio, badge, is_bot,
    app.last_seen(p) as last_seen_at,
    case when p.id = app.me() then region end as region,
    case when p.id = app.me() then show_adult end as show_adult,
    case when p.id = app.me() then show_last_seen end as show_last_seen,
    case when p.id = app.me() then send_read_receipts end as send_read_receipts,
    case when p.id = app.me() then who_can_message end as who_can_message
  from app.people p;

-- Of blanks and marks alone it would be an empty row in everybody's lists.
create function app.can_be_seen(name text) returns boolean language sql immutable as $$
  select name ~ '[^\s\u00ad\u034f\u061c\u115f\u1160\u17b4\u17b5\u180b-\u180f\u200b-\u200f\u2028-\u202f\u2060-\u206f\u2800\u3164\ufe00-\ufe0f\ufeff\uffa0]'
$$;

-- What one device changes leaves alone what another has changed in the same moment.
create function app.changed(was anyelement, wished anyelement, present anyelement) returns anyelement language sql immutable as
$$ select case when wished is distinct from was then wished else present end $$;

create function app.update_profile() returns trigger language plpgsql security definer as $$ begin
  if old.id is distinct from app.me() then return null; end if;
  perform app.need(new.decoration is not distinct from old.decoration or app.may_wear(new.decoration), 'reward_orbit_locked');
  perform app.need(new.display_name = old.display_name or app.can_be_seen(new.display_name), 'name_length');
  update app.people p set display_name = app.changed(old.display_name, app.trim(new.display_name), p.display_name),
    avatar_color = app.changed(old.avatar_color, new.avatar_color, p.avatar_color),
    name_color = app.changed(old.name_color, new.name_color, p.name_color),
    decoration = app.changed(old.decoration, new.decoration, p.decoration),
    links = app.changed(old.links, app.texts(new.links), p.links),
    bio = app.changed(old.bio, coalesce(new.bio, ''), p.bio),
    show_adult = app.changed(old.show_adult, coalesce(new.show_adult, false), p.show_adult)
  where id = old.id;
  select * into new from profiles where id = old.id;
  return new;
end $$;
create trigger update_profile instead of update on profiles for each row execute function app.update_profile();

grant select on profiles to authenticated;
grant update (display_name, avatar_color, name_color, decoration, links, bio, show_adult) on profiles to authenticated;

create function touch_presence() returns void language sql security definer as
$$ update app.people set last_seen_at = app.now() where id = app.me() and show_last_seen $$;

-- What is switched off is not recorded: the last time seen goes at once.
create function set_privacy(p_show_last_seen boolean, p_send_read_receipts boolean, p_who_can_message text)
returns void language plpgsql security definer as $$ begin
  perform app.need(coalesce(p_who_can_message, 'known') in ('everyone', 'known'), 'bad_privacy');
  update app.people set
    show_last_seen = coalesce(p_show_last_seen, show_last_seen),
    send_read_receipts = coalesce(p_send_read_receipts, send_read_receipts),
    who_can_message = coalesce(p_who_can_message, who_can_message),
    last_seen_at = case when coalesce(p_show_last_seen, show_last_seen) then last_seen_at end
  where id = app.me();
end $$;

create function my_privacy() returns json language sql stable security definer as
$$ select json_build_object('group_invites', group_invites) from app.people where id = app.me() $$;

create function set_group_invites(p_value text) returns void language plpgsql security definer as $$ begin
  perform app.need(p_value in ('contacts', 'everyone'), 'bad_privacy');
  update app.people set group_invites = p_value where id = app.me();
end $$;

create function set_region(p_region text) returns void language sql security definer as
$$ update app.people set region = upper(p_region) where id = app.me() and p_region ~ '^[A-Za-z]{2}$' $$;

create function set_velmo_id(p_new text) returns text language plpgsql security definer as $$
declare wanted text := app.clean_id(p_new);
begin
  perform app.need(app.good_id(wanted), 'bad_id');
  perform app.need(not exists (select from app.reserved_ids where velmo_id = wanted), 'id_reserved');
  perform app.credit_anew(app.me(), wanted);
  update app.people set velmo_id = wanted where id = app.me();
  return wanted;
exception when unique_violation then
  perform app.need(false, 'taken');
end $$;

create function my_devices() returns table (id uuid, device text, current boolean, started_at timestamptz, seen_at timestamptz)
language sql stable security definer as $$
  select s.id, s.device, s.id = app.my_session(), s.started_at, s.seen_at
  from app.sessions s where s.user_id = app.me() order by 3 desc, s.seen_at desc
$$;

create function revoke_device(p_id uuid) returns void language plpgsql security definer as $$ begin
  perform app.need(p_id is distinct from app.my_session(), 'session_is_current');
  delete from app.sessions where id = p_id and user_id = app.me();
end $$;

create function has_recovery_phrase() returns boolean language sql stable security definer as
$$ select recovery is not null from app.people where id = app.me() $$;

-- My own names for others.
create table contact_names (
  owner_id uuid not null default app.me() references app.people on delete cascade,
  person_id uuid not null references app.people on delete cascade,
  name text not null check (app.units(name) <= 48),
  updated_at timestamptz not null default app.now(),
  primary key (owner_id, person_id)
);
alter table contact_names enable row level security;
create policy mine on contact_names using (owner_id = app.me());
grant select, insert, update, delete on contact_names to authenticated;

-- For answers that name somebody without an id by which the client could put my name in.
create function app.called(person uuid) returns text language sql stable security definer as $$
  select coalesce(named.name, p.display_name) from app.people p
  left join contact_names named on named.owner_id = app.me() and named.person_id = p.id where p.id = person
$$;

-- Reports of how fast a page woke up are accepted and dropped.
create function log_wake(p json) returns void language sql as $$ $$;
