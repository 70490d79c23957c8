-- Running a group or a channel: its face and address, who helps, and who is kept out.

-- Who may have them: owners, and admins whose list names "admins". One without a list has every right but this.
create function app.may_appoint(conversation uuid) returns boolean language sql stable as $$
  select exists (select from conversation_members where conversation_id = conversation and user_id = app.me()
    and (role = 'owner' or (role = 'admin' and 'admins' = any (rights))))
$$;

create function list_members(p_conversation uuid) returns table (
  id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text, decoration text, role text,
  last_seen_at timestamptz, rights text[], is_bot boolean
) language sql stable security definer as $$
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path, p.decoration, m.role, app.last_seen(p), m.rights, p.is_bot
  from conversation_members m join app.member_state s using (conversation_id, user_id) join app.people p on p.id = m.user_id
  where m.conversation_id = p_conversation and (m.user_id = app.me() or p_conversation in (select app.my_open_lists())
    or (m.role <> 'member' and p_conversation in (select app.my_conversations())))
  order by array_position(array['owner', 'admin', 'member'], m.role), s.joined_at, p.id
$$;

-- Locked, so that nobody becomes the owner or leaves while something is decided about them.
create function app.member_to_change(conversation uuid, person uuid) returns conversation_members language sql as
$$ select * from conversation_members where conversation_id = conversation and user_id = person for update $$;

create function set_member_role(p_conversation uuid, p_user uuid, p_role text) returns void
language plpgsql security definer as $$
declare member conversation_members;
begin
  perform app.need(app.may_appoint(p_conversation), 'not_owner');
  member := app.member_to_change(p_conversation, p_user);
  perform app.need(member.role is distinct from 'owner', 'owner_role');
  perform app.need(p_role in ('admin', 'member'), 'bad_role');
  perform app.need(member.role is not null, 'no_subject');
  -- A new admin may do nothing until somebody says what: without a list it would be everything.
  update conversation_members set role = p_role, rights = case p_role when 'admin' then '{}'::text[] end
  where conversation_id = p_conversation and user_id = p_user and role <> p_role;
end $$;

-- Whoever saves gives and takes only what they hold; the rest stays, also where a screen was out of date.
create function set_member_rights(p_conversation uuid, p_user uuid, p_rights text[]) returns void
language plpgsql security definer as $$
declare
  known constant text[] := '{post,edit,delete,invite,members,info,pin,admins}';
  unnamed constant text[] := array_remove(known, 'admins');
  member conversation_members;
begin
  perform app.need(app.may_appoint(p_conversation), 'not_admin');
  member := app.member_to_change(p_conversation, p_user);
  perform app.need(member.role is distinct from 'owner', 'owner_role');
  perform app.need(member.role = 'admin', 'not_admin');
  update conversation_members set rights = array(
    select one from unnest(known) one where one = any (case when app.has_right(p_conversation, one)
      then coalesce(p_rights, unnamed) else coalesce(member.rights, unnamed) end))
  where conversation_id = p_conversation and user_id = p_user;
end $$;

create function transfer_ownership(p_conversation uuid, p_user uuid) returns void language plpgsql security definer as $$ begin
  perform app.need((app.member_to_change(p_conversation, app.me())).role = 'owner', 'not_owner');
  perform app.need(p_user <> app.me(), 'owner_self');
  update conversation_members set role = 'owner', rights = null
  where conversation_id = p_conversation and user_id = p_user and not (select is_bot from app.people where id = p_user);
  perform app.need(found, 'no_subject');
  update conversation_members set role = 'admin', rights = null where conversation_id = p_conversation and user_id = app.me();
end $$;

-- Keeping people out ------------------------------------------------------------------------------------

create function remove_member(p_conversation uuid, p_user uuid) returns void language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  perform app.need((app.member_to_change(p_conversation, p_user)).role is distinct from 'owner', 'owner_stays');
  -- Or somebody who had left as an admin would come back as one.
  delete from app.left_channels where conversation_id = p_conversation and user_id = p_user;
  delete from conversation_members where conversation_id = p_conversation and user_id = p_user;
end $$;

