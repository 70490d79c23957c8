-- What pages behind links say of themselves. Nobody lists them: that would tell of links in everybody's chats.

-- By one person, of pages that the server doesn't know.
insert into app.limits values ('read_pages', 30, '1 minute');

create table link_previews (
  url text primary key,
  title text,
  description text,
  -- Our copy in the bucket "link-pictures".
  image_url text,
  site_name text,
  embed_url text,
  parser int not null default 1,
  failed boolean not null default false,
  fetched_at timestamptz not null default app.now()
);

create index on link_previews (image_url);

create function app.link_picture_in_use(path text) returns boolean language sql stable as
$$ select exists (select from link_previews where image_url = path) $$;

-- Cards to look at without the internet.
insert into link_previews (url, title, description, site_name) values
  ('https://example.com/', 'Example Domain', 'This domain is for use in documentation examples.', 'example.com'),
  ('https://example.com/article', 'How bees find their way home', 'They read the sky, the ground and each other.', 'Example News'),
  ('https://example.org/recipes/soup', 'Pumpkin soup in half an hour', null, 'example.org');
insert into link_previews (url, failed) values ('https://example.com/missing', true);

-- One whose picture still lies outside would tell there who reads it and when: its page is read anew.
create function link_preview_cached(p_url text) returns link_previews language sql stable security definer as
$$ select * from link_previews where url = p_url and coalesce(image_url, '') not like 'http%' $$;
