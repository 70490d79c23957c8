-- Other people: search, blocks, private notes, reports, and who invited whom.

create table blocks (
  blocker_id uuid not null default app.me() references app.people on delete cascade,
  blocked_id uuid not null references app.people on delete cascade,
  primary key (blocker_id, blocked_id),
  check (blocker_id <> blocked_id)
);
alter table blocks enable row level security;
create policy mine on blocks using (blocker_id = app.me());
grant select, insert, update, delete on blocks to authenticated;

create table person_notes (
  owner_id uuid not null default app.me() references app.people on delete cascade,
  person_id uuid not null references app.people on delete cascade,
  note text not null check (app.units(note) <= 80),
  updated_at timestamptz not null default app.now(),
  primary key (owner_id, person_id)
);
alter table person_notes enable row level security;
create policy mine on person_notes using (owner_id = app.me());
grant select, insert, update, delete on person_notes to authenticated;

-- Without words all whom I know: where there are very many, those with whom I have a chat before all others.
create function search_profiles(p_query text, p_only_bots boolean default false) returns table (
  id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text, decoration text, bio text,
  last_seen_at timestamptz, is_bot boolean
) language plpgsql stable security definer as $$
declare
  me constant uuid := app.me();
  wanted constant text := app.clean_id(p_query);
  words constant text := app.search_form(wanted);
begin
  return query
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path, p.decoration, p.bio, p.last_seen_at, p.is_bot
  from (
    select each.* from app.people each
    left join contact_names named on named.owner_id = me and named.person_id = each.id
    where each.id <> me and not app.blocked(each.id, me) and (each.is_bot or not p_only_bots)
      and case when wanted = '' then each.id in (select app.known_people(me))
        else position(words in app.search_form(concat_ws(' ', each.display_name, each.velmo_id, named.name))) > 0 end
    order by each.velmo_id <> wanted, wanted = '' and not exists (
        select from app.direct_chats d where d.low = least(me, each.id) and d.high = greatest(me, each.id)),
      lower(each.display_name) collate "und-x-icu", each.velmo_id
    limit case when wanted = '' then 2000 else 50 end
  ) p
  order by p.velmo_id <> wanted, lower(p.display_name) collate "und-x-icu", p.velmo_id;
end $$;

-- My direct chat with them; groups stay.
create function hide_person(p_other uuid) returns void language plpgsql security definer as $$ begin
  perform hide_conversation(conversation_id) from app.direct_chats
  where low = least(p_other, app.me()) and high = greatest(p_other, app.me()) and p_other <> app.me();
end $$;

create function blocked_people() returns table (id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text)
language sql stable security definer as $$
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path
  from blocks b join app.people p on p.id = b.blocked_id where b.blocker_id = app.me() 
  order by lower(p.display_name) collate "und-x-icu"
$$;

-- The account that answers questions, where the server names one.
create table app.support (person_id uuid primary key references app.people on delete cascade);

create function support_contact() returns table (id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text)
language sql stable security definer as $$
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path
  from app.support s join app.people p on p.id = s.person_id where p.id <> app.me()
$$;

create table reports (
  id uuid primary key default gen_random_uuid(),
  reporter_id uuid default app.me() references app.people on delete set null,
  reported_user_id uuid references app.people on delete set null,
  conversation_id uuid references conversations on delete set null,
  message_id uuid references messages on delete set null,
  reason text not null,
  details text not null default '',
  created_at timestamptz not null default app.now()
);
create index on reports (message_id);
alter table reports enable row level security;
create policy report on reports for insert with check (reporter_id = app.me());
grant insert on reports to authenticated;

create function app.take_report() returns trigger language plpgsql security definer as $$
declare told messages;
begin
  new.details := coalesce(new.details, '');
  new.created_at := app.now();
  perform app.need(new.reported_user_id is distinct from new.reporter_id, 'self_report');
  perform app.need(new.reason in ('spam', 'harassment', 'violence', 'sexual', 'fraud', 'other'), 'bad_reason');
  perform app.need(app.units(new.details) <= 1000, 'details_too_long');
  perform app.need(num_nonnulls(new.reported_user_id, new.message_id, new.conversation_id) > 0, 'no_subject');
  perform app.need(new.reported_user_id is null
    or exists (select from app.people where id = new.reported_user_id), 'no_subject');
  -- Posts of open channels are reported by readers who don't follow them, too.
  perform app.need(new.conversation_id is null
    or exists (select from conversations c where c.id = new.conversation_id and app.may_read(c)), 'no_subject');
  if new.message_id is not null then
    select m.* into told from app.shown_messages m join conversations c on c.id = m.conversation_id
    where m.id = new.message_id and app.may_read(c);
    -- Or somebody could be banned for what others wrote.
    perform app.need(found and coalesce(new.reported_user_id = told.sender_id, new.reported_user_id is null), 'no_subject');
    new.conversation_id := told.conversation_id;
  end if;
  perform app.need(app.may_try('reports', new.reporter_id::text), 'too_many');
  return new;
end $$;
create trigger take before insert on reports for each row execute function app.take_report();

create function report_content(p_conversation uuid, p_message uuid, p_user uuid, p_reason text, p_details text)
returns void language sql security definer as $$
  insert into reports (reported_user_id, conversation_id, message_id, reason, details)
  values (p_user, p_conversation, p_message, p_reason, p_details)
$$;

-- Who brought whom here.
create table app.inviters (
  person_id uuid primary key references app.people on delete cascade,
  inviter_id uuid references app.people on delete set null
);
create index on app.inviters (inviter_id);

create function inviter_pending() returns boolean language sql stable security definer as $$
  select exists (select from app.people where id = app.me() and created_at > app.since('naming_inviter'))
    and not exists (select from app.inviters where person_id = app.me())
$$;

create function claim_inviter(p_handle text) returns boolean language plpgsql security definer as $$
declare inviter uuid := (
  select id from app.people
  where velmo_id = app.clean_id(p_handle) and id <> app.me() and not is_bot);
begin
  if inviter is null or not inviter_pending() then return false; end if;
  insert into app.inviters values (app.me(), inviter) on conflict do nothing;
  return found;
end $$;

create function invite_count() returns int language sql stable security definer as
$$ select count(*)::int from app.inviters where inviter_id = app.me() $$;

-- Rings that one wears around one's picture. Some are earned by so many invited people; where `invited` is null, only
-- the server's owner gives them.
create table app.orbits (id text primary key, invited int);
insert into app.orbits values
  ('velmo', 0), ('teal', 0), ('mint', 0), ('amber', 0), ('rose', 0), ('indigo', 0), ('violet', 0), ('red', 0),
  ('comet', 5), ('constellation', 10), ('crown', 100), ('builder', null);

create table app.orbit_grants (
  person_id uuid references app.people on delete cascade,
  orbit text references app.orbits,
  primary key (person_id, orbit)
);

create function orbit_grants_mine() returns setof text language sql stable security definer as
$$ select orbit from app.orbit_grants where person_id = app.me() $$;

create function app.may_wear(orbit text) returns boolean language sql stable as $$
  select orbit is null or orbit in (select orbit_grants_mine())
    or exists (select from app.orbits o where o.id = orbit and o.invited <= invite_count())
$$;
