-- Comments under the posts of a channel, their reactions, and who has seen a post.

create table post_comments (
  id uuid primary key default gen_random_uuid(),
  message_id uuid not null references messages on delete cascade,
  author_id uuid default app.me() references app.people on delete set null,
  body text not null default '',
  sticker text check (app.units(sticker) <= 200),
  created_at timestamptz not null default app.now(),
  edited_at timestamptz,
  -- No foreign key: an answer whose comment was deleted would count as one to the post.
  reply_to uuid,
  reply_quote text
);
create index on post_comments (message_id, created_at);
create index on post_comments (author_id, created_at);

create function app.erase_comments(ids uuid[]) returns void language sql as
$$ delete from post_comments where message_id = any (ids) $$;

create table comment_reactions (
  comment_id uuid not null references post_comments on delete cascade,
  message_id uuid not null,
  user_id uuid not null default app.me() references app.people on delete cascade,
  emoji text not null check (app.is_emoji(emoji)),
  created_at timestamptz not null default app.now(),
  primary key (comment_id, user_id, emoji)
);
create index on comment_reactions (message_id);

create function app.open_for_comments(message uuid) returns boolean language sql stable security definer as $$
  select exists (
    select from messages m join conversations c on c.id = m.conversation_id
    where m.id = message and c.kind = 'channel' and not c.comments_off and not m.comments_off)
$$;
create function app.my_post(message uuid) returns boolean language sql stable security definer as $$
  select exists (
    select from messages m where m.id = message and m.conversation_id in (select app.my_conversations()))
$$;
create function app.may_remove_comments(message uuid) returns boolean language sql stable security definer as
$$ select app.has_right(conversation_id, 'delete') from messages where id = message $$;
grant execute on function app.open_for_comments(uuid), app.my_post(uuid), app.may_remove_comments(uuid) to authenticated;

alter table post_comments enable row level security;
create policy as_the_post on post_comments for select using (app.my_post(message_id));
create policy write on post_comments for insert with check (author_id = app.me() and app.open_for_comments(message_id));
create policy edit on post_comments for update using (author_id = app.me());
create policy remove on post_comments for delete
  using (app.my_post(message_id) and (author_id = app.me() or app.may_remove_comments(message_id)));
grant select, insert, update (body), delete on post_comments to authenticated;

alter table comment_reactions enable row level security;
create policy as_the_post on comment_reactions for select using (app.my_post(message_id));
create policy react on comment_reactions for insert with check (user_id = app.me());
create policy take_back on comment_reactions for delete using (user_id = app.me() and app.my_post(message_id));
grant select, insert, delete on comment_reactions to authenticated;

create trigger live after insert or update or delete on post_comments for each row execute function app.note_change();
create trigger live after insert or delete on comment_reactions for each row execute function app.note_change();

create function app.take_comment() returns trigger language plpgsql security definer as $$
declare
  post messages;
  answered text;
begin
  if tg_op = 'UPDATE' then
    new.body := app.trim(new.body);
    if new.body = old.body then return new; end if;
    perform app.need_part((app.my_message(new.message_id)).conversation_id);
    perform app.need(old.created_at > app.now() - interval '10 minutes', 'comment_edit_window');
    new.edited_at := app.now();
  else
    perform app.at_the_door((select conversation_id from messages where id = new.message_id), app.me());
    post := app.message_to_change(new.message_id);
    perform app.need_part(post.conversation_id);
    perform app.need((select kind from conversations where id = post.conversation_id) = 'channel', 'no_subject');
    -- The row rule refuses with the code that the screen tests for.
    if not app.open_for_comments(post.id) then return new; end if;
    new.body := app.trim(new.body);
    new.created_at := app.now();
    new.edited_at := null;
    perform app.need(app.allowed('comments') > (
      select count(*) from post_comments where author_id = new.author_id and created_at > app.since('comments')
        and created_at <= app.now()), 'comment_flood');
    -- Without an answered comment the quote is the post's.
    if new.reply_to is null then
      answered := case when post.message_type not in ('sticker', 'poll', 'system') then post.body end;
    else
      select id, body into new.reply_to, answered from post_comments where id = new.reply_to and message_id = post.id;
    end if;
    new.reply_quote := nullif(app.trim(new.reply_quote), '');
    if (position(new.reply_quote in answered) > 0 and app.units(new.reply_quote) <= 1024) is not true then
      new.reply_quote := null;
    end if;
  end if;
  perform app.need(new.body <> '' or new.sticker is not null, 'empty');
  perform app.need(app.units(new.body) <= app.allowed('comment_units'), 'body_too_long');
  return new;
