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

-- Texts that the server translates by itself, and from when on: whoever writes often corrects a word first.
create table app.to_translate (
  message_id uuid primary key references messages on delete cascade,
  due timestamptz not null
);
create index on app.to_translate (due);

create function app.erase_to_translate(ids uuid[]) returns void language sql as
$$ delete from app.to_translate where message_id = any (ids) $$;

create function app.queue_translation() returns trigger language plpgsql security definer as $$ begin
  insert into app.to_translate
  select new.id, app.now() + interval '5 seconds' from conversations c
  where c.id = new.conversation_id and (c.kind = 'channel' or (c.kind = 'group' and c.translate))
  on conflict (message_id) do update set due = excluded.due;
  return null;
end $$;
create trigger queue_translation after insert or update of body on messages for each row
  when (new.body <> '' and new.message_type not in ('sticker', 'system', 'poll') and not new.view_once
    and new.imported_from is null)
  execute function app.queue_translation();

-- `language`: what the channel says it is written in.
create function app.due_translations() returns table (id uuid, body text, due timestamptz, language text)
language sql stable as $$
  select m.id, m.body, t.due, c.language
  from app.to_translate t join messages m on m.id = t.message_id join conversations c on c.id = m.conversation_id
  where t.due <= app.now() and m.body <> '' order by t.due limit 20
$$;

-- `texts`: by language. Those of words that were edited meanwhile are of no use; the new ones wait for their own turn.
create function app.keep_translations(message uuid, was text, waited timestamptz, texts jsonb) returns void
language plpgsql as $$ begin
  perform from messages m where m.id = message and m.body = was for no key update;
  if found then
    insert into message_translations select message, t.key, t.value from jsonb_each_text(texts) t
    on conflict do nothing;
  end if;
  delete from app.to_translate where message_id = message and due = waited;
end $$;

-- A text that the service can't take goes behind the others, the older the further.
create function app.put_off_translation(message uuid, waited timestamptz) returns void language sql as $$
  update app.to_translate t set due = app.now() + least(greatest(app.now() - m.created_at, '1 minute'), '1 hour')
  from messages m where m.id = t.message_id and m.id = message and t.due = waited
$$;
