-- What every area stands on: the caller, the clock, refusals, limits, live changes and files that may go.

-- Roles belong to the whole cluster: another database may have made this one, even just now.
do $$ begin
  create role authenticated nologin;
exception when duplicate_object or unique_violation then null; end $$;

alter default privileges revoke execute on functions from public;
create schema app;
grant usage on schema app to authenticated;

-- Indexes by the words of a chat. What compares words tells nothing of the rows it looks at, and only when that is
-- known may it use an index under a row rule.
create extension btree_gin schema app;
create extension pg_trgm schema app;
alter function textlike(text, text) leakproof;

create function app.me() returns uuid language sql stable as
$$ select nullif(current_setting('velmo.person', true), '')::uuid $$;

create function app.my_session() returns uuid language sql stable as
$$ select nullif(current_setting('velmo.session', true), '')::uuid $$;

-- One clock for defaults, limits, expiry and jobs. Tests move it; only tokens live in real time.
create table app.clock (shift interval not null);
insert into app.clock values ('0');
grant select on app.clock to authenticated;

create function app.now() returns timestamptz language sql stable as
$$ select clock_timestamp() + shift from app.clock $$;

grant execute on function app.me(), app.my_session(), app.now() to authenticated;

-- The word becomes the error's message, by which people get its text.
create function app.need(holds boolean, word text, code text default 'P0001', details text default null)
returns void language plpgsql as $$ begin
  if holds is not true then
    raise exception using message = word, errcode = code, detail = coalesce(details, '');
  end if;
end $$;

-- Signs the tokens of this database's server, which fills it in at its first start.
create table app.secret (value text not null);

-- Lengths as the input fields count them, in UTF-16 units; a plain length() lets "🦊" be too short a name.
create function app.units(value text) returns int language sql immutable as
$$ select length(value) + length(regexp_replace(value, '[\u0001-\uffff]+', '', 'g')) $$;

create function app.longest(list text[]) returns int language sql immutable as
$$ select max(app.units(entry)) from unnest(list) entry $$;

-- As others read it: each entry a text. JSON may also hold nothing there, or lists.
create function app.texts(list text[]) returns text[] language sql immutable as
$$ select array(select entry from unnest(list) entry where entry is not null) $$;

create function app.trim(value text) returns text language sql immutable as
$$ select btrim(value, E' \t\n\x0b\f\r\u00a0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000\ufeff') $$;

-- The emoji that a text begins with, whole: with its skin, its joined ones and its flag. Null: it begins with none.
create function app.first_emoji(value text) returns text language sql immutable as $$
  select substring(left(value, 32) from '^\s*([0-9#*]\uFE0F?\u20E3|[\U0001F1E6-\U0001F1FF]{2}|\U0001F3F4[\U000E0020-\U000E007F]{6}|' || one || '(?:\u200D' || one || '){0,4})')
  from (select '[\u00A9\u00AE\u203C\u2049\u2122\u2139\u2190-\u21FF\u2300-\u23FF\u24C2\u25A0-\u27BF\u2900-\u297F\u2B00-\u2BFF' ||
    '\u3030\u303D\u3297\u3299\U0001F000-\U0001FAFF](?:\uFE0F|[\U0001F3FB-\U0001F3FF])?' as one) form
$$;

