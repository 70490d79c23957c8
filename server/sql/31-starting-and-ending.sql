-- How direct chats and groups begin, and how conversations end.

create function app.direct_chat(other uuid) returns uuid language plpgsql as $$
declare
  me constant uuid := app.me();
  chat uuid;
  begun boolean;
begin
  -- Both may ask at once.
  perform pg_advisory_xact_lock(hashtextextended(least(me, other)::text || greatest(me, other)::text, 0));
  select conversation_id, not app.is_unasked(conversation_id, other) into chat, begun
  from app.direct_chats where low = least(me, other) and high = greatest(me, other);
  if begun then
    update app.direct_chats set opened_by = null where conversation_id = chat and opened_by = other;
    return chat;
  end if;
  if other <> me then
    perform app.need(exists (select from app.people where id = other), 'no_subject');
    perform app.need(not app.blocked(me, other) and app.takes_from(other, me), 'writes_closed');
  end if;
  if chat is not null then return chat; end if;
  insert into conversations (kind) values ('dm') returning id into chat;
  insert into app.direct_chats values (least(me, other), greatest(me, other), chat, me);
  insert into conversation_members (conversation_id, user_id) select chat, p from unnest(array[me, other]) p group by p;
  return chat;
end $$;

create function open_dm(p_other uuid) returns uuid language plpgsql security definer as $$ begin
  perform app.need(p_other <> app.me(), 'Нельзя начать диалог с самим собой');
  return app.direct_chat(p_other);
end $$;

create function saved_chat() returns uuid language plpgsql security definer as $$
declare chat constant uuid := app.direct_chat(app.me());
begin
  update app.member_state set hidden_at = null
  where conversation_id = chat and user_id = app.me() and hidden_at is not null;
  if found then perform app.tell_me(chat); end if;
  return chat;
end $$;

-- My contacts are the people I have written to myself.
create function app.has_written(person uuid, other uuid) returns boolean language sql stable as $$
  select exists (
    select from app.direct_chats d join messages m on m.conversation_id = d.conversation_id
    where d.low = least(person, other) and d.high = greatest(person, other)
      and m.sender_id = person and m.message_type <> 'system')
$$;

create function create_group(p_title text, p_member_ids uuid[]) returns json language plpgsql security definer as $$
declare
  me constant uuid := app.me();
  wanted constant uuid[] := array(select distinct p from unnest(p_member_ids) p where p <> me);
  chat uuid;
  admitted uuid[];
begin
  perform app.need(app.good_title(p_title), 'bad_title');
  perform app.need(cardinality(wanted) <= 200, 'too_many_members');
  perform app.need(app.may_try('groups', me::text), 'too_many_groups');
  select coalesce(array_agg(id), '{}') into admitted from app.people p
  where id = any (wanted) and not app.blocked(me, id) and (group_invites = 'everyone' or app.has_written(id, me));
  insert into conversations (kind, title) values ('group', app.trim(p_title)) returning id into chat;
  insert into conversation_members (conversation_id, user_id, role) values (chat, me, 'owner');
  insert into conversation_members (conversation_id, user_id) select chat, p from unnest(admitted) p;
  return json_build_object('id', chat, 'skipped', array(select p from unnest(wanted) p where p <> all (admitted)));
end $$;

create function delete_conversation(p_conversation uuid) returns void language plpgsql security definer as $$
declare chat conversations := app.my_chat(p_conversation);
begin
  perform app.need(chat.kind = 'dm' or exists (
    select from conversation_members where conversation_id = chat.id and user_id = app.me() and role = 'owner'),
    'Удалить группу может только владелец');
  if exists (select from app.direct_chats where conversation_id = chat.id and low = high) then
    perform app.erase(array(select id from messages where conversation_id = chat.id and deleted_at is null));
  elsif app.shut_out(chat.id) then
    perform hide_conversation(chat.id);
  else
    delete from conversations where id = chat.id;
  end if;
end $$;
