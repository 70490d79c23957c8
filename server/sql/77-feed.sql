-- The feed: which channels are in it, and their posts as everybody reads them.

create table app.admissions (
  conversation_id uuid primary key references conversations on delete cascade,
  status text not null default 'none' check (status in ('none', 'pending', 'approved', 'rejected', 'blocked')),
  -- What staff give back when they lift the block.
  before_block text,
  -- One of the maker's own channels.
  official boolean not null default false,
  reason text,
  retry_after timestamptz
);

create function verified_conversations() returns setof uuid language sql stable security definer as $$
  select a.conversation_id from app.admissions a join conversations c on c.id = a.conversation_id
  where a.official and app.may_read(c)
$$;

-- Channels that a person doesn't want in their feed.
create table feed_hidden (
  user_id uuid not null default app.me() references app.people on delete cascade,
  conversation_id uuid not null references conversations on delete cascade,
  created_at timestamptz not null default app.now(),
  primary key (user_id, conversation_id)
);
alter table feed_hidden enable row level security;
create policy mine on feed_hidden using (user_id = app.me());
grant select, insert, update, delete on feed_hidden to authenticated;

create function app.feed_channels() returns setof conversations language sql stable as $$
  select c.* from conversations c join app.admissions a on a.conversation_id = c.id
  where a.status = 'approved' and c.in_feed and c.is_public and c.handle is not null and not c.adult and app.may_read(c)
    and (a.official or c.id not in (select channel from app.strikes() where posts >= 3))
    and not exists (select from feed_hidden h where h.conversation_id = c.id and h.user_id = app.me())
$$;

create function featured_channels() returns setof app.channel_cards language sql stable security definer as $$
  select * from app.channel_cards where id in (select id from app.feed_channels()) order by subscribers desc, handle limit 10
$$;

create function hidden_feed_channels() returns setof app.channel_cards language sql stable security definer as $$
  select card.* from feed_hidden h join app.channel_cards card on card.id = h.conversation_id
  where h.user_id = app.me() and card.is_public order by h.created_at
$$;

-- Posts -------------------------------------------------------------------------------------------------

-- By the first letters that tell one, for channels that don't say their language.
create function app.guess_language(words text) returns text language sql immutable as $$
  select case
    when words ~ '[ӘәҒғҚқҢңӨөҰұҮүҺһІі]' then 'kk'
    when words ~ '[ҲҳҶҷӢӣӮӯ]' then 'tg'
    when words ~ '[А-яЁё]' then 'ru'
    when words ~ '[\u0600-\u06ff]' then 'ar'
    else 'en' end
$$;

-- The newest of a channel; in one language alone, or in all. What has no words is in that of the channel's name.
create function app.newest_posts(channel conversations, most int, language text default null)
returns table (id uuid, created_at timestamptz) language sql stable as $$
  select m.id, m.created_at from app.shown_messages m
  where m.conversation_id = channel.id and m.message_type <> 'system'
    and (newest_posts.language is null or channel.language is null or channel.language = newest_posts.language)
    and (newest_posts.language is null or channel.language is not null or newest_posts.language =
      app.guess_language(case when m.message_type = 'sticker' or app.trim(m.body) = '' then channel.title else m.body end))
  order by m.created_at desc limit most
$$;

create type app.feed_post as (message_id uuid, conversation_id uuid, handle text, title text, avatar_path text,
  subscribers int, joined boolean, body text, message_type text, created_at timestamptz, views int, photos text[],
  translation text, badge text, forward_comment text, forwarded_name text, stickers text[], video_poster text,
  video_duration_ms int, likes int, liked boolean, comments int, reposts int, top_reply jsonb, repliers jsonb, protected boolean);

-- Only the first answers to a post count as its comments; the first three are named.
create function app.show_posts(posts uuid[], language text) returns setof app.feed_post language sql stable as $$
  -- Subscribers are counted once a channel, not once a post.
  with channels as materialized (
    select * from app.channel_cards where id in (select conversation_id from messages where id = any (posts))
  )
  select m.id, c.id, c.handle, c.title, c.avatar_path, c.subscribers, c.joined, m.body, m.message_type, m.created_at,
    app.views_of(m.id),
    array(select a.storage_path from message_attachments a
      where a.message_id = m.id and a.mime_type like 'image/%' and a.storage_path not like 'srv/%' order by a.position),
    (select t.body from message_translations t where t.message_id = m.id and t.language = show_posts.language),
    place.badge, m.forward_comment,
    coalesce(m.forwarded_name, (select p.display_name from app.people p where p.id = m.forwarded_from)),
    m.stickers, film.poster_path, film.duration_ms,
    (select count(*)::int from message_reactions r where r.message_id = m.id),
    exists (select from message_reactions r where r.message_id = m.id and r.user_id = app.me() and r.emoji = '❤️'),
    case when not talk.off then (select count(*)::int from post_comments where message_id = m.id and reply_to is null) end,
    (select count(*)::int from app.forward_links l join messages copy on copy.id = l.message_id
      where l.post_id = m.id and copy.deleted_at is null),
    talk.first -> 0, nullif(talk.first - 0, '[]'), place.protected
  from messages m
  join conversations place on place.id = m.conversation_id
  join channels c on c.id = m.conversation_id
  left join lateral (
    select a.poster_path, a.duration_ms from message_attachments a
    where a.message_id = m.id and a.mime_type like 'video/%' order by a.position limit 1) film on true
  cross join lateral (
    select place.comments_off or m.comments_off as off, (
      select jsonb_agg(answer order by created_at) from (
        select a.id, a.author_id, p.display_name as name, p.avatar_path, p.avatar_color, a.body, a.created_at
        from post_comments a left join app.people p on p.id = a.author_id
        where a.message_id = m.id and a.reply_to is null and not place.comments_off and not m.comments_off
        order by a.created_at limit 3) answer) as first) talk
  where m.id = any (posts) order by m.created_at desc
