-- Reactions to messages, how often a post was seen, and who is typing.

create table message_reactions (
  message_id uuid not null references messages on delete cascade,
  user_id uuid not null default app.me() references app.people on delete cascade,
  emoji text not null check (app.units(emoji) between 1 and 32),
  sticker text check (app.units(sticker) <= 200),
  conversation_id uuid not null,
  created_at timestamptz not null default app.now(),
  primary key (message_id, user_id, emoji)
);
alter table message_reactions enable row level security;
create policy members_read on message_reactions for select using (conversation_id in (select app.my_conversations()));
create policy react on message_reactions for insert with check (user_id = app.me());
create policy take_back on message_reactions for delete using (user_id = app.me());
grant select, insert, delete on message_reactions to authenticated;
create trigger live after insert or delete on message_reactions for each row execute function app.note_change();

create function app.erase_reactions(ids uuid[]) returns void language sql as
$$ delete from message_reactions where message_id = any (ids) $$;

create function app.take_reaction() returns trigger language plpgsql security definer as $$
declare m messages := app.my_message(new.message_id);
begin
  new.conversation_id := m.conversation_id;
  new.created_at := app.now();
  -- Two at a time would each count the other out.
  perform from messages where id = m.id for no key update;
  perform app.need(3 > (
    select count(*) from message_reactions
    where message_id = m.id and user_id = new.user_id and emoji <> new.emoji), 'too_many_reactions');
  return new;
end $$;
create trigger take before insert on message_reactions for each row execute function app.take_reaction();

-- Views -------------------------------------------------------------------------------------------------

create table message_stats (
  message_id uuid primary key references messages on delete cascade,
  views int not null default 0
);
alter table message_stats enable row level security;
create policy as_the_message on message_stats for select
  using (exists (select from messages m where m.id = message_stats.message_id));
grant select on message_stats to authenticated;

-- Who hears that I am typing: the members, where I may write.
create function app.typing_audience(conversation uuid) returns setof uuid language sql stable security definer as $$
  select m.user_id from conversation_members m join conversations c on c.id = m.conversation_id
  where c.id = conversation and c.id in (select app.my_conversations()) and app.can_post(c)
$$;
grant execute on function app.typing_audience(uuid) to authenticated;
