-- Messages that people have written for later, and the job that sends what is due.

create table scheduled_messages (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  author_id uuid not null references app.people on delete cascade,
  body text not null,
  items jsonb not null,
  send_at timestamptz not null,
  reply_to uuid,
  reply_quote text,
  -- No foreign key: without its topic a message would end up among the others.
  topic_id uuid,
  status text not null default 'pending' check (status in ('pending', 'failed')),
  error text check (error in ('no_right', 'files_gone', 'late')),
  place bigint not null generated always as identity
);
create index on scheduled_messages (author_id, conversation_id);
create index on scheduled_messages (conversation_id);
create index on scheduled_messages (send_at) where status = 'pending';
create index on scheduled_messages using gin (items jsonb_path_ops);
create trigger free_photos after delete on scheduled_messages for each row execute function app.free_photos();

alter table scheduled_messages enable row level security;
create policy mine on scheduled_messages for select using (author_id = app.me());
grant select on scheduled_messages to authenticated;

create function app.tell_author() returns trigger language plpgsql security definer as $$ begin
  perform app.tell_me(coalesce(new.conversation_id, old.conversation_id));
  return null;
end $$;
create trigger tell after insert or update or delete on scheduled_messages for each row execute function app.tell_author();

create function schedule_message(p_conversation uuid, p_body text, p_send_at timestamptz, p_items jsonb default '[]',
  p_reply_to uuid default null, p_quote text default null, p_topic uuid default null) returns void
language plpgsql security definer as $$
declare body constant text := app.trim(coalesce(p_body, ''));
begin
  perform app.need((app.my_chat(p_conversation)).kind <> 'channel', 'no_access');
  perform app.need_voice(p_conversation, p_topic);
  perform app.need_time(p_send_at, '30 seconds');
  perform app.need_content(body, p_items);
  perform app.need(coalesce(app.units(p_quote), 0) <= 1024, 'body_too_long');
  -- One after the other, or two at once would both be the last that has room.
  perform from conversation_members where conversation_id = p_conversation and user_id = app.me() for no key update;
  perform app.need(app.allowed('planned') > (select count(*) from scheduled_messages
    where conversation_id = p_conversation and author_id = app.me()), 'VE045', 'VE045');
  insert into scheduled_messages (conversation_id, author_id, body, items, send_at, reply_to, reply_quote, topic_id)
  values (p_conversation, app.me(), body, app.my_photos(p_conversation || '/', p_items), p_send_at, p_reply_to,
    nullif(app.trim(p_quote), ''), p_topic);
end $$;

create function app.deliver(message scheduled_messages) returns void language plpgsql as $$ begin
  perform app.send_waiting(message.conversation_id, message.body, message.items, message.reply_to, message.reply_quote,
    message.topic_id);
  delete from scheduled_messages where id = message.id;
end $$;

create function manage_scheduled_message(p_id uuid, p_action text, p_send_at timestamptz default null) returns void
language plpgsql security definer as $$
declare message scheduled_messages;
begin
  select * into message from scheduled_messages where id = p_id and author_id = app.me() for update;
  perform app.need(found, 'VE043', 'VE043');
  case p_action
    when 'now' then
      perform app.deliver(message);
    when 'move' then
      perform app.need_time(p_send_at, '30 seconds');
      update scheduled_messages set send_at = p_send_at, status = 'pending', error = null where id = message.id;
    when 'cancel' then
      delete from scheduled_messages where id = message.id;
    else
      perform app.need(false, 'bad_action');
  end case;
end $$;

-- The clock job -----------------------------------------------------------------------------------------

-- Posts whose admin has lost the right wait for another one, those of a frozen channel for its opening, and whoever is
-- banned from Velmo sends nothing.
create function app.due() returns table (id uuid, person uuid) language sql stable as $$
  select id, person from (
    select id, author_id as person, send_at as at, place from scheduled_messages where status = 'pending' and send_at <= app.now()
    union all
    select p.id, admin_id, publish_at, p.place from scheduled_posts p join conversations c on c.id = conversation_id
    where publish_at <= app.now() and app.can_post(c, admin_id)
  ) waiting where not app.banned(person) order by at, place
$$;

-- Sends one of them, in its author's name. What is refused for good says why; any other failure undoes all of it, and
-- the next time it's tried again.
create function app.send_due(due uuid) returns void language plpgsql as $$
declare
  message scheduled_messages;
  post scheduled_posts;
  why text;
begin
  select * into post from scheduled_posts where id = due and publish_at <= app.now() for update;
  if found then
    perform app.become(post.admin_id);
    perform app.publish(post);
    return;
  end if;
  select * into message from scheduled_messages where id = due and status = 'pending' and send_at <= app.now() for update;
  if not found then return; end if;
  if message.send_at < app.since('late') then
    why := 'late';
  else
    begin
      perform app.become(message.author_id);
      perform app.deliver(message);
    exception when raise_exception or sqlstate 'VE004' then
      why := case
        when sqlerrm in ('not_member', 'cannot_post', 'banned_here', 'topic_foreign', 'topic_closed') then 'no_right'
        when sqlerrm = 'files_gone' then 'files_gone'
      end;
      if why is null then raise; end if;
    end;
  end if;
  update scheduled_messages set status = 'failed', error = why where id = message.id and why is not null;
end $$;
