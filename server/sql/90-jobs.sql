-- Files that nothing uses. It looks at every stored file: each second would be too often.
create table app.swept as select '-infinity'::timestamptz as at;

create function app.sweep() returns void language plpgsql as $$ begin
  update app.swept set at = app.now() where at < app.now() - interval '5 minutes';
  if not found then return; end if;
  delete from app.service_files f where created_at < app.now() - interval '2 days'
    and not exists (select from message_attachments a
      where a.storage_path = 'srv/' || f.id || '.' || f.ext or a.poster_path = 'srv/' || f.id || '.' || f.ext)
    and not exists (select from app.kept_attachments a
      where 'srv/' || f.id || '.' || f.ext in (a.storage_path, a.poster_path));
  -- A page that was closed between its photos and their message removes none of them.
  delete from app.stored_files where bucket in ('attachments', 'stories', 'velmo-avatars') and created_at < app.now() - interval '2 days'
    and not app.in_use(bucket, path);
  delete from app.stored_files where bucket in ('stickers', 'gifs', 'link-pictures') and created_at < app.now() - interval '1 day'
    and not app.in_use(bucket, path);
end $$;

-- What falls due by itself; the gateway runs this every second and after the clock was moved.
create function app.tick() returns void language plpgsql as $$ begin
  -- An imported history runs out in one moment.
  perform app.erase(array(
    select id from messages where expires_at <= app.now() and deleted_at is null order by expires_at limit 1000));
  perform app.end_left_calls(), app.add_up_views();
  update app.last_tick set at = app.now() where exists (select from app.call_seats);
  delete from app.service_files where ready_at is null and arrived_at < app.since('unfinished_uploads');
  perform app.sweep();
  delete from stories where created_at <= app.since('stories');
  delete from app.stored_files where bucket = 'secret-files' and created_at < app.since('secret_files');
  perform app.tidy_moderation();
  delete from app.tries where at < app.now() - interval '1 day';
  delete from app.left_channels where left_at < app.since('undo');
  perform app.tidy_bots();
  delete from app.passkey_challenges where ends_at < app.now() - interval '1 hour';
end $$;

-- Locked, as they may be leaving at this moment.
create function app.heir_of(place uuid, owner uuid) returns uuid language plpgsql as $$
declare heir uuid;
begin
  loop
    select user_id into heir from conversation_members m
    join conversations c on c.id = m.conversation_id join app.people p on p.id = m.user_id and not p.is_bot
    where c.id = place and user_id <> owner and (c.kind = 'group' or role = 'admin') order by role, user_id limit 1;
    exit when heir is null;
    perform from conversation_members where conversation_id = place and user_id = heir for update;
    exit when found;
  end loop;
  return heir;
end $$;

-- The account goes; its messages stay without a sender, and direct chats stay with the other person.
create function app.delete_account(person uuid) returns void language plpgsql as $$
declare
  place uuid;
  heir uuid;
begin
  perform app.credit_anew(person, null);
  -- Somebody else's heir at this moment has an heir of their own.
  perform from conversation_members where user_id = person for update;
  -- A group needs somebody who can run it.
  for place in select conversation_id from conversation_members where user_id = person and role = 'owner' loop
    heir := app.heir_of(place, person);
    update conversation_members set role = 'owner', rights = null where conversation_id = place and user_id = heir;
  end loop;
  delete from app.avatars where user_id = person;
  delete from app.stored_files where owner_id = person and not app.in_use(bucket, path);
  delete from app.people where id = person;
  delete from conversations c where not exists (select from conversation_members where conversation_id = c.id);
end $$;
