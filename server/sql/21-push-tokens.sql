-- Where a device gets its notifications. A registration ends with the session that made it.
create table push_tokens (
  token text primary key check (app.units(token) between 1 and 4096),
  user_id uuid not null default app.me() references app.people on delete cascade,
  session_id uuid not null default app.my_session() references app.sessions on delete cascade,
  platform text not null check (app.units(platform) <= 32),
  language text not null default 'en' check (app.units(language) <= 32),
  store text check (app.units(store) <= 32),
  native_call_ui boolean not null default false,
  sound text check (app.units(sound) <= 64),
  hide_preview boolean not null default false,
  updated_at timestamptz not null default app.now()
);
create index on push_tokens (user_id);
create index on push_tokens (session_id);
alter table push_tokens enable row level security;
create policy mine on push_tokens using (user_id = app.me());
grant select, insert, update, delete on push_tokens to authenticated;

create function app.claim_in_session() returns trigger language plpgsql as $$ begin
  new.session_id := app.my_session();
  return new;
end $$;
create trigger claim_in_session before insert or update on push_tokens
  for each row execute function app.claim_in_session();

-- A session is one device, which has a few: the oldest are dead.
create function app.drop_push_tokens() returns trigger language plpgsql security definer as $$ begin
  delete from push_tokens where token in (
    select token from push_tokens where session_id = app.my_session() order by updated_at desc, token offset 20);
  return null;
end $$;
create trigger drop_oldest after insert on push_tokens for each statement execute function app.drop_push_tokens();

-- A device has one person at a time: the last one who signed in there.
create function claim_push_token(p_token text, p_platform text, p_language text, p_store text,
  p_native_call_ui boolean, p_sound text, p_hide_preview boolean default false)
returns void language plpgsql security definer as $$ begin
  perform app.need(app.units(p_token) between 1 and 4096, 'bad_push_token');
  insert into push_tokens (token, platform, language, store, native_call_ui, sound, hide_preview)
  values (p_token, p_platform, p_language, p_store, p_native_call_ui, p_sound, p_hide_preview)
  on conflict (token) do update set user_id = app.me(), platform = excluded.platform, language = excluded.language,
    store = excluded.store, native_call_ui = excluded.native_call_ui, sound = excluded.sound,
    hide_preview = excluded.hide_preview, updated_at = app.now();
end $$;

-- The registrations named in the argument are kept. Whoever has another device could sign in again with a passkey
-- that it holds, so those go too.
create function revoke_other_devices(p_keep_tokens text[] default '{}') returns int language sql security definer as $$
  -- Whoever is signing in or making a passkey at this moment comes before this, or not at all.
  select from app.people where id = app.me() for no key update;
  update push_tokens set updated_at = app.now() where user_id = app.me() and token = any(p_keep_tokens);
  delete from push_tokens where user_id = app.me() and token <> all(coalesce(p_keep_tokens, '{}'));
  delete from app.passkeys where user_id = app.me();
  with gone as (delete from app.sessions where user_id = app.me() and id <> app.my_session() returning 1)
  select count(*)::int from gone
$$;
