-- Polls: what everybody may know stands in `polls`, since live events carry whole rows; the question with its
-- right answer and the votes stay behind functions.

create table polls (
  message_id uuid primary key references messages on delete cascade,
  conversation_id uuid not null,
  counts int[] not null,
  voters int not null default 0,
  closed_at timestamptz
);
alter table polls enable row level security;
create policy members_read on polls for select using (conversation_id in (select app.my_conversations()));
grant select on polls to authenticated;
create trigger live after update on polls
  for each row when (old is distinct from new) execute function app.note_change();

create function app.erase_polls(ids uuid[]) returns void language sql as
$$ delete from polls where message_id = any (ids) $$;

create table app.questions (
  message_id uuid primary key references polls on delete cascade,
  question text not null,
  options text[] not null,
  anonymous boolean not null,
  multiple boolean not null,
  correct int
);

create table app.votes (
  message_id uuid not null references polls on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  choices int[] not null,
  at timestamptz not null default app.now(),
  primary key (message_id, user_id)
);
create index on app.votes (user_id);

-- By the difference: a large poll has too many votes to count them all at each. A deleted account takes its own along.
create function app.count_votes() returns trigger language plpgsql security definer as $$
declare
  came constant int[] := case when tg_op <> 'DELETE' then new.choices else '{}' end;
  went constant int[] := case when tg_op <> 'INSERT' then old.choices else '{}' end;
begin
  update polls set
    voters = voters + case tg_op when 'INSERT' then 1 when 'DELETE' then -1 else 0 end,
    counts = array(select n + (o - 1 = any (came))::int - (o - 1 = any (went))::int
      from unnest(counts) with ordinality u(n, o) order by o)
  where message_id = case tg_op when 'DELETE' then old.message_id else new.message_id end;
  return null;
end $$;
create trigger count_votes after insert or update or delete on app.votes
  for each row execute function app.count_votes();

create function create_poll(p_conversation uuid, p_question text, p_options text[], p_anonymous boolean, p_multiple boolean,
  p_correct int, p_reply_to uuid default null, p_topic uuid default null) returns uuid
language plpgsql security definer as $$
declare
  options constant text[] := array(select app.trim(o) from unnest(p_options) with ordinality u(o, n)
    where app.trim(o) <> '' order by n);
  message uuid;
begin
  insert into messages (conversation_id, body, message_type, reply_to, topic_id)
  values (p_conversation, '📊 ' || coalesce(app.trim(p_question), ''), 'poll', p_reply_to, p_topic) returning id into message;
  perform app.need(app.units(app.trim(p_question)) between 1 and 255 and cardinality(options) between 2 and 10
    and not exists (select from unnest(options) o where app.units(o) > 100)
    and (p_correct is null or app.trim(p_options[p_correct + 1]) <> ''), 'bad_poll', 'VE060');
  -- Blank options fall out, and the right one moves up with the rest.
  p_correct := p_correct - (select count(*) from unnest(p_options[1:p_correct]) o where app.trim(o) = '');
  insert into polls (message_id, conversation_id, counts)
  values (message, p_conversation, array_fill(0, array[cardinality(options)]));
  insert into app.questions values (message, app.trim(p_question), options, coalesce(p_anonymous, true),
    coalesce(p_multiple, false) and p_correct is null, p_correct);
  return message;
end $$;

-- The right answer shows to whom it can no longer help.
create function app.poll_state(p polls) returns json language sql stable as $$
  select json_build_object('id', p.message_id, 'question', q.question, 'options', q.options, 'anonymous', q.anonymous,
    'multiple', q.multiple, 'quiz', q.correct is not null,
    'correct', case when v.choices is not null or p.closed_at is not null or m.sender_id = app.me() then q.correct end,
    'closed', p.closed_at is not null, 'counts', p.counts, 'voters', p.voters, 'mine', v.choices,
    'author', m.sender_id, 'translations', null)
  from app.questions q join messages m on m.id = q.message_id
  left join app.votes v on v.message_id = q.message_id and v.user_id = app.me()
  where q.message_id = p.message_id
$$;

