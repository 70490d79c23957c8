-- Channels: how they begin and are found, who follows them, and their settings.

create function app.is_channel_language(code text) returns boolean language sql immutable as
$$ select code in ('ru', 'kk', 'en', 'ar', 'uz', 'tg', 'de', 'fr', 'pt', 'tr', 'fa') $$;

create function create_channel(p_title text, p_handle text, p_description text, p_public boolean default true,
  p_language text default null) returns uuid language plpgsql security definer as $$
declare
  wanted constant text := case when p_public then app.clean_id(p_handle) end;
  channel uuid;
begin
  perform app.need(app.good_title(p_title), 'bad_title');
  perform app.need(coalesce(p_language, '') = '' or app.is_channel_language(p_language), 'bad_language');
  perform app.need(not p_public or coalesce(wanted, '') <> '', 'need_handle');
  perform app.need(not p_public or app.good_id(wanted), 'bad_handle');
  perform app.need(app.may_try('channels', app.me()::text), 'too_many_channels');
  insert into conversations (kind, title, handle, description, is_public, language)
  values ('channel', app.trim(p_title), wanted, left(app.trim(p_description), 300), p_public, nullif(p_language, ''))
  returning id into channel;
  insert into conversation_members (conversation_id, user_id, role) values (channel, app.me(), 'owner');
  return channel;
exception when unique_violation then
  perform app.need(false, 'handle_taken');
end $$;

-- Finding -----------------------------------------------------------------------------------------------

create view app.channel_cards as
  select c.id, c.handle, c.kind, c.title, coalesce(c.description, '') as description, c.avatar_path,
    (select k.members from app.crowds k where k.conversation_id = c.id) as subscribers,
    mine.role is not null as joined, mine.role is not null and app.can_post(c) as can_post, c.adult, c.is_public,
    c.protected
  from conversations c
  left join conversation_members mine on mine.conversation_id = c.id and mine.user_id = app.me()
  where c.kind <> 'dm' and c.handle is not null;

create function find_channel(p_handle text) returns setof app.channel_cards language sql stable security definer as $$
  select * from app.channel_cards where handle = app.clean_id(p_handle) and is_public
$$;

create function search_channels(p_query text) returns setof app.channel_cards language sql stable security definer as $$
  select app.channel_cards.* from app.channel_cards, app.search_form(app.clean_id(p_query)) wanted
  where is_public and wanted <> ''
    -- Strangers read a frozen channel; of a frozen group they would have nothing.
    and (kind = 'channel' or joined or not app.is_frozen(id))
    and (not adult or (select show_adult from app.people where id = app.me()))
    and position(wanted in app.search_form(title || ' ' || handle)) > 0
  order by handle <> wanted, subscribers desc, handle limit 50
$$;

-- Following ---------------------------------------------------------------------------------------------

insert into app.limits values ('undo', null, '5 minutes');

-- What was theirs in a channel that they have just left.
create table app.left_channels (
  conversation_id uuid references conversations on delete cascade,
  user_id uuid references app.people on delete cascade,
  left_at timestamptz not null default app.now(),
  member jsonb not null,
  state jsonb not null,
  primary key (conversation_id, user_id)
);
create index on app.left_channels (user_id);

create function app.give_back(channel uuid) returns void language plpgsql as $$
declare
  kept app.left_channels;
  others bigint;
begin
  delete from app.left_channels where conversation_id = channel and user_id = app.me() returning * into kept;
  if kept.left_at is null or kept.left_at < app.since('undo') then return; end if;
  update conversation_members m set role = was.role, rights = was.rights, last_read_at = was.last_read_at
  from jsonb_populate_record(null::conversation_members, kept.member) was
  where m.conversation_id = channel and m.user_id = app.me();
  delete from app.member_state where conversation_id = channel and user_id = app.me();
  select count(*) into others from app.member_state where user_id = app.me() and pinned_at is not null;
  insert into app.member_state select * from jsonb_populate_record(null::app.member_state, kept.state
    || case when others < 5 then '{}' else '{"pinned_at": null}'::jsonb end);
end $$;

create function subscribe_channel(p_handle text) returns uuid language plpgsql security definer as $$
declare place conversations;
begin
  select * into place from conversations where handle = app.clean_id(p_handle) and kind <> 'dm' and is_public;
  perform app.need(found and not app.is_frozen(place.id), 'no_channel');
  perform app.at_the_door(place.id, app.me());
  perform app.need_welcome(place.id);
  insert into conversation_members (conversation_id, user_id) values (place.id, app.me()) on conflict do nothing;
  if found and place.kind = 'channel' then
    perform app.give_back(place.id);
  elsif found then
    -- The address is no way around those who decide.
    perform app.need(not exists (select from app.invites
      where conversation_id = place.id and standing and revoked_at is null and approval), 'approval_required');
    perform app.note_in_chat(place.id, '👋');
  end if;
  return place.id;
end $$;

create function unsubscribe_channel(p_conversation uuid) returns void language plpgsql security definer as $$
declare mine conversation_members;
begin
  select m.* into mine from conversation_members m join conversations c on c.id = m.conversation_id
  where c.id = p_conversation and c.kind <> 'dm' and m.user_id = app.me() for update of m;
  perform app.need(mine.role is distinct from 'owner', 'owner_cannot_leave');
  insert into app.left_channels (conversation_id, user_id, member, state)
  select s.conversation_id, s.user_id, to_jsonb(mine), to_jsonb(s) from app.member_state s
  join conversations c on c.id = s.conversation_id and c.kind = 'channel'
  where s.conversation_id = mine.conversation_id and s.user_id = mine.user_id
  on conflict (conversation_id, user_id) do update
  set left_at = excluded.left_at, member = excluded.member, state = excluded.state;
  delete from conversation_members where conversation_id = mine.conversation_id and user_id = mine.user_id;
end $$;

-- Posts of open channels are read by everybody whom the channel hasn't banned; whatever else is there, by members alone.
create function app.may_read(chat conversations) returns boolean language sql stable as $$
  select (chat.id in (select app.my_conversations()) or (chat.kind = 'channel' and chat.is_public))
    and not exists (select from app.bans b
      where b.conversation_id = chat.id and b.user_id = app.me() and (b.until is null or b.until > app.now()))
$$;

-- Settings ----------------------------------------------------------------------------------------------

-- Whoever lacks the right changes no row.
create policy run on conversations for update using (kind <> 'dm' and app.has_right(id, 'info'));
grant update (comments_off) on conversations to authenticated;
grant execute on function app.has_right(uuid, text, uuid) to authenticated;

create function app.my_channel(channel uuid) returns conversations language plpgsql stable as $$
declare mine conversations;
begin
  perform app.need(app.has_right(channel, 'info'), 'not_admin');
  select * into mine from conversations where id = channel;
  perform app.need(mine.kind = 'channel', 'not_a_channel');
  return mine;
end $$;

create function set_channel_language(p_conversation uuid, p_language text) returns void
language plpgsql security definer as $$
declare channel conversations := app.my_channel(p_conversation);
begin
  perform app.need(app.is_channel_language(p_language), 'bad_language');
  update conversations set language = p_language where id = channel.id;
end $$;
