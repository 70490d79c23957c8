-- A chat's privacy: messages that delete themselves, and protection from forwarding and copying.

create function set_auto_delete(p_conversation uuid, p_seconds int) returns void language plpgsql security definer as $$
declare chat conversations := app.chat_to_change(p_conversation, 'info');
begin
  perform app.need(coalesce(p_seconds, 0) in (0, 300, 3600, 86400, 604800, 2592000), 'bad_timer', 'VE064');
  update conversations set auto_delete_seconds = nullif(p_seconds, 0) where id = chat.id;
end $$;

-- What was sent under protection goes with it, for everybody.
create function set_protected(p_conversation uuid, p_on boolean) returns void language plpgsql security definer as $$
declare chat conversations := app.chat_to_change(p_conversation, 'info');
begin
  select * into chat from conversations where id = chat.id for no key update;
  if chat.protected = p_on then return; end if;
  if not p_on then
    perform app.erase(array(select id from messages
      where conversation_id = chat.id and created_at >= chat.protected_since and message_type <> 'system' and deleted_at is null));
  end if;
  update conversations set protected = p_on, protected_since = case when p_on then app.now() end where id = chat.id;
  perform app.note_in_chat(chat.id, case when p_on then '🔒' else '🔓' end);
end $$;

-- In a channel the line would show its subscribers who else reads it.
create function note_screenshot(p_conversation uuid, p_view_once boolean) returns void language plpgsql security definer as $$
declare chat conversations := app.my_chat(p_conversation);
begin
  perform app.need_part(chat.id);
  if chat.kind <> 'channel' then perform app.note_in_chat(chat.id, '📸'); end if;
end $$;