create function poll_states(p_messages uuid[]) returns setof json language sql stable security definer as $$
  select app.poll_state(p) from polls p join app.shown_messages m on m.id = p.message_id
  where p.message_id = any (p_messages[1:200]) and p.conversation_id in (select app.my_conversations())
$$;

create function app.my_poll(message uuid) returns polls language plpgsql as $$
declare poll polls;
begin
  perform app.need_part((app.message_to_answer(message)).conversation_id);
  select * into poll from polls where message_id = message;
  perform app.need(found, 'no_subject');
  return poll;
end $$;

create function app.recount(message uuid) returns void language sql as $$
  update polls p set
    voters = (select count(*) from app.votes where message_id = message),
    counts = array(select (select count(*)::int from app.votes v where v.message_id = message and o = any (v.choices))
      from generate_series(0, cardinality(p.counts) - 1) o order by o)
  where message_id = message
$$;

create function app.tell_poll(message uuid) returns json language plpgsql as $$
declare
  poll polls;
  state json;
begin
  select * into poll from polls where message_id = message;
  state := app.poll_state(poll);
  -- What I chose, and the right answer that shows from then on, are marked on my other devices.
  perform app.tell_me('polls', to_jsonb(poll) || jsonb_build_object('mine', state -> 'mine', 'correct', state -> 'correct'));
  return state;
end $$;

-- Asked again once the vote is counted: only from then on nobody else can close the poll.
create function app.need_open(message uuid) returns void language plpgsql as
$$ begin perform app.need((select closed_at is null from polls where message_id = message), 'poll_closed', 'VE061'); end $$;

create function vote_poll(p_message uuid, p_choices int[]) returns json language plpgsql security definer as $$
declare
  asked app.questions;
  chosen constant int[] := array(select distinct c from unnest(p_choices) c order by c);
begin
  perform app.my_poll(p_message);
  select * into asked from app.questions where message_id = p_message;
  perform app.need_open(p_message);
  perform app.need(asked.correct is null or not exists (
    select from app.votes where message_id = p_message and user_id = app.me()), 'quiz_answered', 'VE062');
  perform app.need(cardinality(chosen) between 1 and case when asked.multiple then 10 else 1 end
    and not exists (select from unnest(chosen) c where c is null or c not between 0 and cardinality(asked.options) - 1),
    'bad_choice');
  insert into app.votes (message_id, user_id, choices) values (p_message, app.me(), chosen)
  on conflict (message_id, user_id) do update set choices = excluded.choices where asked.correct is null;
  perform app.need(found, 'quiz_answered', 'VE062');
  perform app.need_open(p_message);
  return app.tell_poll(p_message);
end $$;

create function retract_poll_vote(p_message uuid) returns json language plpgsql security definer as $$
begin
  perform app.my_poll(p_message);
  perform app.need_open(p_message);
  perform app.need((select correct is null from app.questions where message_id = p_message), 'quiz_answered', 'VE062');
  delete from app.votes where message_id = p_message and user_id = app.me();
  perform app.need_open(p_message);
  return app.tell_poll(p_message);
end $$;

create function close_poll(p_message uuid) returns json language plpgsql security definer as $$
declare poll polls := app.my_poll(p_message);
begin
  perform app.need((select sender_id from messages where id = p_message) = app.me() or exists (
    select from conversation_members
    where conversation_id = poll.conversation_id and user_id = app.me() and role <> 'member'), 'not_admin');
  perform app.need_part(poll.conversation_id);
  update polls set closed_at = app.now() where message_id = p_message and closed_at is null;
  return app.tell_poll(p_message);
end $$;

create function poll_voters(p_message uuid) returns table (
  user_id uuid, display_name text, avatar_color text, avatar_path text, choices int[]
) language plpgsql stable security definer as $$ begin
  perform app.my_message(p_message);
  return query
  select p.id, p.display_name, p.avatar_color, p.avatar_path, v.choices
  from app.votes v join app.questions q using (message_id) join app.people p on p.id = v.user_id
  where v.message_id = p_message and not q.anonymous order by p.id <> app.me(), v.at;
end $$;
