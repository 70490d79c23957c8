-- The chat list, and what each member keeps to themselves: read position, mute, archive and pins.

create function list_conversations() returns table (
  id uuid, kind text, title text, preview text, preview_type text, preview_author text, preview_mine boolean,
  preview_read boolean, peer_avatar_color text, avatar_path text, decoration text, muted boolean, pinned boolean,
  archived boolean, unread int, updated_at timestamptz, members_count int, peer_id uuid, self_chat boolean,
  peer_velmo_id text, peer_last_seen_at timestamptz, peer_is_bot boolean, can_post boolean, my_role text,
  preview_ends_at timestamptz
) language sql stable security definer as $$
  select c.id, c.kind, coalesce(c.title, peer.display_name, ''), coalesce(last.body, ''),
    preview.type,
    case when c.kind = 'group' and writer.id is distinct from app.me()
      then split_part(coalesce(app.called(writer.id), last.imported_author), ' ', 1) end,
    coalesce(writer.id = app.me(), false),
    case when writer.id = app.me() then exists (
      select from conversation_members m
      where m.conversation_id = c.id and m.user_id <> app.me() and m.last_read_at >= last.created_at) end,
    peer.avatar_color, coalesce(c.avatar_path, peer.avatar_path),
    case c.kind when 'dm' then peer.decoration else c.decoration end,
    s.muted, s.pinned_at is not null, s.archived_at is not null,
    -- A mark on a hidden chat would lead nowhere.
    greatest((s.marked_unread and (c.kind <> 'dm' or pair.low = pair.high or preview.type is not null))::int, (
      select count(*)::int from (
        select from app.shown_messages m
        where m.conversation_id = c.id and m.created_at > s.read_at and m.sender_id is distinct from app.me()
          and m.imported_from is null
        limit app.allowed('counted_unread')) m)),
    case when last.imported_from is null then coalesce(last.created_at, c.updated_at) else c.updated_at end,
    (select k.members from app.crowds k where k.conversation_id = c.id),
    peer.id, coalesce(pair.low = pair.high, false), peer.velmo_id, app.last_seen(peer), peer.is_bot, app.can_post(c),
    (select m.role from conversation_members m
      where m.conversation_id = c.id and m.user_id = app.me() and c.kind <> 'dm'),
    last.expires_at
  from app.member_state s
  join conversations c on c.id = s.conversation_id
  left join app.direct_chats pair on pair.conversation_id = c.id
  left join app.people peer on pair.low <> pair.high and peer.id in (pair.low, pair.high) and peer.id <> app.me()
  left join lateral (
    (select m.* from app.shown_messages m where m.conversation_id = c.id and m.imported_from is null
      order by m.created_at desc limit 1)
    union all
    (select m.* from app.shown_messages m where m.conversation_id = c.id and m.imported_from is not null
      order by m.created_at desc limit 1)
    limit 1
  ) last on true
  -- Whoever imported a message didn't write it.
  cross join lateral (
    select case when last.imported_from is null then last.sender_id else last.imported_as end as id) writer
  -- A direct chat without a message is hidden; one whose messages have all run out stays, and so does one that ends with
  -- an empty text.
  cross join lateral (select coalesce(case when last.message_type = 'text' and last.body = '' then 'gone' else last.message_type end, (select 'gone' from messages m
    where m.conversation_id = c.id and m.expires_at <= coalesce(m.deleted_at, app.now()) limit 1)) as type) preview
  where s.user_id = app.me() and s.hidden_at is null
  order by s.pinned_at desc nulls last, 16 desc
$$;

create function my_member_flags(p_conversation uuid) returns json language sql stable security definer as $$
  select json_build_object('muted', muted) from app.member_state
  where conversation_id = p_conversation and user_id = app.me()
$$;

create function member_count(p_conversation uuid) returns int language plpgsql stable security definer as $$ begin
  perform app.my_chat(p_conversation);
  return (select members from app.crowds where conversation_id = p_conversation);
end $$;

