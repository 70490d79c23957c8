-- Reactions to messages, how often a post was seen, and who is typing.

-- Nothing but emoji, so that no reaction says anything in words: keycaps may hold a digit.
create function app.is_emoji(value text) returns boolean language sql immutable as $$
  select app.units(value) between 1 and 32 and value ~ ('^(?![\u200D\uFE0F\U000E0020-\U000E007F])(['
    '\U0001F000-\U0001FAFF\u2600-\u27BF\u2300-\u23FF\u2B00-\u2BFF\u2190-\u21FF\U000E0020-\U000E007F'
    '\u200D\uFE0F\u203C\u2049\u2122\u2139\u24C2\u25AA-\u25FE\u2934\u2935\u3030\u303D\u3297\u3299\u00A9\u00AE]|[0-9#*]\uFE0F?\u20E3)+$')
$$;
grant execute on function app.is_emoji(text) to authenticated;

create table message_reactions (
  message_id uuid not null references messages on delete cascade,
  user_id uuid not null default app.me() references app.people on delete cascade,
  emoji text not null check (app.is_emoji(emoji)),
  -- A sticker's id, or a GIF's as "gif/" and hexadecimal digits.
  sticker text check (app.units(sticker) <= 200 and sticker ~ '^[a-z0-9_-]+/[a-z0-9_-]+$'),
  conversation_id uuid not null,
  created_at timestamptz not null default app.now(),
  primary key (message_id, user_id, emoji)
);
alter table message_reactions enable row level security;
create policy members_read on message_reactions for select using (conversation_id in (select app.my_conversations()));
create policy react on message_reactions for insert with check (user_id = app.me());
create policy take_back on message_reactions for delete
  using (user_id = app.me() and conversation_id in (select app.my_conversations()));
grant select, insert, delete on message_reactions to authenticated;
create trigger live after insert or delete on message_reactions for each row execute function app.note_change();

create function app.erase_reactions(ids uuid[]) returns void language sql as
$$ delete from message_reactions where message_id = any (ids) $$;

create function app.take_reaction() returns trigger language plpgsql security definer as $$
declare m messages;
begin
  -- A function that names the conversation has asked already who may react there.
  if tg_argv[0] = 'direct' or new.conversation_id is null then
    m := app.message_to_change(new.message_id);
    perform app.need_part(m.conversation_id);
    new.conversation_id := m.conversation_id;
  end if;
  new.created_at := app.now();
  perform app.need(3 > (
    select count(*) from message_reactions
    where message_id = new.message_id and user_id = new.user_id and emoji <> new.emoji), 'too_many_reactions');
  return new;
end $$;
create trigger take_direct before insert on message_reactions for each row
  when (current_user = 'authenticated') execute function app.take_reaction('direct');
create trigger take_own before insert on message_reactions for each row
  when (current_user <> 'authenticated') execute function app.take_reaction('own');

-- A column of its message for whoever may read that: a lively post has more reactions than an answer may hold.
create function reaction_counts(message messages) returns json language plpgsql stable security definer as $$
declare me constant uuid := app.me();
begin
  return (select json_agg(json_build_object('emoji', emoji, 'sticker', sticker, 'count', count, 'mine', mine) order by first) from (
    select min(emoji) as emoji, sticker, count(*), bool_or(user_id = me) as mine, min(created_at) as first
    from message_reactions where message_id = message.id group by sticker, case when sticker is null then emoji end) r);
end $$;

-- Views -------------------------------------------------------------------------------------------------

create table message_stats (
  message_id uuid primary key references messages on delete cascade,
  views int not null default 0
);
alter table message_stats enable row level security;
create policy as_the_message on message_stats for select
  using (exists (select from messages m where m.id = message_stats.message_id));
grant select on message_stats to authenticated;

-- Who of those people hears that I am typing, and my first name: the members, where I may write.
create function app.typing_audience(conversation uuid, people uuid[]) returns table (id uuid, typist text)
language sql stable security definer as $$
  select m.user_id, (select split_part(display_name, ' ', 1) from app.people where id = app.me())
  from conversation_members m join conversations c on c.id = m.conversation_id
  where c.id = conversation and m.user_id = any (people) and c.id in (select app.my_conversations()) and app.can_post(c)
    and not exists (select from app.bans b
      where b.conversation_id = c.id and b.user_id = app.me() and (b.until is null or b.until > app.now()))
$$;
grant execute on function app.typing_audience(uuid, uuid[]) to authenticated;
