-- Games of two in a chat. A board's state comes from the page of whoever moved and is believed. Of durak everybody reads
-- what lies open: the whole deal is the server's, and a hand its holder's.

insert into app.limits values
  ('games', 50, '1 day'),
  ('game_bytes', 4096, null);

create table game_sessions (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  kind text not null check (kind in ('ttt', 'four', 'checkers', 'chess', 'durak')),
  player_a uuid references app.people on delete set null,
  player_b uuid references app.people on delete set null,
  state jsonb not null,
  turn int default 0,
  status text not null default 'waiting' check (status in ('waiting', 'active', 'finished')),
  result text check (result in ('a', 'b', 'draw')),
  ended_by text check (ended_by in ('rules', 'resign')),
  version int not null default 0
);
create index on game_sessions (conversation_id);
create index on game_sessions (player_a);
create index on game_sessions (player_b);
alter table game_sessions enable row level security;
create policy members_read on game_sessions for select using (conversation_id in (select app.my_conversations()));
create trigger live after update on game_sessions
  for each row when (old is distinct from new) execute function app.note_change();

create table game_hands (
  game_id uuid not null references game_sessions on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  cards text[] not null,
  version int not null,
  primary key (game_id, user_id)
);
create index on game_hands (user_id);
alter table game_hands enable row level security;
create policy mine on game_hands for select using (user_id = app.me());
grant select on game_sessions, game_hands to authenticated;

create table app.deals (game_id uuid primary key references game_sessions on delete cascade, deal jsonb not null);

-- A page waits until its hand has the table's version, also when the cards stayed the same.
create function app.date_hands() returns trigger language plpgsql security definer as $$ begin
  update game_hands set version = new.version where game_id = new.id;
  return null;
end $$;
create trigger date_hands after update of version on game_sessions for each row execute function app.date_hands();

create function app.new_game(conversation uuid, kind text, state jsonb) returns uuid language plpgsql as $$
declare game uuid;
begin
  perform app.need(exists (select from conversations c join conversation_members m on m.conversation_id = c.id
    where c.id = conversation and c.kind <> 'channel' and m.user_id = app.me()), 'no_games', 'VE050');
  perform app.need_voice(conversation);
  perform app.need(app.is_board(state), 'bad_state');
  perform app.need(app.may_try('games', app.me()::text), 'too_many_games', 'VE053');
  insert into game_sessions (conversation_id, kind, player_a, state) values (conversation, kind, app.me(), state)
  returning id into game;
  return game;
end $$;

create function app.is_board(state jsonb) returns boolean language sql stable as
$$ select jsonb_typeof(state) = 'object' and octet_length(state::text) <= app.allowed('game_bytes') $$;

-- Of two who join at once the second one finds the seat taken.
create function app.free_seat(game uuid) returns game_sessions language plpgsql as $$
declare waiting game_sessions;
begin
  select * into waiting from game_sessions where id = game and conversation_id in (select app.my_conversations())
  for update;
  perform app.need(waiting.status = 'waiting' and waiting.player_a <> app.me(), 'game_taken', 'VE052');
  perform app.need_part(waiting.conversation_id);
  return waiting;
end $$;

-- The running game of mine that I have seen in this version.
create function app.my_game(game uuid, seen int) returns game_sessions language plpgsql as $$
declare found_game game_sessions;
begin
  select * into found_game from game_sessions where id = game and conversation_id in (select app.my_conversations())
  for update;
  perform app.need(found_game.status = 'active' and app.me() in (found_game.player_a, found_game.player_b),
    'game_over', 'VE052');
  perform app.need_part(found_game.conversation_id);
  perform app.need(found_game.version = seen, 'not_your_move', 'VE051');
  return found_game;
end $$;

create function start_game(p_conversation uuid, p_kind text, p_state jsonb) returns uuid
language plpgsql security definer as $$ begin
  perform app.need(p_kind in ('ttt', 'four', 'checkers', 'chess'), 'no_games', 'VE050');
  return app.new_game(p_conversation, p_kind, p_state);
end $$;

create function join_game(p_id uuid) returns void language plpgsql security definer as $$ begin
  perform app.need((app.free_seat(p_id)).kind <> 'durak', 'game_taken', 'VE052');
  update game_sessions set player_b = app.me(), status = 'active', version = version + 1 where id = p_id;
end $$;

create function game_move(p_id uuid, p_version int, p_state jsonb, p_result text) returns void
language plpgsql security definer as $$
declare game game_sessions := app.my_game(p_id, p_version);
begin
  perform app.need(game.kind <> 'durak', 'game_over', 'VE052');
  perform app.need(app.me() = case game.turn when 0 then game.player_a else game.player_b end, 'not_your_move', 'VE051');
  perform app.need(app.is_board(p_state) and coalesce(p_result, 'a') in ('a', 'b', 'draw'), 'bad_state');
  update game_sessions set state = p_state, version = version + 1, result = p_result,
    turn = case when p_result is null then 1 - turn end,
    status = case when p_result is null then 'active' else 'finished' end,
    ended_by = case when p_result is not null then 'rules' end
  where id = p_id;
end $$;

-- A game that nobody has joined ends without a winner.
create function app.give_up(game uuid, loser uuid) returns void language sql as $$
  update game_sessions set status = 'finished', turn = null, version = version + 1,
    result = case when status = 'active' then case loser when player_a then 'b' else 'a' end end,
    ended_by = case when status = 'active' then 'resign' end
  where id = game and status <> 'finished'
$$;

create function resign_game(p_id uuid) returns void language plpgsql security definer as $$ begin
  perform app.need(exists (select from game_sessions where id = p_id and app.me() in (player_a, player_b)),
    'game_over', 'VE052');
  perform app.give_up(p_id, app.me());
end $$;

create function app.leave_games() returns trigger language plpgsql security definer as $$ begin
  perform app.give_up(id, old.id) from game_sessions where old.id in (player_a, player_b) and status <> 'finished';
  return old;
end $$;
create trigger leave_games before delete on app.people for each row execute function app.leave_games();

-- Whoever has left a chat can't move there any more: the other one would wait for ever.
create function app.leave_games_here() returns trigger language plpgsql security definer as $$ begin
  perform app.give_up(id, old.user_id) from game_sessions
  where conversation_id = old.conversation_id and old.user_id in (player_a, player_b) and status <> 'finished';
  return null;
end $$;
create trigger leave_games after delete on conversation_members for each row execute function app.leave_games_here();

-- The first deal takes the second seat too: a game that runs without its cards would be seen. `open`: what both may see;
-- `actor`: the seat whose turn it is.
create function app.keep_deal(game uuid, dealt jsonb, open jsonb, actor int) returns game_sessions
language plpgsql as $$
declare kept game_sessions;
begin
  insert into app.deals values (game, dealt) on conflict (game_id) do update set deal = excluded.deal;
  insert into game_hands
  select id, player, array(select jsonb_array_elements_text(dealt -> 'hands' -> seat)), version
  from game_sessions, lateral (values (0, player_a), (1, coalesce(player_b, app.me()))) seats(seat, player) where id = game
  on conflict (game_id, user_id) do update set cards = excluded.cards;
  update game_sessions set state = open, version = version + 1, result = open ->> 'result',
    player_b = coalesce(player_b, app.me()),
    turn = case when open ->> 'result' is null then actor end,
    status = case when open ->> 'result' is null then 'active' else 'finished' end,
    ended_by = case when open ->> 'result' is not null then 'rules' end
  where id = game returning * into kept;
  return kept;
end $$;
