-- Whatever stands in `public` may be called by everybody signed in; each function checks who may do what.
grant execute on all functions in schema public to authenticated;

-- A live table's row rule as a function, so that its plan is kept: a message in a large group asks it of everybody there.
do $$
declare live record;
begin
  for live in
    select c.relname as name, coalesce(string_agg(distinct pg_get_expr(p.polqual, c.oid), ' or '), 'false') as rule
    from pg_class c left join pg_policy p on p.polrelid = c.oid and p.polcmd in ('r', '*')
    where c.oid in (select tgrelid from pg_trigger where tgfoid = 'app.note_change'::regproc) group by c.relname
  loop
    execute format('create function app.hears_%1$s(changed %1$I) returns boolean language plpgsql stable as
      $rule$ begin return exists (select from (select (changed).*) as %1$I where %2$s); end $rule$', live.name, live.rule);
    execute format('grant execute on function app.hears_%1$s(%1$I) to authenticated', live.name);
  end loop;
end $$;
