-- What waits to be shown in a channel: posts that readers suggest, and posts that its admins have planned.

create table channel_suggestions (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  author_id uuid references app.people on delete set null,
  body text not null,
  items jsonb not null,
  -- One that is planned comes back when that post is cancelled.
  status text not null default 'pending' check (status in ('pending', 'scheduled')),
  created_at timestamptz not null default app.now()
);
create index on channel_suggestions (conversation_id, created_at);
create index on channel_suggestions using gin (items jsonb_path_ops);

create table scheduled_posts (
  id uuid primary key default gen_random_uuid(),
  conversation_id uuid not null references conversations on delete cascade,
  -- It goes out in the name of whoever set its time last.
  admin_id uuid references app.people on delete set null,
  body text not null,
  items jsonb not null,
  publish_at timestamptz not null,
  suggestion_id uuid references channel_suggestions on delete set null,
  credit_id uuid references app.people on delete set null,
  status text not null default 'pending' check (status = 'pending'),
  place bigint not null generated always as identity
);
create index on scheduled_posts (conversation_id, publish_at);
create index on scheduled_posts (publish_at);
create index on scheduled_posts (suggestion_id);
create index on scheduled_posts using gin (items jsonb_path_ops);

alter table channel_suggestions enable row level security;
create policy read on channel_suggestions for select
  using (author_id = app.me() or app.has_right(conversation_id, 'post'));
alter table scheduled_posts enable row level security;
create policy run on scheduled_posts for select using (app.has_right(conversation_id, 'post'));
grant select on channel_suggestions, scheduled_posts to authenticated;
grant update (suggestions_on) on conversations to authenticated;

-- Photos that wait --------------------------------------------------------------------------------------

create function app.holding(path text) returns jsonb language sql immutable as
$$ select jsonb_build_array(jsonb_build_object('path', app.whole_path(path))) $$;

create function app.waits(path text) returns boolean language sql stable as $$
  select exists (select from channel_suggestions where items @> app.holding(path))
    or exists (select from scheduled_posts where items @> app.holding(path))
    or exists (select from scheduled_messages where items @> app.holding(path))
$$;

-- Whoever decides on a post looks at its photos first.
create function app.may_see_waiting(path text) returns boolean language sql stable as $$
  select exists (select from channel_suggestions where items @> app.holding(path) and app.has_right(conversation_id, 'post'))
    or exists (select from scheduled_posts where items @> app.holding(path) and app.has_right(conversation_id, 'post'))
$$;

-- What nobody will send any more takes its photos with it.
create function app.free_photos() returns trigger language plpgsql security definer as $$ begin
  delete from app.stored_files f using jsonb_array_elements(old.items) i
  where f.bucket = 'attachments' and f.path in (i ->> 'path', (i ->> 'path') || '.p.jpg') and not app.in_use(f.bucket, f.path);
  return null;
end $$;
create trigger free_photos after delete on channel_suggestions for each row execute function app.free_photos();
create trigger free_photos after delete on scheduled_posts for each row execute function app.free_photos();

create function app.need_content(body text, items jsonb) returns void language plpgsql as $$ begin
  perform app.need(body <> '' or items <> '[]', 'VE041', 'VE041');
  perform app.need(app.units(body) <= 8000, 'body_too_long');
  perform app.need(jsonb_typeof(items) = 'array'
    and jsonb_array_length(items) <= case body when '' then 10 else 9 end, 'VE003', 'VE003');
end $$;

-- As they are kept: size and type are those of the stored file, whatever the sender says.
create function app.my_photos(folder text, items jsonb) returns jsonb language plpgsql as $$
declare mine jsonb;
begin
  select coalesce(jsonb_agg(jsonb_build_object('path', f.path, 'mime', f.mime, 'size', f.size,
    'width', (i ->> 'width')::int, 'height', (i ->> 'height')::int) order by n), '[]') into mine
  from (select i, n, row_number() over (partition by i ->> 'path') as time from jsonb_array_elements(items) with ordinality e(i, n)) e
  join app.stored_files f on f.bucket = 'attachments' and f.path = i ->> 'path'
  where time = 1 and f.owner_id = app.me() and starts_with(f.path, folder) and f.path not like '%.p.jpg'
    and f.mime like 'image/%' and not app.in_use(f.bucket, f.path);
  perform app.need(jsonb_array_length(mine) = jsonb_array_length(items), 'files_gone', 'VE004');
  return mine;
end $$;

-- Sent by the caller, as if written now: their rights are asked, and the photos become theirs.
create function app.send_waiting(conversation uuid, body text, items jsonb, answered uuid default null,
  quote text default null, topic uuid default null, credit text default null) returns void language plpgsql as $$
declare message uuid;
begin
  insert into messages (conversation_id, message_type, body, reply_to, reply_quote, topic_id, suggested_name)
  values (conversation, case items when '[]' then 'text' else 'image' end, body, answered, quote, topic, credit)
  returning id into message;
  update app.stored_files f set owner_id = app.me() from jsonb_array_elements(items) i
  where f.bucket = 'attachments' and f.path in (i ->> 'path', (i ->> 'path') || '.p.jpg');
  perform app.attach_album(message, items);
end $$;

create function app.need_time(at timestamptz, soonest interval) returns void language plpgsql as $$ begin
  perform app.need(at between app.now() + soonest and app.now() + interval '366 days', 'VE044', 'VE044');
