-- Topics of a group, and the pinned message of a chat or topic.

create table conversation_topics (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  title text not null,
  closed boolean not null default false,
  created_at timestamptz not null default app.now(),
  created_by uuid references app.people on delete set null,
  pinned_message_id uuid
);
create index on conversation_topics (conversation_id);
alter table conversation_topics enable row level security;
create policy members_read on conversation_topics for select using (conversation_id in (select app.my_conversations()));
grant select on conversation_topics to authenticated;
create trigger live after insert or update or delete on conversation_topics for each row execute function app.note_change();

create function app.erase_pins(ids uuid[]) returns void language sql as $$
  update conversations set pinned_message_id = null where pinned_message_id = any (ids);
  update conversation_topics set pinned_message_id = null where pinned_message_id = any (ids);
$$;

create function app.my_topic(topic uuid) returns conversation_topics language plpgsql stable as $$
declare place conversation_topics;
begin
  select t.* into place from conversation_topics t
  where t.id = topic and t.conversation_id in (select app.my_conversations());
  perform app.need(found, 'no_access');
  return place;
end $$;

-- How many messages each topic holds, and the conversation outside its topics: counted as they come and go.
create table app.sizes (place uuid primary key, messages int not null);

create function app.forget_size() returns trigger language plpgsql security definer as $$ begin
  delete from app.sizes where place = old.id;
  return null;
end $$;
create trigger forget_size after delete on conversations for each row execute function app.forget_size();
create trigger forget_size after delete on conversation_topics for each row execute function app.forget_size();

create function list_topics(p_conversation uuid) returns table (
  id uuid, title text, closed boolean, created_at timestamptz, last_at timestamptz, last_body text, last_kind text,
  last_note boolean, last_sender text, last_mine boolean, messages_count int
) language plpgsql stable security definer as $$
declare chat conversations := app.my_chat(p_conversation);
begin
  return query
  with hidden as (
    select coalesce(m.topic_id, m.conversation_id) as place, count(*) as messages
    from message_hidden h join messages m on m.id = h.message_id
    where h.user_id = app.me() and h.conversation_id = chat.id and m.deleted_at is null group by 1
  )
  select t.id, t.title, t.closed, t.created_at, last.created_at, last.body, last.message_type,
    coalesce(last.message_type = 'video' and exists (select from message_attachments a
      where a.message_id = last.id and a.file_name ~* '^velmo-video-note(\.[a-z0-9]{1,8})?$'), false),
    coalesce(app.called(writer.id), last.imported_author), coalesce(writer.id = app.me(), false),
    (coalesce(s.messages, 0) - coalesce(hidden.messages, 0))::int
  from (
    select null::uuid as id, null::text as title, false as closed, chat.updated_at as created_at
    union all
    select c.id, c.title, c.closed, c.created_at from conversation_topics c where c.conversation_id = chat.id
  ) t
  left join app.sizes s on s.place = coalesce(t.id, chat.id)
  left join hidden on hidden.place = coalesce(t.id, chat.id)
  left join lateral (
    (select m.* from app.shown_messages m
      where t.id is null and m.conversation_id = chat.id and m.topic_id is null order by m.created_at desc limit 1)
    union all
    (select m.* from app.shown_messages m where m.topic_id = t.id order by m.created_at desc limit 1)
  ) last on true
  -- Whoever imported a message didn't write it.
  cross join lateral (
    select case when last.imported_from is null then last.sender_id else last.imported_as end as id) writer
  order by coalesce(last.created_at, t.created_at) desc;
end $$;

create function create_topic(p_conversation uuid, p_title text, p_closed boolean default false) returns uuid
language plpgsql security definer as $$
declare
  chat conversations := app.my_chat(p_conversation);
  topic uuid;
begin
  perform app.need(chat.kind = 'group', 'topics_group_only');
  perform app.need(app.can_post(chat), 'cannot_post');
  perform app.need((chat.topics_on and not p_closed) or app.has_right(chat.id, 'info'), 'not_admin');
  perform app.need(app.units(app.trim(p_title)) between 1 and 60 and app.can_be_seen(p_title), 'bad_title');
  perform from conversations where id = chat.id for no key update;
  perform app.need(
    app.allowed('topics') > (select count(*) from conversation_topics where conversation_id = chat.id)
    -- Each has their own, or one member would use up those of all.
    and app.may_try('new_topics', concat_ws(' ', chat.id, app.me())), 'too_many_topics');
  insert into conversation_topics (conversation_id, title, closed, created_by)
  values (chat.id, app.trim(p_title), p_closed, app.me()) returning id into topic;
  update conversations set topics_on = true where id = chat.id and not topics_on;
  return topic;
