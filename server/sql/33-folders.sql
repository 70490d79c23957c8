-- Folders of the chat list. Chats that one has left stay named in them.

insert into app.limits values ('folders', 10, null);

create table chat_folders (
  id uuid primary key default gen_random_uuid(),
  owner_id uuid not null default app.me() references app.people on delete cascade,
  title text not null check (app.units(title) <= 32),
  position int not null,
  kinds text[] not null default '{}' check (kinds <@ array['dm', 'group', 'channel']),
  conversation_ids uuid[] not null default '{}' check (cardinality(conversation_ids) <= 300),
  created_at timestamptz not null default app.now()
);
create index on chat_folders (owner_id);
alter table chat_folders enable row level security;
create policy mine on chat_folders using (owner_id = app.me());
grant select, insert, update, delete on chat_folders to authenticated;

create function app.take_folder() returns trigger language plpgsql security definer as $$ begin
  new.title := app.trim(new.title);
  perform app.need(new.title <> '', 'empty');
  -- Whatever is written twice: three are all there are.
  if cardinality(new.kinds) > 3 then new.kinds := array(select distinct unnest(new.kinds)); end if;
  if tg_op = 'UPDATE' then return new; end if;
  -- Two inserts at a time would each count the other out.
  perform from app.people where id = app.me() for no key update;
  perform app.need(app.allowed('folders') > (
    select count(*) from chat_folders where owner_id = app.me()), 'VE059', 'VE059');
  new.position := coalesce(new.position, (
    select max(position) + 1 from chat_folders where owner_id = app.me()), 0);
  return new;
end $$;
create trigger take before insert or update on chat_folders for each row execute function app.take_folder();
