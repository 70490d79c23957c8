-- Whatever stands in `public` may be called by everybody signed in; each function checks who may do what.
grant execute on all functions in schema public to authenticated;