end $$;

create function rename_topic(p_topic uuid, p_title text) returns void language plpgsql security definer as $$
declare topic conversation_topics := app.my_topic(p_topic);
begin
  perform app.need(topic.created_by = app.me() or app.has_right(topic.conversation_id, 'info'), 'not_admin');
  perform app.need_voice(topic.conversation_id, topic.id);
  perform app.need(app.units(app.trim(p_title)) between 1 and 60 and app.can_be_seen(p_title), 'bad_title');
  update conversation_topics set title = app.trim(p_title) where id = topic.id;
end $$;

create function set_topic_closed(p_topic uuid, p_closed boolean) returns void language plpgsql security definer as $$
declare topic conversation_topics := app.my_topic(p_topic);
begin
  perform app.need(app.has_right(topic.conversation_id, 'info'), 'not_admin');
  update conversation_topics set closed = p_closed where id = topic.id;
end $$;

-- Its messages go to General.
create function delete_topic(p_topic uuid) returns void language plpgsql security definer as $$
declare topic conversation_topics := app.my_topic(p_topic);
begin
  perform app.need(app.has_right(topic.conversation_id, 'info'), 'not_admin');
  delete from conversation_topics where id = topic.id;
end $$;

create function set_topics(p_conversation uuid, p_on boolean) returns void language plpgsql security definer as $$
declare chat conversations := app.my_chat(p_conversation);
begin
  perform app.need(app.has_right(chat.id, 'info'), 'not_admin');
  perform app.need(chat.kind = 'group', 'topics_group_only');
  update conversations set topics_on = p_on where id = chat.id;
end $$;

-- Pins --------------------------------------------------------------------------------------------------

create function app.right_to_pin(conversation uuid) returns text language sql stable as
$$ select case kind when 'channel' then 'edit' else 'pin' end from conversations where id = conversation $$;

create function app.pinned(message uuid) returns table (
  id uuid, body text, message_type text, created_at timestamptz, can_unpin boolean
) language sql stable as $$
  select m.id, m.body, m.message_type, m.created_at, app.may_change(c, app.right_to_pin(c.id))
  from app.shown_messages m join conversations c on c.id = m.conversation_id where m.id = message
$$;

create function pinned_message(p_conversation uuid) returns table (
  id uuid, body text, message_type text, created_at timestamptz, can_unpin boolean
) language sql stable security definer as $$ select * from app.pinned((app.my_chat(p_conversation)).pinned_message_id) $$;

create function topic_pinned_message(p_topic uuid) returns table (
  id uuid, body text, message_type text, created_at timestamptz, can_unpin boolean
) language sql stable security definer as $$ select * from app.pinned((app.my_topic(p_topic)).pinned_message_id) $$;

create function pin_message(p_message uuid) returns void language plpgsql security definer as $$
declare m messages := app.message_to_change(p_message);
begin
  perform app.chat_to_change(m.conversation_id, app.right_to_pin(m.conversation_id));
  update conversation_topics t set pinned_message_id = m.id from conversations c
  where t.id = m.topic_id and c.id = t.conversation_id and c.topics_on;
  if not found then
    update conversations set pinned_message_id = m.id where id = m.conversation_id;
  end if;
end $$;

create function unpin_message(p_conversation uuid) returns void language plpgsql security definer as $$
declare chat conversations := app.chat_to_change(p_conversation, app.right_to_pin(p_conversation));
begin
  update conversations set pinned_message_id = null where id = chat.id;
end $$;

create function unpin_topic(p_topic uuid) returns void language plpgsql security definer as $$
declare topic conversation_topics := app.my_topic(p_topic);
begin
  perform app.chat_to_change(topic.conversation_id, app.right_to_pin(topic.conversation_id));
  update conversation_topics set pinned_message_id = null where id = topic.id;
end $$;
