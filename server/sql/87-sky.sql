-- One sky for everybody, in which each person may light one star.

insert into app.limits values
  ('star_moves', 5, '24 hours'),
  -- Whoever writes so much has the brightest star.
  ('star_messages', 200, '30 days'),
  ('pioneers', 1000, null);

-- A star that was put out leaves its row: moves are counted, and pioneers stay pioneers.
create table app.stars (
  user_id uuid primary key references app.people on delete cascade,
  -- In the order of everybody's first star.
  number int not null,
  x float check (x between -1 and 1),
  y float check (y between -1 and 1),
  lit_at timestamptz,
  check (num_nulls(x, y, lit_at) in (0, 3))
);

-- `activity`: from 0 to 1. The limits are looked up once, not for each star; in order, as nobody's messages are all read
-- to find the few of somebody else.
create function star_map() returns table (x float, y float, handle text, joined date, activity float)
language sql stable security definer as $$
  with counted as materialized (select app.since('star_messages') as since, app.allowed('star_messages') as most)
  select x, y, velmo_id, (p.created_at at time zone 'utc')::date, (
    select count(*)::float / most from (
      select from messages m where m.sender_id = p.id and m.created_at > since and m.imported_from is null
      order by m.created_at limit most) recent)
  from counted, app.stars join app.people p on p.id = user_id where lit_at is not null order by number
$$;

create function my_star() returns table (x float, y float) language sql stable security definer as
$$ select x, y from app.stars where user_id = app.me() and lit_at is not null $$;

create function set_my_star(p_x float, p_y float) returns void language plpgsql security definer as $$ begin
  perform app.need(p_x ^ 2 + p_y ^ 2 >= 0.0144, 'SK001', 'SK001');
  -- Of two who want one spot at once the second finds the first one's star.
  lock table app.stars in exclusive mode;
  perform app.need(not exists (select from app.stars
    where user_id <> app.me() and (x - p_x) ^ 2 + (y - p_y) ^ 2 < 0.0009), 'SK002', 'SK002');
  if exists (select from app.stars where user_id = app.me()) then
    perform app.need(app.may_try('star_moves', app.me()::text), 'SK003', 'SK003');
    update app.stars set x = p_x, y = p_y, lit_at = coalesce(lit_at, app.now()) where user_id = app.me();
  else
    insert into app.stars (user_id, number, x, y, lit_at)
    select app.me(), 1 + coalesce(max(number), 0), p_x, p_y, app.now() from app.stars;
  end if;
end $$;

create function remove_my_star() returns void language sql security definer as
$$ update app.stars set x = null, y = null, lit_at = null where user_id = app.me() $$;

-- What profiles show of it.
create function star_marks(p_ids uuid[]) returns table (user_id uuid, lit_at timestamptz, pioneer int)
language sql stable security definer as $$
  select s.user_id, s.lit_at, case when number <= app.allowed('pioneers') then number end
  from app.stars s where s.user_id = any (p_ids) and (s.lit_at is not null or number <= app.allowed('pioneers'))
$$;
