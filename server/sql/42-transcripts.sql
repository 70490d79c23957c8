-- What is said in voice messages, once somebody has asked for it.

create table app.transcripts (
  message_id uuid primary key references messages on delete cascade,
  text text not null,
  language text
);

create function app.erase_transcripts(ids uuid[]) returns void language sql as
$$ delete from app.transcripts where message_id = any (ids) $$;

create function app.keep_transcript(message uuid, words text, spoken text) returns void language plpgsql as $$ begin
  perform from messages m where m.id = message and m.deleted_at is null for key share;
  if found then
    insert into app.transcripts values (message, words, spoken) on conflict do nothing;
  end if;
end $$;
