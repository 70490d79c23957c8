-- Calls: who rings in which chat. Members only start them; functions change them.

insert into app.limits values ('calls', 10, '1 minute');

create table call_sessions (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  started_by uuid default app.me() references app.people on delete set null,
  video boolean not null default false,
  status text not null default 'active' check (status in ('active', 'ended', 'missed', 'declined')),
  created_at timestamptz not null,
  key_envelopes jsonb,
  answered_device text
);
create index on call_sessions (conversation_id, created_at);
alter table call_sessions enable row level security;
create policy members_read on call_sessions for select using (conversation_id in (select app.my_conversations()));
create policy start on call_sessions for insert with check (started_by = app.me() and status = 'active');
grant select, insert on call_sessions to authenticated;
create trigger live after insert or update on call_sessions for each row execute function app.note_change();

create function app.take_call() returns trigger language plpgsql security definer as $$ begin
  perform app.need_voice(new.conversation_id);
  perform app.need((select kind <> 'channel' from conversations where id = new.conversation_id), 'cannot_post');
  perform app.need(app.may_try('calls', app.me()::text), 'too_many_calls');
  new.created_at := app.now();
  new.answered_device := null;
  return new;
end $$;
create trigger take before insert on call_sessions for each row execute function app.take_call();