-- A column of its conversation, with what a screen has to know of the members however many there are: who I am there,
-- who runs it, and the other one of a direct chat. And whether any of them may write.
create function membership(chat conversations) returns json language plpgsql stable security definer as $$
declare
  me constant uuid := app.me();
  sees_all constant boolean := chat.id in (select app.my_open_lists());
begin
  return json_build_object(
    'count', (select members from app.crowds where conversation_id = chat.id),
    'frozen', app.is_frozen(chat.id),
    'read_at', case when sees_all then (
      select max(last_read_at) from conversation_members where conversation_id = chat.id and user_id <> me) end,
    'members', (select json_agg(json_build_object('user_id', user_id, 'role', role, 'rights', rights,
        'last_read_at', last_read_at, 'profiles', case chat.kind when 'dm' then (
          select to_json(p) from (select id, velmo_id, display_name, avatar_color, avatar_path, decoration, last_seen_at, is_bot
            from profiles where id = user_id) p) end)) from (
      select * from conversation_members where conversation_id = chat.id and user_id = me
      union all select * from conversation_members
        where conversation_id = chat.id and user_id <> me and role <> 'member'
      union all select * from conversation_members
        where conversation_id = chat.id and user_id <> me and role = 'member' and chat.kind = 'dm') m));
end $$;

create function my_read_at(p_conversation uuid) returns timestamptz language sql stable security definer as
$$ select read_at from app.member_state where conversation_id = p_conversation and user_id = app.me() $$;

create function set_muted(p_conversation uuid, p_muted boolean) returns boolean language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set muted = p_muted where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
  return p_muted;
end $$;

create function archive_conversation(p_conversation uuid, p_archived boolean) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state
  set archived_at = case when p_archived then app.now() end, pinned_at = case when not p_archived then pinned_at end
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

create function pin_conversation(p_conversation uuid, p_pinned boolean) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  -- Two pins at a time would each count the other out.
  perform from app.people where id = app.me() for no key update;
  perform app.need(not p_pinned or 5 > (
    select count(*) from app.member_state
    where user_id = app.me() and pinned_at is not null and conversation_id <> p_conversation), 'too_many_pins');
  update app.member_state set pinned_at = case when p_pinned then app.now() end
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

create function mark_conversation_unread(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set marked_unread = true where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

-- The read position is mine; others get a copy of it while I send read receipts.
create function mark_conversation_read(p_conversation_id uuid) returns void language plpgsql security definer as $$
declare
  newest constant timestamptz := (app.my_chat(p_conversation_id)).updated_at;
  moves boolean;
begin
  update app.member_state set read_at = newest, marked_unread = false
  where conversation_id = p_conversation_id and user_id = app.me() and (read_at < newest or marked_unread);
  moves := found;
  -- What was there before one joined is never unread, and others hear all the same that one has seen it.
  update conversation_members set last_read_at = newest
  where conversation_id = p_conversation_id and user_id = app.me() and coalesce(last_read_at < newest, true)
    and (select send_read_receipts from app.people where id = app.me());
  -- A tick says that somebody has read, not who. After two, everybody has heard it of somebody else.
  if found and 2 > (select count(*) from (
    select from conversation_members
    where conversation_id = p_conversation_id and user_id <> app.me() and last_read_at >= newest limit 2) others) then
    insert into app.changes (name, event, content) select 'conversation_members', 'UPDATE', to_jsonb(m)
    from conversation_members m where conversation_id = p_conversation_id and user_id = app.me();
  elsif found or moves then
    perform app.tell_me(p_conversation_id);
  end if;
end $$;

create function hide_conversation(p_conversation uuid) returns void language plpgsql security definer as $$ begin
  perform app.my_chat(p_conversation);
  update app.member_state set hidden_at = app.now(), pinned_at = null
  where conversation_id = p_conversation and user_id = app.me();
  perform app.tell_me(p_conversation);
end $$;

-- Which chat is on screen where: push will use it.
create function chat_open(p_conversation uuid, p_device text default null) returns void language sql as $$ $$;
create function chat_closed(p_conversation uuid, p_device text default null) returns void language sql as $$ $$;
