-- Secret chats: the server passes sealed bodies and files between two devices, and keeps them until they were taken.

insert into app.limits values
  ('secret_chats', 20, '1 day'),
  -- Undelivered in a chat from one person.
  ('secret_mailbox', 1000, null),
  -- So many read marks and deletions beside them, and their letters.
  ('secret_marks', 1000, null),
  ('secret_mark_letters', 4194304, null),
  -- 20 MiB, and the seal of each piece of 64 KiB.
  ('secret_file_bytes', 20976640, null),
  ('secret_files', null, '30 days');

create function app.is_key(value text) returns boolean language sql immutable as
$$ select value ~ '^[A-Za-z0-9+/]{43}=$' $$;

create table secret_chats (
  id uuid primary key default gen_random_uuid(),
  initiator uuid references app.people on delete set null,
  peer uuid references app.people on delete set null,
  initiator_key text not null check (app.is_key(initiator_key)),
  peer_key text check (app.is_key(peer_key)),
  state text not null default 'requested' check (state in ('requested', 'active', 'closed')),
  created_at timestamptz not null default app.now(),
  closed_by uuid references app.people on delete set null
);
create index on secret_chats (initiator);
create index on secret_chats (peer);
alter table secret_chats enable row level security;
create policy both_read on secret_chats for select using (app.me() in (initiator, peer));
grant select on secret_chats to authenticated;
create trigger live after insert or update on secret_chats for each row execute function app.note_change();

create table secret_messages (
  id uuid primary key default gen_random_uuid(),
  chat_id uuid not null references secret_chats on delete cascade,
  sender uuid not null default app.me(),
  receiver uuid not null,
  -- A read mark may name thousands.
  body text not null check (length(body) <= 262144),
  silent boolean not null default false,
  created_at timestamptz not null default app.now()
);
create index on secret_messages (chat_id, created_at);
alter table secret_messages enable row level security;
create policy both_read on secret_messages for select using (app.me() in (sender, receiver));
create policy send on secret_messages for insert with check (sender = app.me());
create policy take on secret_messages for delete using (receiver = app.me());
grant select, delete, insert (chat_id, body, silent) on secret_messages to authenticated;
create trigger live after insert on secret_messages for each row execute function app.note_change();

-- A chat of mine that is open for writing; it can't be closed before this transaction ends.
create function app.my_secret_chat(chat uuid) returns secret_chats language plpgsql security definer as $$
declare mine secret_chats;
begin
  select * into mine from secret_chats
  where id = chat and state = 'active' and app.me() in (initiator, peer) for share;
  perform app.need(found, 'no_access');
  perform app.need(not app.blocked(mine.initiator, mine.peer), 'blocked');
  return mine;
end $$;

create function app.take_secret_message() returns trigger language plpgsql security definer as $$
declare
  chat secret_chats := app.my_secret_chat(new.chat_id);
  waiting int;
  letters bigint;
begin
  select count(*), coalesce(sum(octet_length(body)), 0) into waiting, letters
  from secret_messages where chat_id = chat.id and receiver <> app.me() and silent = new.silent;
  perform app.need(waiting < app.allowed(case when new.silent then 'secret_marks' else 'secret_mailbox' end)
    and (not new.silent or letters + octet_length(new.body) <= app.allowed('secret_mark_letters')), 'mailbox_full');
  new.receiver := case app.me() when chat.initiator then chat.peer else chat.initiator end;
  return new;
end $$;
create trigger take before insert on secret_messages for each row execute function app.take_secret_message();

create function start_secret_chat(p_peer uuid, p_key text) returns uuid language plpgsql security definer as $$
declare
  me constant uuid := app.me();
  chat uuid;
begin
  perform app.need(p_peer <> me, 'bad_peer');
  perform app.need(not exists (select from app.people where id in (p_peer, me) and is_bot), 'bots');
  perform app.need(not app.blocked(me, p_peer), 'blocked');
  perform app.need(exists (
    select from app.direct_chats where low = least(me, p_peer) and high = greatest(me, p_peer)
      and (not app.is_unasked(conversation_id, p_peer) or app.takes_from(p_peer, me))), 'no_dm', 'VE093');
  perform app.need(app.may_try('secret_chats', me::text), 'VE094', 'VE094');
  insert into secret_chats (initiator, peer, initiator_key) values (me, p_peer, p_key) returning id into chat;
  return chat;
end $$;

create function accept_secret_chat(p_chat uuid, p_key text) returns boolean language plpgsql security definer as $$ begin
  update secret_chats set peer_key = p_key, state = 'active'
  where id = p_chat and peer = app.me() and state = 'requested' and not app.blocked(initiator, peer);
  return found;
end $$;

create function close_secret_chat(p_chat uuid) returns void language sql security definer as $$
  update secret_chats set state = 'closed', closed_by = app.me()
  where id = p_chat and app.me() in (initiator, peer) and state <> 'closed'
$$;

create function app.empty_secret_chat() returns trigger language plpgsql security definer as $$ begin
  delete from secret_messages where chat_id = new.id;
  delete from app.stored_files where bucket = 'secret-files' and path like new.id || '/%';
  return null;
end $$;
create trigger empty after update on secret_chats for each row
  when (old.state <> 'closed' and new.state = 'closed') execute function app.empty_secret_chat();

-- The other person is told while the row still names them both.
create function app.close_secret_chats() returns trigger language plpgsql security definer as $$ begin
  update secret_chats set state = 'closed', closed_by = old.id where old.id in (initiator, peer) and state <> 'closed';
  delete from secret_chats where old.id in (initiator, peer) and (initiator is null or peer is null);
  return old;
end $$;
create trigger close_secret_chats before delete on app.people for each row execute function app.close_secret_chats();

-- Files --------------------------------------------------------------------------------------------------

create function app.need_secret_file(path text, size bigint) returns void language plpgsql as $$ begin
  perform app.need(path ~ '^[0-9a-f-]{36}/[0-9a-f]{32}$', 'no_access');
  perform app.my_secret_chat(app.uuid_or_null(split_part(path, '/', 1)));
  perform app.need(size <= app.allowed('secret_file_bytes'), 'too_large', '54000');
end $$;

create function app.in_my_secret_chat(path text) returns boolean language sql stable security definer as $$
  select exists (select from secret_chats
    where id = app.uuid_or_null(split_part(path, '/', 1)) and state = 'active' and app.me() in (initiator, peer))
$$;

create function app.readable_secret_files(paths text[]) returns setof app.stored_files
language sql stable security definer as $$
  select * from app.stored_files f
  where f.bucket = 'secret-files' and f.path = any (paths) and app.in_my_secret_chat(f.path)
$$;
grant execute on function app.readable_secret_files(text[]) to authenticated;
