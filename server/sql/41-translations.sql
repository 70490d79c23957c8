-- What messages say in other languages; only the server writes here.

create table message_translations (
  message_id uuid not null references messages on delete cascade,
  language text not null,
  body text not null,
  primary key (message_id, language)
);
alter table message_translations enable row level security;
create policy as_the_message on message_translations for select using (
  exists (select from messages m where m.id = message_id)
);
grant select on message_translations to authenticated;
create trigger live after insert on message_translations for each row execute function app.note_change();

-- Before the new words are heard of, or the old ones would return under them.
create function app.drop_translations() returns trigger language plpgsql security definer as $$ begin
  delete from message_translations where message_id = new.id;
  return new;
end $$;
create trigger drop_translations before update of body on messages
  for each row when (old.body is distinct from new.body) execute function app.drop_translations();
