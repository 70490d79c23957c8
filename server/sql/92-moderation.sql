-- Keeping order: what staff may see and do, and what becomes of it.

create table app.staff (person_id uuid primary key references app.people on delete cascade);

create function app.is_staff(person uuid) returns boolean language sql stable as
$$ select exists (select from app.staff where person_id = person) $$;

-- The session's row is asked, not its token: with a stolen access code alone nobody gets any further.
create function app.took_second_step() returns boolean language sql stable as
$$ select exists (select from app.sessions where id = app.my_session() and user_id = app.me() and aal2) $$;

-- Every function below begins with this.
create function app.need_staff() returns void language plpgsql stable as $$ begin
  perform app.need(app.is_staff(app.me()), 'not_staff', '42501');
  perform app.need(app.took_second_step(), 'need_second_factor');
end $$;

-- What was done, by whom and to whom. It outlives all of them.
create table app.staff_log (
  id bigint generated always as identity primary key,
  at timestamptz not null default app.now(),
  staff_id uuid not null default app.me(),
  deed text not null,
  subject uuid,
  report uuid,
  reason text
);

create index on app.staff_log (at);

create function app.log_deed(deed text, subject uuid, report uuid default null, reason text default null)
returns void language sql as
$$ insert into app.staff_log (deed, subject, report, reason) values (deed, subject, report, left(reason, 1000)) $$;

-- Reports -----------------------------------------------------------------------------------------------

create table app.verdicts (
  report_id uuid primary key references reports on delete cascade,
  verdict text not null check (verdict in ('rejected', 'resolved')),
  at timestamptz not null default app.now()
);

-- Something was done about the report: it stays at hand for a day, for undoing it and for further steps.
create table app.report_marks (
  report_id uuid not null references reports on delete cascade,
  deed text not null,
  at timestamptz not null default app.now(),
  primary key (report_id, deed)
);

create view app.open_reports as
  select r.* from reports r where not exists (select from app.verdicts v where v.report_id = r.id);

-- The open reports about a message, a person or a chat.
create function app.reports_about(subject uuid) returns setof uuid language sql stable as
$$ select id from app.open_reports where subject in (message_id, reported_user_id, conversation_id) $$;

create function app.mark_reports(deed text, subject uuid, report uuid default null) returns void language sql as $$
  insert into app.report_marks (report_id, deed)
  select id, mark_reports.deed from app.open_reports
  where case when report is null then id in (select app.reports_about(subject)) else id = report end
  on conflict (report_id, deed) do update set at = excluded.at
$$;

create function app.unmark_reports(deed text, subject uuid) returns void language sql as $$
  delete from app.report_marks m
  where m.deed = unmark_reports.deed and report_id in (select app.reports_about(subject))
$$;

-- Messages that are kept aside ---------------------------------------------------------------------------

-- All rows of a message that staff took down: to everybody it looks deleted.
create table app.kept_rows (
  message_id uuid not null references messages on delete cascade,
  name text not null,
  content jsonb not null,
  at timestamptz not null default app.now()
);
create index on app.kept_rows (message_id);
create index on app.kept_rows (at);

create function app.kept_tables() returns text[] language sql immutable as $$
  select '{message_attachments,message_reactions,post_comments,comment_reactions,polls,app.questions,app.votes,
    message_translations,app.transcripts}'::text[]
$$;

create view app.kept_attachments as
  select (jsonb_populate_record(null::message_attachments, content)).*
  from app.kept_rows where name = 'message_attachments';

create view app.all_attachments as select * from message_attachments union all select * from app.kept_attachments;

create function app.hold_files(message uuid, held boolean) returns void language sql as $$
  update app.stored_files f set held = hold_files.held from app.all_attachments a
  where a.message_id = message and f.bucket = 'attachments' and f.path in (a.storage_path, a.storage_path || '.p.jpg');
  update app.service_files f set held = hold_files.held from app.all_attachments a
  where a.message_id = message
    and f.id in (app.uuid_or_null(substr(a.storage_path, 5, 36)), app.uuid_or_null(substr(a.poster_path, 5, 36)));
$$;

create function app.is_held(file uuid) returns boolean language sql stable as $$
  select exists (select from app.stored_files f where f.file = is_held.file and held)
    or exists (select from app.service_files f where f.id = is_held.file and held)