-- Also of people who only comment.
create function ban_member(p_conversation uuid, p_user uuid, p_until timestamptz default null, p_reason text default null,
  p_wipe boolean default false) returns void language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  perform app.need(p_user <> app.me(), 'ban_self');
  perform app.need(exists (select from app.people where id = p_user), 'no_subject');
  perform app.at_the_door(p_conversation, p_user);
  perform app.need((app.member_to_change(p_conversation, p_user)).role is distinct from 'owner', 'ban_owner');
  perform app.need(p_until is null or (p_until > app.now() and isfinite(p_until)), 'ban_past');
  insert into app.bans values (p_conversation, p_user, p_until, left(app.trim(p_reason), 300))
  on conflict (conversation_id, user_id) do update set until = excluded.until, reason = excluded.reason;
  delete from app.left_channels where conversation_id = p_conversation and user_id = p_user;
  delete from conversation_members where conversation_id = p_conversation and user_id = p_user;
  if p_wipe then
    -- What they are sending at this moment goes, too; whatever comes after it finds the ban.
    perform from messages where conversation_id = p_conversation and sender_id = p_user and deleted_at is null for no key update;
    perform from conversations where id = p_conversation for no key update;
    perform app.erase(array(select id from messages
      where conversation_id = p_conversation and sender_id = p_user and deleted_at is null and message_type <> 'system'
        -- Of a history that they brought along only their own words are theirs.
        and (imported_from is null or imported_as = p_user)));
    delete from post_comments c using messages m
    where m.id = c.message_id and m.conversation_id = p_conversation and c.author_id = p_user;
  end if;
end $$;

create function unban_member(p_conversation uuid, p_user uuid) returns void language plpgsql security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  delete from app.bans where conversation_id = p_conversation and user_id = p_user;
end $$;

create function list_bans(p_conversation uuid) returns table (
  id uuid, velmo_id text, display_name text, avatar_color text, avatar_path text, decoration text, until timestamptz, reason text
) language plpgsql stable security definer as $$ begin
  perform app.need(app.has_right(p_conversation, 'members'), 'not_admin');
  return query
  select p.id, p.velmo_id, p.display_name, p.avatar_color, p.avatar_path, p.decoration, b.until, coalesce(b.reason, '')
  from app.bans b join app.people p on p.id = b.user_id
  where b.conversation_id = p_conversation and (b.until is null or b.until > app.now())
  order by lower(p.display_name) collate "und-x-icu", p.id;
end $$;

-- Face and address --------------------------------------------------------------------------------------

-- Whose "18+" was decided by staff.
create table app.fixed_ratings (conversation_id uuid primary key references conversations on delete cascade);

-- What is set as a table row; the row rule has asked for the right.
grant update (title, description, decoration, adult, is_public) on conversations to authenticated;

create function app.take_settings() returns trigger language plpgsql security definer as $$ begin
  new.title := app.trim(new.title);
  new.description := left(app.trim(new.description), 300);
  perform app.need(new.title = old.title or app.good_title(new.title), 'bad_title');
  perform app.need(new.decoration is not distinct from old.decoration or app.may_wear(new.decoration), 'reward_orbit_locked');
  perform app.need(new.adult = old.adult or not exists (
    select from app.fixed_ratings where conversation_id = old.id), 'rating_locked');
  -- A channel's type goes with its address.
  perform app.need(new.is_public = old.is_public or old.kind = 'group', 'update_app');
  return new;
end $$;
create trigger take_settings before update on conversations for each row
  when (current_user = 'authenticated') execute function app.take_settings();

create function app.give_handle(conversation uuid, wanted text) returns text language plpgsql as $$ begin
  perform app.need(app.good_id(wanted), 'bad_handle');
  update conversations set handle = wanted where id = conversation;
  return wanted;
exception when unique_violation then
  perform app.need(false, 'handle_taken');
end $$;

create function app.place_to_run(conversation uuid) returns conversations language plpgsql stable as $$
declare place conversations;
begin
  select * into place from conversations where id = conversation and id in (select app.my_conversations());
  perform app.need(place.kind is distinct from 'dm', 'dm_handle');
  perform app.need(app.has_right(conversation, 'info'), 'not_admin');
  return place;
end $$;

create function set_conversation_handle(p_conversation uuid, p_handle text) returns text language plpgsql security definer as $$
declare place constant conversations := app.place_to_run(p_conversation);
begin
  perform app.need(place.kind = 'group' or place.is_public, 'private_no_handle');
  return app.give_handle(place.id, app.clean_id(p_handle));
end $$;

-- Answers the address of what is open now, and to those who may invite the standing link's token of what is closed.
create function set_conversation_privacy(p_conversation uuid, p_public boolean, p_handle text default null) returns text
language plpgsql security definer as $$
declare
  place constant conversations := app.place_to_run(p_conversation);
  wanted constant text := coalesce(nullif(app.clean_id(p_handle), ''), place.handle);
begin
  perform app.need(place.kind = 'group' or exists (select from conversation_members
    where conversation_id = place.id and user_id = app.me() and role = 'owner'), 'not_owner');
  if p_public then
    perform app.need(wanted is not null, 'need_handle');
    perform app.give_handle(place.id, wanted);
    update conversations set is_public = true where id = place.id;
    return wanted;
  end if;
  update conversations set is_public = false, handle = case kind when 'group' then handle end where id = place.id;
  return case when app.has_right(place.id, 'invite') then (app.standing_invite(place.id)).token end;
end $$;
