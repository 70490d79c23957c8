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
  // Copies of posts that were made before then name who wrote them.
  'app.direct_chats.opened_by': `alter table app.direct_chats add opened_by uuid;
    do $$ begin
      if to_regclass('app.forward_links') is null then return; end if;
      update messages copy set forwarded_from = null, forwarded_name = channel.title
      from app.forward_links link join messages post on post.id = link.post_id
        join conversations channel on channel.id = post.conversation_id
      where copy.id = link.message_id and copy.forwarded_from = post.sender_id
        and post.forwarded_from is null and post.forwarded_name is null;
    end $$`,
}