end $$;

-- Posts say the Velmo ID of who suggested them: its next owner would stand there.
create function app.credit_anew(person uuid, handle text) returns void language sql as $$
  update messages set suggested_name = handle
  where suggested_name = app.velmo_id(person) and suggested_name is distinct from handle
$$;

-- Suggesting --------------------------------------------------------------------------------------------

create function app.may_suggest(channel uuid) returns boolean language sql stable as $$
  select exists (select from conversations c join conversation_members m on m.conversation_id = c.id
    where c.id = channel and c.kind = 'channel' and c.suggestions_on and m.user_id = app.me())
$$;

-- Where readers keep the photos of what they suggest.
create function app.suggestion_folder(channel uuid) returns text language sql stable as
$$ select channel || '/s/' || app.me() || '/' $$;

create function suggest_post(p_conversation uuid, p_body text, p_items jsonb default '[]') returns void
language plpgsql security definer as $$
declare body constant text := app.trim(coalesce(p_body, ''));
begin
  perform app.need_welcome(p_conversation);
  perform app.need(app.may_suggest(p_conversation), 'VE040', 'VE040');
  perform app.need_content(body, p_items);
  -- One after the other, or two at once would both be the fifth.
  perform from conversations where id = p_conversation for no key update;
  perform app.need(app.allowed('suggestions') > (select count(*) from channel_suggestions
    where conversation_id = p_conversation and author_id = app.me() and status = 'pending'), 'VE042', 'VE042');
  insert into channel_suggestions (conversation_id, author_id, body, items)
  values (p_conversation, app.me(), body, app.my_photos(app.suggestion_folder(p_conversation), p_items));
end $$;

-- Running the queue -------------------------------------------------------------------------------------

create function app.need_queue(channel uuid) returns void language plpgsql stable as $$ begin
  perform app.need(app.has_right(channel, 'post') and exists (
    select from conversations where id = channel and kind = 'channel'), 'not_admin');
end $$;

create function app.plan_post(channel uuid, body text, items jsonb, at timestamptz, suggestion uuid default null,
  credit uuid default null) returns void language plpgsql as $$ begin
  perform app.need_time(at, '60 seconds');
  perform from conversations where id = channel for no key update;
  perform app.need(app.allowed('planned') > (
    select count(*) from scheduled_posts where conversation_id = channel), 'VE045', 'VE045');
  insert into scheduled_posts (conversation_id, admin_id, body, items, publish_at, suggestion_id, credit_id)
  values (channel, app.me(), body, items, at, suggestion, credit);
end $$;

create function schedule_post(p_conversation uuid, p_body text, p_items jsonb, p_publish_at timestamptz) returns void
language plpgsql security definer as $$
declare body constant text := app.trim(coalesce(p_body, ''));
begin
  perform app.need_queue(p_conversation);
  perform app.need_content(body, p_items);
  perform app.plan_post(p_conversation, body, app.my_photos(p_conversation || '/', p_items), p_publish_at);
end $$;

create function app.velmo_id(person uuid) returns text language sql stable as
$$ select velmo_id from app.people where id = person $$;

-- Whoever decides second finds it gone.
create function decide_suggestion(p_id uuid, p_action text, p_credit boolean default true,
  p_publish_at timestamptz default null, p_body text default null) returns void language plpgsql security definer as $$
declare
  post channel_suggestions;
  credit uuid;
begin
  select * into post from channel_suggestions where id = p_id for update;
  perform app.need(post.status = 'pending', 'VE043', 'VE043');
  perform app.need_queue(post.conversation_id);
  perform app.need(p_action in ('publish', 'schedule', 'decline'), 'bad_action');
  if p_action <> 'decline' then
    post.body := app.trim(coalesce(p_body, post.body));
    credit := case when p_credit then post.author_id end;
    perform app.need_content(post.body, post.items);
  end if;
  if p_action = 'schedule' then
    perform app.plan_post(post.conversation_id, post.body, post.items, p_publish_at, post.id, credit);
    update channel_suggestions set status = 'scheduled' where id = post.id;
    return;
  end if;
  if p_action = 'publish' then
    perform app.send_waiting(post.conversation_id, post.body, post.items, credit => app.velmo_id(credit));
  end if;
  delete from channel_suggestions where id = post.id;
end $$;

create function app.publish(post scheduled_posts) returns void language plpgsql as $$ begin
  perform app.send_waiting(post.conversation_id, post.body, post.items, credit => app.velmo_id(post.credit_id));
  delete from scheduled_posts where id = post.id;
  delete from channel_suggestions where id = post.suggestion_id;
end $$;

create function manage_scheduled_post(p_id uuid, p_action text, p_publish_at timestamptz default null) returns void
language plpgsql security definer as $$
declare post scheduled_posts;
begin
  select * into post from scheduled_posts where id = p_id for update;
  perform app.need(found, 'VE043', 'VE043');
  perform app.need_queue(post.conversation_id);
  case p_action
    when 'now' then
      perform app.publish(post);
    when 'move' then
      perform app.need_time(p_publish_at, '60 seconds');
      update scheduled_posts set publish_at = p_publish_at, admin_id = app.me() where id = post.id;
    when 'cancel' then
      delete from scheduled_posts where id = post.id;
      update channel_suggestions set status = 'pending' where id = post.suggestion_id;
    else
      perform app.need(false, 'bad_action');
  end case;
end $$;