$$;

-- Without triggers: the files stay, and nobody hears of each row.
create function app.keep_aside(message uuid) returns void language plpgsql set session_replication_role = replica as $$
declare area text;
begin
  insert into app.kept_rows select m.id, 'messages', to_jsonb(m) || jsonb_build_object('pinned_in', coalesce(
    (select id from conversations where id = m.conversation_id and pinned_message_id = m.id),
    (select id from conversation_topics where id = m.topic_id and pinned_message_id = m.id)))
  from messages m where m.id = message;
  foreach area in array app.kept_tables() loop
    execute format('with gone as (delete from %1$s where message_id = $1 returning *)
      insert into app.kept_rows select message_id, %1$L, to_jsonb(gone) from gone', area) using message;
  end loop;
  perform app.hold_files(message, true);
end $$;

-- Whoever has left Velmo meanwhile takes their reactions and votes along, as everywhere.
create function app.lay_back(message uuid, areas text[]) returns void language plpgsql
set session_replication_role = replica as $$
declare area text;
begin
  foreach area in array areas loop
    execute format('insert into %1$s select (jsonb_populate_record(null::%1$s, content)).* from app.kept_rows k
      where k.message_id = $1 and k.name = %1$L and (content ->> ''user_id'' is null
        or exists (select from app.people p where p.id = (content ->> ''user_id'')::uuid))', area) using message;
  end loop;
  delete from app.kept_rows k where k.message_id = message and k.name = any (areas);
end $$;

create function app.put_back(message uuid) returns void language plpgsql set session_replication_role = replica as $$
declare was messages;
begin
  select (jsonb_populate_record(null::messages, content)).* into was
  from app.kept_rows where message_id = message and name = 'messages';
  perform app.lay_back(message, app.kept_tables()), app.hold_files(message, false);
  -- Votes of whoever has left stayed away.
  perform app.recount(message);
  update post_comments c set author_id = null
  where message_id = message and not exists (select from app.people where id = c.author_id);
  update post_comments c set reply_to = null
  where message_id = message and not exists (select from post_comments where id = c.reply_to);
  delete from comment_reactions r
  where message_id = message and not exists (select from post_comments where id = r.comment_id);
  update messages set deleted_at = null, body = was.body, reply_quote = was.reply_quote, stickers = was.stickers,
    sticker_emoji = was.sticker_emoji, sticker_sound = was.sticker_sound, effect = was.effect,
    forwarded_name = was.forwarded_name, forward_comment = was.forward_comment, reply_markup = was.reply_markup,
    comments_count = (select count(*) from post_comments where message_id = message)
  where id = message;
  delete from app.kept_rows where message_id = message;
end $$;

-- For good: once its attachments are laid back and removed like any others, the files follow.
create function app.forget_kept(ids uuid[]) returns void language plpgsql as $$ begin
  if ids = '{}' then return; end if;
  perform app.lay_back(message_id, '{message_attachments}') from (
    select message_id from app.kept_rows where message_id = any (ids) and name = 'message_attachments'
    group by message_id) kept;
  perform app.erase_attachments(ids);
  delete from app.kept_rows where message_id = any (ids);
  perform app.erase_quotes(ids);
end $$;

-- Posts of each channel that staff took down within 30 days. After the third the channel leaves the feed.
create function app.strikes() returns table (channel uuid, posts int) language sql stable as $$
  select m.conversation_id, count(distinct m.id)::int from app.staff_log l join messages m on m.id = l.subject
  where l.deed in ('delete_message', 'erase_message') and l.at > app.now() - interval '30 days'
    and m.deleted_at is not null
  group by m.conversation_id
$$;

-- Evidence ----------------------------------------------------------------------------------------------

-- All that a message says, also once it was taken down: its body may be harmless, and a forwarder's words, an answer of
-- its poll or a button's address not. A sticker's body is its id.
create function app.content_of(message uuid, out words text, out stickers text[]) language sql stable as $$
  select nullif(concat_ws(E'\n', nullif(m.forward_comment, ''),
      nullif(case when m.message_type <> 'sticker' then m.body end, ''),
      (select string_agg('• ' || o, E'\n' order by n) from unnest(coalesce(
        (select options from app.questions where message_id = m.id),
        (select (jsonb_populate_record(null::app.questions, content)).options
          from app.kept_rows where message_id = m.id and name = 'app.questions'))) with ordinality q(o, n)),
      (select string_agg(concat_ws(' ', '[' || (b ->> 'text') || ']', coalesce(b ->> 'url', b #>> '{web_app,url}')), E'\n')
        from jsonb_path_query(m.reply_markup, '$.inline_keyboard[*][*]') b)), ''),
    case m.message_type when 'sticker' then array[m.body] else m.stickers end
  from (
    select (jsonb_populate_record(null::messages, coalesce(
      (select content from app.kept_rows where message_id = s.id and name = 'messages'), to_jsonb(s)))).*
    from messages s where s.id = message
  ) m
$$;

-- A report of a person in a chat names no message: these are their latest there.
create function app.latest_of_reported(report reports, most int) returns setof messages language sql stable as $$
  select * from messages m
  where m.conversation_id = report.conversation_id and m.sender_id = report.reported_user_id
    and m.deleted_at is null and m.message_type <> 'system'
  order by m.created_at desc limit least(greatest(most, 0), 15)
$$;

-- Whose attachments staff may look at without being members, and no others.
create function app.evidence(message uuid) returns boolean language sql stable as $$
  select exists (select from app.open_reports r where r.message_id = message)
    or exists (
      select from messages m join app.open_reports r
        on r.message_id is null and r.conversation_id = m.conversation_id and r.reported_user_id = m.sender_id
      where m.id = message and m.id in (select id from app.latest_of_reported(
        (select o from reports o where o.id = r.id), 15)))
$$;

create function app.on_duty() returns boolean language sql stable security definer as
$$ select app.is_staff(app.me()) and app.took_second_step() $$;

create function app.evidence_files(paths text[]) returns setof app.stored_files language sql stable as $$
  select f.* from app.stored_files f join app.all_attachments a on a.storage_path = app.whole_path(f.path)
  where f.bucket = 'attachments' and f.path = any (paths) and app.evidence(a.message_id)
$$;

create function app.evidence_objects(ids uuid[]) returns table (file app.service_files, message uuid, once boolean)
language sql stable as $$
  select f, a.message_id, true from app.service_files f join app.all_attachments a
    on 'srv/' || f.id || '.' || f.ext in (a.storage_path, a.poster_path)
  where f.id = any (ids) and app.evidence(a.message_id)
$$;

create function mod_open_reports(p_limit int default 100) returns table (
  id uuid, reason text, created_at timestamptz, reported_user_id uuid, reported_name text, reported_velmo_id text,
  conversation_id uuid, conversation_kind text, conversation_title text, message_id uuid, message_type text,
  message_body text, details text, same_subject int, removed boolean, banned_until timestamptz, frozen boolean,
  message_stickers text[]
) language plpgsql stable security definer as $$ begin
  perform app.need_staff();
  return query
  with waiting as (
    select r.*, exists (select from app.report_marks k where k.report_id = r.id) as marked,
      count(*) over (partition by r.message_id, case when r.message_id is null then r.reported_user_id end,
        case when r.message_id is null then r.conversation_id end,
        -- All that these were about is gone.
        case when num_nonnulls(r.message_id, r.reported_user_id, r.conversation_id) = 0 then r.id end)::int as same
    from app.open_reports r
  ), placed as (
    select w.*, count(*) filter (where not marked) over (order by w.created_at, w.id) as place from waiting w
  )
  select r.id, r.reason, r.created_at, r.reported_user_id, p.display_name, p.velmo_id, r.conversation_id, c.kind, c.title,
    r.message_id, m.message_type, said.words, nullif(r.details, ''), r.same,
    m.deleted_at is not null, (select until from app.account_bans b where b.user_id = p.id and until > app.now()),
    app.is_frozen(c.id), said.stickers
  from placed r
  left join app.people p on p.id = r.reported_user_id
  left join conversations c on c.id = r.conversation_id
  left join messages m on m.id = r.message_id
  left join lateral app.content_of(m.id) said on true
  where r.marked or r.place <= least(greatest(p_limit, 0), 500)
  order by r.created_at, r.id;
end $$;

create function app.open_report(report uuid) returns reports language plpgsql stable as $$
declare found_report reports;
begin
  perform app.need_staff();
  select r.* into found_report from reports r where r.id = report and r.id in (select o.id from app.open_reports o);
  perform app.need(found, 'no_subject');
  return found_report;
end $$;

create function mod_report_media(p_report uuid)
returns table (storage_path text, poster_path text, mime text, file_name text)
language plpgsql stable security definer as $$
declare report constant reports := app.open_report(p_report);
begin
  return query
  select a.storage_path, a.poster_path, a.mime_type, a.file_name
  from app.all_attachments a where a.message_id = report.message_id order by a.position;
end $$;

create function mod_report_context(p_report uuid, p_limit int default 15) returns table (
  message_id uuid, message_type text, body text, created_at timestamptz, storage_path text, poster_path text, mime text,
  file_name text, stickers text[]
) language plpgsql stable security definer as $$
declare report constant reports := app.open_report(p_report);
begin
  return query
  select m.id, m.message_type, said.words, m.created_at, a.storage_path, a.poster_path, a.mime_type, a.file_name, said.stickers
  from app.latest_of_reported(report, p_limit) m cross join lateral app.content_of(m.id) said left join message_attachments a on a.message_id = m.id
  order by m.created_at desc, a.position;
end $$;

-- Whoever repeats it, or decides at the same time as somebody else, hears no error.
create function mod_resolve(p_report uuid, p_verdict text) returns void language plpgsql security definer as $$ begin
  perform app.need_staff();
  perform app.need(p_verdict in ('rejected', 'resolved'), 'bad_verdict');
  perform app.need(exists (select from reports where id = p_report), 'no_subject');
  insert into app.verdicts (report_id, verdict) values (p_report, p_verdict) on conflict do nothing;
  if found then perform app.log_deed('resolve', null, p_report, p_verdict); end if;
end $$;

-- Messages ----------------------------------------------------------------------------------------------

create function app.lock_message(message uuid) returns messages language plpgsql as $$
declare m messages;
begin
  perform app.need_staff();
  select * into m from messages where id = message for no key update;
  perform app.need(found, 'VE006', 'VE006');
  return m;
end $$;

create function mod_delete_message(p_message uuid, p_report uuid default null) returns void
language plpgsql security definer as $$
declare m constant messages := app.lock_message(p_message);
begin
  perform app.need(m.deleted_at is null, 'VE006', 'VE006');
  perform app.keep_aside(m.id);
  perform app.erase(array[m.id]);
  perform app.mark_reports('delete_message', m.id, p_report), app.log_deed('delete_message', m.id, p_report);
end $$;

create function mod_restore_message(p_message uuid) returns void language plpgsql security definer as $$
declare
  m constant messages := app.lock_message(p_message);
  pinned_in constant uuid := (
    select content ->> 'pinned_in' from app.kept_rows where message_id = m.id and name = 'messages');
begin
  -- Not taken down, or back already.
  if m.deleted_at is null then return; end if;
  perform app.need(exists (select from app.kept_rows where message_id = m.id), 'VE006', 'VE006');
  perform app.put_back(m.id), app.unmark_reports('delete_message', m.id), app.log_deed('restore_message', m.id);
  update conversations set pinned_message_id = m.id where id = pinned_in and pinned_message_id is null;
  update conversation_topics set pinned_message_id = m.id where id = pinned_in and pinned_message_id is null;
  -- Open chats read themselves anew, as after an import, and the list asks what comes last now.
  insert into app.changes (name, event, content)
  select 'messages', event, to_jsonb(back) || case event when 'INSERT' then '{"imported_from": "staff"}' else '{}' end::jsonb
  from messages back, unnest('{INSERT,UPDATE}'::text[]) event where back.id = m.id;
end $$;

create function app.remove_for_good(ids uuid[]) returns void language plpgsql as
$$ begin perform app.erase(ids), app.forget_kept(ids); end $$;

create function mod_erase_message(p_message uuid) returns void language plpgsql security definer as $$
declare m constant messages := app.lock_message(p_message);
begin
  perform app.remove_for_good(array[m.id]);
  perform app.mark_reports('erase_message', m.id), app.log_deed('erase_message', m.id);
end $$;

-- People ------------------------------------------------------------------------------------------------

-- `sessions`: those that it ended, so that they learn why. For ever is the year 9999.
create table app.account_bans (
  user_id uuid primary key references app.people on delete cascade,
  until timestamptz not null,
  sessions uuid[] not null default '{}'
);
create index on app.account_bans using gin (sessions);

create function app.banned(person uuid) returns boolean language sql stable as
$$ select exists (select from app.account_bans where user_id = person and until > app.now()) $$;

create function app.ended_by_ban(session uuid) returns boolean language sql stable as
$$ select exists (select from app.account_bans where sessions @> array[session] and until > app.now()) $$;

create function app.ban(person uuid, until timestamptz, report uuid, reason text) returns void language plpgsql as $$
declare ended uuid[];
begin
  perform app.need(person <> app.me(), 'self_ban');
  -- Whoever is signing in at this moment comes before it, and is signed out with the rest, or finds the ban.
  perform from app.people where id = person for update;
  perform app.need(found, 'no_subject');
  with gone as (delete from app.sessions where user_id = person returning id)
  select coalesce(array_agg(id), '{}') into ended from gone;
  insert into app.account_bans as b values (person, until, ended)
  on conflict (user_id) do update set until = greatest(b.until, excluded.until), sessions = b.sessions || excluded.sessions;
  perform app.mark_reports('ban', person, report), app.log_deed('ban', person, report, reason);
end $$;

create function mod_ban(p_user uuid, p_days int, p_report uuid default null, p_reason text default null) returns void
language plpgsql security definer as $$ begin
  perform app.need_staff();
  perform app.need(p_days between 1 and 30, 'bad_days');
  perform app.ban(p_user, app.now() + make_interval(days => p_days), p_report, p_reason);
end $$;

create function mod_ban_forever(p_user uuid, p_report uuid default null, p_reason text default null) returns void
language plpgsql security definer as $$ begin
  perform app.need_staff();
  perform app.ban(p_user, '9999-12-31T00:00:00Z', p_report, p_reason);
end $$;

create function mod_unban(p_user uuid) returns void language plpgsql security definer as $$ begin
  perform app.need_staff();
  delete from app.account_bans where user_id = p_user;
  perform app.unmark_reports('ban', p_user), app.log_deed('unban', p_user);
end $$;

create function mod_wipe_user(p_user uuid) returns void language plpgsql security definer as $$ begin
  perform app.need_staff();
  perform app.need(p_user <> app.me(), 'self_ban');
  perform from messages where sender_id = p_user and deleted_at is null order by id for no key update;
  perform app.remove_for_good(array(
    select id from messages where sender_id = p_user and deleted_at is null and message_type <> 'system'
    union select message_id from app.kept_rows where name = 'messages' and content ->> 'sender_id' = p_user::text));
  delete from post_comments where author_id = p_user;
  delete from app.kept_rows where name = 'post_comments' and content ->> 'author_id' = p_user::text;
  perform app.mark_reports('wipe_user', p_user), app.log_deed('wipe_user', p_user);
end $$;

create function mod_find_people(p_query text) returns table (
  id uuid, display_name text, velmo_id text, created_at timestamptz, messages int, banned_until timestamptz
) language plpgsql stable security definer as $$
declare
  wanted constant text := app.clean_id(p_query);
begin
  perform app.need_staff();
  return query
  select p.id, p.display_name, p.velmo_id, p.created_at, (
      select count(*)::int from messages m where m.sender_id = p.id and m.deleted_at is null and m.message_type <> 'system'),
    (select until from app.account_bans b where b.user_id = p.id and until > app.now())
  from app.people p
  where wanted <> '' and position(app.search_form(wanted) in app.search_form(p.display_name || ' ' || p.velmo_id)) > 0
  order by p.velmo_id <> wanted, lower(p.display_name) collate "und-x-icu", p.velmo_id limit 50;
end $$;

-- Groups and channels -----------------------------------------------------------------------------------

create table app.frozen (conversation_id uuid primary key references conversations on delete cascade);

create function app.is_frozen(conversation uuid) returns boolean language sql stable as
$$ select exists (select from app.frozen where conversation_id = conversation) $$;

-- Whatever way somebody takes.
create function app.keep_frozen() returns trigger language plpgsql security definer as $$ begin
  perform app.need(not app.is_frozen(new.conversation_id), 'invite_invalid');
  return new;
end $$;
create trigger keep_frozen before insert on conversation_members for each row execute function app.keep_frozen();

create function app.end_frozen_calls() returns trigger language plpgsql security definer as $$ begin
  perform app.silence(new.conversation_id);
  return null;
end $$;
create trigger end_calls after insert on app.frozen for each row execute function app.end_frozen_calls();

-- Direct chats are nobody's but the two people's.
create function app.place_for_staff(conversation uuid) returns conversations language plpgsql as $$
declare place conversations;
begin
  perform app.need_staff();
  select * into place from conversations where id = conversation and kind <> 'dm' for no key update;
  perform app.need(found, 'no_subject');
  return place;
end $$;

create function mod_freeze(p_conversation uuid, p_frozen boolean) returns void language plpgsql security definer as $$
declare place constant conversations := app.place_for_staff(p_conversation);
begin
  if p_frozen then
    insert into app.frozen values (place.id) on conflict do nothing;
    perform app.mark_reports('freeze', place.id);
  else
    delete from app.frozen where conversation_id = place.id;
    perform app.unmark_reports('freeze', place.id);
  end if;
  insert into app.changes (name, event, content)
  values ('conversations', 'UPDATE', to_jsonb(place) || jsonb_build_object('frozen', p_frozen));
  perform app.log_deed(case when p_frozen then 'freeze' else 'unfreeze' end, place.id);
end $$;

create function mod_delete_conversation(p_conversation uuid) returns void language plpgsql security definer as $$
declare place constant conversations := app.place_for_staff(p_conversation);
begin
  insert into app.verdicts (report_id, verdict)
  select r.id, 'resolved' from app.open_reports r left join messages m on m.id = r.message_id
  where place.id in (r.conversation_id, m.conversation_id) on conflict do nothing;
  delete from conversations where id = place.id;
  perform app.log_deed('delete_conversation', place.id, null, place.title);
end $$;

create function mod_set_rating(p_conversation uuid, p_adult boolean, p_locked boolean) returns void
language plpgsql security definer as $$
declare place constant conversations := app.place_for_staff(p_conversation);
begin
  update conversations set adult = p_adult where id = place.id;
  if p_locked then
    insert into app.fixed_ratings values (place.id) on conflict do nothing;
  else
    delete from app.fixed_ratings where conversation_id = place.id;
  end if;
  perform app.log_deed('set_rating', place.id, null, format('adult: %s, locked: %s', p_adult, p_locked));
end $$;

create function mod_feed_block(p_conversation uuid, p_blocked boolean) returns void
language plpgsql security definer as $$
declare place constant conversations := app.place_for_staff(p_conversation);
begin
  perform app.need(place.kind = 'channel', 'not_a_channel');
  if p_blocked then
    insert into app.admissions (conversation_id) values (place.id) on conflict do nothing;
    update app.admissions set status = 'blocked', before_block = status
    where conversation_id = place.id and status <> 'blocked';
  else
    update app.admissions set status = coalesce(before_block, 'none'), before_block = null
    where conversation_id = place.id and status = 'blocked';
  end if;
  perform app.log_deed(case when p_blocked then 'feed_block' else 'feed_unblock' end, place.id);
end $$;

create view app.places_for_staff as
  select c.id, c.kind, c.title, c.handle, c.is_public,
    (select k.members from app.crowds k where k.conversation_id = c.id) as members, c.adult,
    exists (select from app.fixed_ratings f where f.conversation_id = c.id) as adult_locked,
    exists (select from app.admissions a where a.conversation_id = c.id and a.status = 'blocked') as feed_blocked,
    app.is_frozen(c.id) as frozen
  from conversations c where c.kind <> 'dm';

create function mod_find_conversations(p_query text) returns setof app.places_for_staff
language plpgsql stable security definer as $$
declare wanted constant text := app.clean_id(p_query);
begin
  perform app.need_staff();
  return query
  select * from app.places_for_staff p
  where wanted <> '' and (p.id = app.uuid_or_null(wanted)
    or position(app.search_form(wanted) in app.search_form(coalesce(p.title, '') || ' ' || coalesce(p.handle, ''))) > 0)
  order by p.handle is distinct from wanted, lower(p.title) collate "und-x-icu", p.id limit 50;
end $$;

-- Whom the admins removed ---------------------------------------------------------------------------------

create table app.removals (
  id bigint generated always as identity primary key,
  conversation_id uuid not null references conversations on delete cascade,
  user_id uuid not null,
  banned boolean not null,
  reason text,
  at timestamptz not null default app.now()
);
create index on app.removals (conversation_id, at);

-- Somebody else's act alone: who leaves, or goes with the chat or the account, was not removed. A ban comes before the
-- removal that it brings.
create function app.note_removal() returns trigger language plpgsql security definer as $$
declare
  person constant uuid := case tg_op when 'DELETE' then old.user_id else new.user_id end;
  place constant uuid := case tg_op when 'DELETE' then old.conversation_id else new.conversation_id end;
begin
  if app.me() is null or app.me() = person then return null; end if;
  if tg_table_name = 'conversation_members' and exists (select from app.bans b
    where b.conversation_id = place and b.user_id = person and (b.until is null or b.until > app.now())) then
    return null;
  end if;
  insert into app.removals (conversation_id, user_id, banned, reason)
  select c.id, person, tg_table_name = 'bans', case tg_table_name when 'bans' then nullif(to_jsonb(new) ->> 'reason', '') end
  from conversations c where c.id = place and c.kind <> 'dm';
  return null;
end $$;
create trigger note_removal after delete on conversation_members for each row execute function app.note_removal();
create trigger note_removal after insert or update on app.bans for each row execute function app.note_removal();

create function app.removed_staff(conversation uuid) returns boolean language sql stable as
$$ select exists (select from app.removals where conversation_id = conversation and app.is_staff(user_id)) $$;

create function app.open_reports_of(conversation uuid) returns int language sql stable as $$
  select count(*)::int from app.open_reports r left join messages m on m.id = r.message_id
  where coalesce(r.conversation_id, m.conversation_id) = conversation
$$;

create function mod_removals(p_days int default 30) returns table (
  conversation_id uuid, kind text, title text, handle text, is_public boolean, members int, staff_removed boolean,
  bans int, kicks int, open_reports int, last_at timestamptz, last_reason text, adult boolean, feed_blocked boolean,
  frozen boolean
) language plpgsql stable security definer as $$ begin
  perform app.need_staff();
  return query
  select p.id, p.kind, p.title, p.handle, p.is_public, p.members, gone.staff, gone.bans, gone.kicks,
    app.open_reports_of(p.id), gone.last_at, gone.reason, p.adult, p.feed_blocked, p.frozen
  from (
    select r.conversation_id as place, bool_or(app.is_staff(r.user_id)) as staff,
      count(*) filter (where r.banned)::int as bans, count(*) filter (where not r.banned)::int as kicks,
      max(r.at) as last_at, (array_agg(r.reason order by r.at desc) filter (where r.reason is not null))[1] as reason
    from app.removals r where r.at > app.now() - make_interval(days => p_days) group by r.conversation_id
  ) gone join app.places_for_staff p on p.id = gone.place
  order by gone.staff desc, gone.last_at desc;
end $$;

create function mod_peek(p_conversation uuid, p_limit int default 30) returns table (
  id uuid, sender_name text, sender_velmo_id text, created_at timestamptz, body text, message_type text,
  stickers text[]
) language plpgsql stable security definer as $$ begin
  perform app.need_staff();
  perform app.need(exists (select from conversations c where c.id = p_conversation and (c.kind = 'channel'
    or (c.kind = 'group' and (app.open_reports_of(c.id) > 0 or app.removed_staff(c.id))))), 'not_allowed');
  return query
  select m.id, s.display_name, s.velmo_id, m.created_at, said.words, m.message_type, said.stickers
  from messages m cross join lateral app.content_of(m.id) said left join app.people s on s.id = m.sender_id
  where m.conversation_id = p_conversation and m.deleted_at is null and m.message_type <> 'system'
  order by m.created_at desc limit least(greatest(p_limit, 0), 100);
end $$;

-- The clock job -----------------------------------------------------------------------------------------

create function app.tidy_moderation() returns void language plpgsql as $$ begin
  insert into app.verdicts (report_id, verdict)
  select report_id, 'resolved' from app.report_marks m where not exists (
    select from app.verdicts v where v.report_id = m.report_id)
  group by report_id having max(at) < app.now() - interval '1 day';
  perform app.forget_kept(array(select message_id from app.kept_rows
    where name = 'messages' and at < app.now() - interval '30 days'));
  delete from app.removals where at < app.now() - interval '90 days';
end $$;
