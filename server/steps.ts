/**
 * SQL that makes earlier data fit a changed schema. The key names what has no place any more, or what is new and not to
 * stay empty: a table, or one of its columns. It runs on the earlier database, which has that one or lacks it:
 *
 *     'public.messages.text': 'alter table messages rename text to body',
 *     'public.messages.length': 'alter table messages add length int; update messages set length = length(body)',
 *     'app.visits': 'drop table app.visits',
 */
export const steps: Record<string, string> = {
  // Nothing ever set it.
  'app.bots.disabled': 'alter table app.bots drop disabled',
  'app.crowds':
    'create table app.crowds as select conversation_id, count(*)::int as members from conversation_members group by 1',
}