$$;

-- Half of the places are kept for channels that the caller follows: who follows quiet ones would find nothing of them.
-- As many posts as there are places come from no more channels than that: those with the newest ones.
create function browse_feed(p_limit int default 40, p_language text default null, p_feed text default null)
returns setof app.feed_post language plpgsql stable security definer as $$
declare
  most constant int := least(greatest(p_limit, 0), 40);
  wanted constant text := nullif(p_feed, 'all');
begin
  return query select * from app.show_posts(array(
    select id from (
      select post.id, post.created_at, mine and coalesce(p_feed, 'all') = 'all' as followed,
        row_number() over (partition by mine order by post.created_at desc) as place
      from (
        select channel, mine, row_number() over (partition by mine order by last.created_at desc) as rank
        from (select feed as channel, feed.id in (select app.my_conversations()) as mine from app.feed_channels() feed) known
        cross join lateral app.newest_posts(channel, 1, wanted) last
      ) lively
      cross join lateral app.newest_posts(channel, most, wanted) post
      where rank <= most
    ) found order by followed and place <= most / 2 desc, created_at desc limit most
  ), p_language);
end $$;

create function channel_preview(p_handle text, p_language text, p_limit int default 20)
returns setof app.feed_post language sql stable security definer as $$
  select * from app.show_posts(array(
    select post.id from conversations c cross join lateral app.newest_posts(c, least(greatest(p_limit, 0), 20)) post
    where c.handle = app.clean_id(p_handle) and c.kind = 'channel' and c.is_public and app.may_read(c)
  ), p_language)
$$;

create function feed_react(p_message uuid, p_on boolean) returns void language plpgsql security definer as $$
declare post messages;
begin
  perform from messages where id = p_message for no key update;
  select m.* into post from app.shown_messages m join conversations c on c.id = m.conversation_id
  where m.id = p_message and m.message_type <> 'system' and c.kind = 'channel' and app.may_read(c);
  perform app.need(found, 'no_subject');
  if p_on then
    perform app.need(not app.is_frozen(post.conversation_id), 'cannot_post');
    insert into message_reactions (message_id, emoji, conversation_id) values (post.id, '❤️', post.conversation_id)
    on conflict do nothing;
  else
    delete from message_reactions where message_id = post.id and user_id = app.me() and emoji = '❤️';
  end if;
end $$;

-- Admission ---------------------------------------------------------------------------------------------

create function app.feed_checklist(channel conversations) returns json language sql stable as $$
  select json_build_object('posts', count(*), 'need_posts', 10,
    'days', coalesce(extract(day from app.now() - min(created_at)), 0), 'need_days', 7,
    'has_description', coalesce(app.trim(channel.description), '') <> '', 'has_avatar', channel.avatar_path is not null)
  from messages where conversation_id = channel.id and deleted_at is null and message_type <> 'system'
$$;

create function app.ready_for_feed(channel conversations) returns boolean language sql stable as $$
  select channel.is_public and (list ->> 'posts')::int >= (list ->> 'need_posts')::int
    and (list ->> 'days')::int >= (list ->> 'need_days')::int
    and (list ->> 'has_description')::boolean and (list ->> 'has_avatar')::boolean
  from app.feed_checklist(channel) list
$$;

create function app.feed_state(channel conversations) returns json language sql stable as $$
  select json_build_object('status', coalesce(a.status, 'none'), 'official', coalesce(a.official, false),
    'in_feed', channel.in_feed, 'reason', a.reason, 'retry_after', a.retry_after,
    'strikes', coalesce((select posts from app.strikes() s where s.channel = feed_state.channel.id), 0),
    'checklist', app.feed_checklist(channel))
  from (select) one left join app.admissions a on a.conversation_id = channel.id
$$;

create function channel_feed_state(p_conversation uuid) returns json language sql stable security definer as
$$ select app.feed_state(app.my_channel(p_conversation)) $$;

create function request_channel_feed(p_conversation uuid) returns json language plpgsql security definer as $$
declare
  channel conversations := app.my_channel(p_conversation);
  admission app.admissions;
begin
  perform app.need(channel.is_public, 'feed_not_public');
  insert into app.admissions (conversation_id) values (channel.id) on conflict do nothing;
  select * into admission from app.admissions where conversation_id = channel.id;
  perform app.need(admission.status <> 'blocked', 'feed_blocked');
  if admission.status in ('none', 'rejected') then
    perform app.need(admission.retry_after is null or admission.retry_after <= app.now(), 'feed_retry_later');
    perform app.need(app.ready_for_feed(channel), 'feed_requirements');
    update app.admissions set status = 'pending', reason = null, retry_after = null where conversation_id = channel.id;
  end if;
  update conversations set in_feed = true where id = channel.id returning * into channel;
  return app.feed_state(channel);
end $$;

create function set_channel_in_feed(p_conversation uuid, p_in_feed boolean) returns void
language plpgsql security definer as $$ begin
  if p_in_feed then
    perform request_channel_feed(p_conversation);
  else
    update conversations set in_feed = false where id = (app.my_channel(p_conversation)).id;
  end if;
end $$;

-- Where nobody reviews requests: whatever meets its conditions is granted.
create function app.grant_admissions() returns void language sql as $$
  update app.admissions a set status = 'approved' from conversations c
  where a.status = 'pending' and c.id = a.conversation_id and app.ready_for_feed(c)
$$;