-- A text as searches compare it, in any letter case and from any keyboard: `searchForm` of the interface. What most texts
-- have some of is replaced sign by sign, since a table of all signs takes far longer.
create function app.search_form(value text) returns text language plpgsql immutable leakproof as $$ begin
  if value !~ '[^ -_a-~]' then return lower(value); end if;
  if value ~ '[`İı‘ʻʼ‐-–―−٠-٩۰-۹\t\x0b-\r\u00a0\u1680\u2000-\u200a\u2028\u2029\u202f\u205f\u3000\ufeff\u0300-\u036f\u0653-\u0655]' then
    value := translate(normalize(value),
      E'İı`‘ʻʼ‐‑‒–―−٠١٢٣٤٥٦٧٨٩۰۱۲۳۴۵۶۷۸۹\t\x0b\f\r\u00a0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200a\u2028\u2029\u202f\u205f\u3000\ufeff',
      'ii''''''''------01234567890123456789                      ');
  end if;
  return replace(replace(replace(replace(replace(replace(replace(lower(value),
    'ё', 'е'), '—', '-'), '’', ''''), E'\n', ' '), 'ي', 'ی'), 'ك', 'ک'), E'\u200c', ' ');
end $$;

-- Without the two signs on each side of whatever has this form. To replace it by a part of itself takes the square of its
-- length: a few long ones would end the searches of everybody who has them in a chat.
create function app.unmarked(value text, form text) returns text language sql immutable leakproof as $$
  select string_agg(concat(part, substr(found[1], 3, length(found[1]) - 4)), '' order by n)
  from unnest(regexp_split_to_array(value, form)) with ordinality parts(part, n)
  left join regexp_matches(value, form, 'g') with ordinality marked(found, n) using (n)
$$;

-- The same of a message, whose words may stand in marks.
create function app.message_form(value text) returns text language plpgsql immutable leakproof as $$
declare sign text;
begin
  if value ~ '\*\*|__|~~|\+\+|\|\||`|\]\(' then
    value := regexp_replace(value, '\[([^\[\]\n]*[^\[\]\s][^\[\]\n]*)\]\([^()\s]+\.[^()\s]+\)', '\1', 'g');
    foreach sign in array array['*', '_', '~', '+', '|'] loop
      continue when position(sign || sign in value) = 0;
      value := app.unmarked(value,
        replace('(?<![\w@])[@]{2}(?=[^\s@])[^\n]*?[^\s@][@]{2}(?![\w@])', '@', sign));
    end loop;
    value := regexp_replace(value, '(?<!`)```(?!`)([^`]+)```(?!`)', '\1', 'g');
    value := regexp_replace(value, '(?<!`)`(?!`)([^`\n]+)`(?!`)', '\1', 'g');
  end if;
  return app.search_form(value);
end $$;

grant execute on function app.units(text), app.longest(text[]), app.trim(text), app.search_form(text),
  app.message_form(text), app.unmarked(text, text) to authenticated;

-- Limits that tests may change: at most `amount`, within `span` where there is one.
create table app.limits (name text primary key, amount bigint, span interval);
insert into app.limits values
  ('messages', 30, '10 seconds'),
  ('comments', 10, '1 minute'),
  ('comment_units', 4000, null),
  -- Of one reader that wait in one channel.
  ('suggestions', 5, null),
  -- Posts of a channel, and one person's messages in a chat.
  ('planned', 100, null),
  -- A message that couldn't go out for so long is kept back.
  ('late', null, '1 hour'),
  ('groups', 10, '1 hour'),
  ('channels', 10, '1 hour'),
  ('topics', 100, null),
  -- Of one conversation that still let people in.
  ('invites', 50, null),
  -- By one person, of links that lead nowhere.
  ('wrong_links', 60, '10 minutes'),
  ('declined_request', null, '1 day'),
  ('withdrawn_request', null, '5 minutes'),
  ('new_topics', 10, '1 hour'),
  -- More is shown as "99+".
  ('counted_unread', 1000, null),
  ('avatars', 30, null),
  -- Of one Velmo ID from one address; beyond those from everywhere each answer waits.
  ('sign_ins', 20, '5 minutes'),
  ('all_sign_ins', 500, '5 minutes'),
  ('recoveries', 10, '1 hour'),
  ('all_recoveries', 200, '1 hour'),
  ('slow_answer_ms', 2000, null),
  ('sign_ups', 200, '1 hour'),
  -- From one address, whoever it turns out to be.
  ('passkey_sign_ins', 300, '5 minutes'),
  ('passwords', 10, '5 minutes'),
  -- Of an authenticator app: apart from passwords, since a right one of those forgets the wrong ones.
  ('codes', 10, '5 minutes'),
  ('reports', 30, '1 hour'),
  -- After one's sign-up.
  ('naming_inviter', null, '7 days'),
  ('transcripts', 50, '1 day'),
  ('translations', 500, '1 day'),
  ('uploads', 120, '1 minute'),
  -- After their last byte.
  ('unfinished_uploads', null, '1 hour'),
  ('silent_upload_ms', 60000, null),
  ('photo_bytes', 52428800, null),
  ('person_bytes', 10737418240, null),
  ('server_bytes', 53687091200, null),
  -- Of one answer: rows, rows in each embed, and bytes.
  ('rows', 5000, null),
  ('embedded_rows', 10000, null),
  ('answer_bytes', 4194304, null),
  ('read_ms', 10000, null),
  ('write_ms', 60000, null),
  -- Longer than this nobody keeps a connection to wait for what somebody else holds.
  ('held_ms', 1000, null),
  -- Of one person: so many at once, then as many within the span. What comes quicker waits.
  ('changes', 60, '3 seconds');

create function app.allowed(name text) returns bigint language sql stable security definer as
$$ select amount from app.limits l where l.name = allowed.name $$;

-- For the running total of an answer.
create function app.fits(bytes numeric) returns boolean language plpgsql stable as $$ begin
  perform app.need(bytes <= app.allowed('answer_bytes'), 'The answer is too large: ask for less at a time', '54000');
  return true;
end $$;

create function app.since(name text) returns timestamptz language sql stable as
$$ select app.now() - span from app.limits l where l.name = since.name $$;

grant execute on function app.need(boolean, text, text, text), app.allowed(text), app.fits(numeric) to authenticated;

-- Tries that leave no other trace, such as wrong passwords.
create table app.tries (name text not null, subject text not null, at timestamptz not null default app.now());
create index on app.tries (name, subject, at);

-- One after the other, or tries made at once would pass together. A refused one isn't counted, so that nobody can
-- keep somebody else out for good. What lies ahead was tried before the clock was put back.
create function app.has_tries(name text, subject text) returns boolean language plpgsql as $$ begin
  perform pg_advisory_xact_lock(hashtextextended(name || ' ' || subject, 1));
  delete from app.tries t where t.name = has_tries.name and t.subject = has_tries.subject and t.at <= app.since(has_tries.name);
  return app.allowed(name) > (
    select count(*) from app.tries t
    where t.name = has_tries.name and t.subject = has_tries.subject and t.at > app.since(has_tries.name)
      and t.at <= app.now());
end $$;

create function app.may_try(name text, subject text) returns boolean language plpgsql as $$ begin
  if not app.has_tries(name, subject) then return false; end if;
  insert into app.tries (name, subject) values (may_try.name, may_try.subject);
  return true;
end $$;

-- Row changes for the live channels; the gateway empties the table after each request and tick. They are offered to
-- the members of the row's conversation and to the people whom the row names, and the table's own row rules decide;
-- `only_for` names the one person who is told instead.
create table app.changes (
  n bigint generated always as identity primary key,
  at timestamptz not null default clock_timestamp(),
  name text not null,
  event text not null,
  content jsonb not null,
  only_for uuid
);

-- The row's conversation: its own, its message's, or itself.
create function app.place_of(name text, content jsonb) returns uuid language sql stable as $$
  select coalesce(app.uuid_or_null(content ->> 'conversation_id'),
    case when name = 'conversations' then app.uuid_or_null(content ->> 'id') end,
    (select conversation_id from messages where id = app.uuid_or_null(content ->> 'message_id')))
$$;

create function app.become(person uuid) returns boolean language sql volatile as
$$ select set_config('velmo.person', person::text, true) is not null $$;

-- The offers that are to be seen by their person: the table's row rule is asked as each of them in turn. `hears_…` is
-- made for each live table once all areas stand.
create function app.readable(name text, contents jsonb[], people uuid[], places int[])
returns table (person uuid, place int) language plpgsql as $$ begin
  perform set_config('role', 'authenticated', true);
  return query execute format('select person, place from unnest($2, $3) offered(person, place)
    where case when app.become(person) then app.hears_%1$s(jsonb_populate_record(null::%1$I, $1[place])) end', name)
  using contents, people, places;
  perform set_config('role', 'none', true);
exception when others then
  -- One table's fault silences no other.
  raise warning 'Changes of % were lost: %', name, sqlerrm;
end $$;
grant execute on function app.become(uuid) to authenticated;

create function app.note_change() returns trigger language plpgsql security definer as $$ begin
  insert into app.changes (name, event, content)
  values (tg_table_name, tg_op, case tg_op when 'DELETE' then to_jsonb(old) else to_jsonb(new) end);
  return null;
end $$;

-- Stored files whose last use is gone: the gateway removes them from the disk.
create table app.dead_files (file uuid primary key, due timestamptz not null default app.now());