end $$;
create trigger take before insert or update on post_comments for each row execute function app.take_comment();

create function app.count_comments() returns trigger language plpgsql security definer as $$ begin
  update messages set comments_count = comments_count + case tg_op when 'INSERT' then 1 else -1 end
  where id = case tg_op when 'INSERT' then new.message_id else old.message_id end and deleted_at is null;
  return null;
end $$;
create trigger count_comments after insert or delete on post_comments for each row execute function app.count_comments();

-- What answers have quoted would outlive it.
create function app.drop_comment_quotes() returns trigger language plpgsql security definer as $$ begin
  update post_comments c set reply_quote = null from went
  where c.message_id = went.message_id and c.reply_to = went.id and c.reply_quote is not null;
  return null;
end $$;
create trigger drop_quotes after delete on post_comments referencing old table as went
  for each statement execute function app.drop_comment_quotes();

create function app.take_comment_reaction() returns trigger language plpgsql security definer as $$ begin
  select message_id into new.message_id from post_comments where id = new.comment_id;
  perform app.need_part((app.message_to_change(new.message_id)).conversation_id);
  new.created_at := app.now();
  return new;
end $$;
create trigger take before insert on comment_reactions for each row execute function app.take_comment_reaction();

create function set_post_comments(p_message uuid, p_off boolean) returns void language plpgsql security definer as $$
declare post messages := app.message_to_change(p_message);
begin
  perform app.need(post.sender_id = app.me() or app.has_right(post.conversation_id, 'edit'), 'not_admin');
  perform app.need_voice(post.conversation_id);
  update messages set comments_off = p_off where id = post.id;
end $$;

-- One view for each person.
create table app.views (
  message_id uuid not null references messages on delete cascade,
  user_id uuid not null references app.people on delete cascade,
  seen_at timestamptz not null default app.now(),
  primary key (message_id, user_id)
);
create index on app.views (message_id, seen_at);

-- Those that `message_stats` doesn't count yet: a number that each reader raises keeps all others waiting.
create table app.new_views (message_id uuid not null);
create index on app.new_views (message_id);

create function app.add_up_views() returns void language sql as $$
  with gone as (delete from app.new_views returning message_id)
  insert into message_stats as s (message_id, views)
  select m.id, count(*) from gone join messages m on m.id = gone.message_id group by 1 order by 1
  on conflict (message_id) do update set views = s.views + excluded.views
$$;

create function app.views_of(post uuid) returns int language sql stable as $$
  select (coalesce((select views from message_stats where message_id = post), 0)
    + (select count(*) from app.new_views where message_id = post))::int
$$;

create function see_posts(p_messages uuid[]) returns table (post uuid, seen int) language plpgsql security definer as $$
declare posts constant uuid[] := array(
  select m.id from app.shown_messages m join conversations c on c.id = m.conversation_id
  where m.id = any (p_messages[1:300]) and (c.kind = 'channel' or (c.kind = 'group' and c.is_public))
    and app.may_read(c) order by m.id);
begin
  with seen as (
    insert into app.views select p, app.me() from unnest(posts) p on conflict do nothing returning message_id
  )
  insert into app.new_views select message_id from seen;
  return query select p, app.views_of(p) from unnest(posts) p;
end $$;
