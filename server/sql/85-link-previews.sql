-- What pages behind links say of themselves. Nobody lists them: that would tell of links in everybody's chats.

-- By one person, of pages that the server doesn't know.
insert into app.limits values ('read_pages', 30, '1 minute');

create table link_previews (
  url text primary key,
  title text,
  description text,
  image_url text,
  site_name text,
  embed_url text,
  parser int not null default 1,
  failed boolean not null default false,
  fetched_at timestamptz not null default app.now()
);

-- Cards to look at without the internet.
insert into link_previews (url, title, description, site_name) values
  ('https://example.com/', 'Example Domain', 'This domain is for use in documentation examples.', 'example.com'),
  ('https://example.com/article', 'How bees find their way home', 'They read the sky, the ground and each other.', 'Example News'),
  ('https://example.org/recipes/soup', 'Pumpkin soup in half an hour', null, 'example.org');
insert into link_previews (url, failed) values ('https://example.com/missing', true);

create function link_preview_cached(p_url text) returns link_previews language sql stable security definer as
$$ select * from link_previews where url = p_url $$;
