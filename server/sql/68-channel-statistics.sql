-- What the admins of a channel learn about its readers. Days begin at midnight UTC.

create function channel_stats(p_conversation uuid, p_days int default 14) returns json
language plpgsql stable security definer as $$
declare
  length constant int := least(greatest(coalesce(p_days, 14), 1), 366);
  today constant date := (app.now() at time zone 'UTC')::date;
  start constant timestamptz := (today - length + 1)::timestamp at time zone 'UTC';
  answer json;
begin
  perform app.need(exists (
    select from conversation_members m join conversations c on c.id = m.conversation_id
    where c.id = p_conversation and c.kind = 'channel' and m.user_id = app.me() and m.role <> 'member'), 'not_admin');
  with posts as (
    select m.*, coalesce(s.views, 0) as views from app.shown_messages m left join message_stats s on s.message_id = m.id
    where m.conversation_id = p_conversation and m.message_type <> 'system'
  ), days as (
    select to_char(day, 'YYYY-MM-DD') as day, (
      select count(*) from messages m join app.views v on v.message_id = m.id
      where m.conversation_id = p_conversation
        and v.seen_at >= day at time zone 'UTC' and v.seen_at < (day + interval '1 day') at time zone 'UTC') as views
    from generate_series((today - length + 1)::timestamp, today, interval '1 day') day
  )
  select json_build_object(
    'days', length,
    'subscribers', (select members from app.crowds where conversation_id = p_conversation),
    'joined', (select count(*) from app.member_state where conversation_id = p_conversation and joined_at >= start),
    'posts', (select count(*) from posts where created_at >= start),
    'views', (select sum(views) from days),
    'reach', (select coalesce(round(avg(views)), 0) from (select views from posts order by created_at desc limit 10) newest),
    'daily', (select json_agg(days order by day) from days),
    'top', (select coalesce(json_agg(best), '[]') from (
      select p.id, p.created_at as at, p.message_type as kind, split_part(app.trim(p.body), E'\n', 1) as text, p.body, p.views,
        (select a.storage_path from message_attachments a where a.message_id = p.id and a.mime_type like 'image/%' and a.storage_path not like 'srv/%'
          order by a.position limit 1) as photo
      from posts p where p.views > 0 order by p.views desc, p.created_at desc limit 5) best)
  ) into answer;
  return answer;
end $$;
