/*
 * Measures how long reads and searches take in a chat of 2,000 messages and then in one of
 * 200,000, on the same test server. For each size it lays the chat straight into the database,
 * refreshes the statistics, builds the calls and keeps the median of 21 runs of each. The first
 * chat is still there when the second is measured, so a search over all chats then goes through
 * the messages of both. The calls run strictly one after another, so none competes with the one
 * being timed.
 */
import { good, startTestServer } from '../testing'

/**
 * Sorts the given array in place, so its order of measuring is lost. Of 21 times it takes index
 * 10, the true middle.
 */
const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!

const talk =
  `the walk later heron canal send address again said soup turned out really well think about tomorrow rush
library until home parcel arrive tuesday nobody rung since`.split(/\s+/)

/** What a group costs that has grown: the second number of each pair should be near the first. */
export default async function measure() {
  const server = await startTestServer()
  try {
    const ann = await server.join('annie')
    // The group is made through the API, so that it exists as ann's own; its content is then
    // inserted by SQL, as 200,000 sends would take far too long.
    const lay = async (count: number) => {
      const { id } = await good(ann.db.rpc('create_group', { p_title: `${count}`, p_member_ids: [] }))
      await server.own(async query => {
        // Keeps ordinary triggers and foreign key checks from running for each row. `set local`
        // ends with the transaction, so it has to stand in the same callback as the inserts.
        await query('set local session_replication_role = replica')
        await query(
          `insert into conversation_topics (conversation_id, title) select $1, n::text from generate_series(1, 100) n`,
          [id],
        )
        // Message n is `count - n` minutes old, so the last is the newest. Three of four get a
        // topic: n = 5 takes `ids[6]`, n = 4 none. Bodies have 4 to 23 words picked by arithmetic,
        // so runs are alike: for n = 1, k = 1, 7919 % 27 is 8, which gives the ninth word, "said".
        // The rare words come with multiples of 997: twice in 2,000 messages, 200 times in
        // 200,000.
        await query(
          `with topics as (select array_agg(id) as ids from conversation_topics where conversation_id = $1)
          insert into messages (conversation_id, sender_id, topic_id, created_at, body)
          select $1, $2, case when n % 4 > 0 then ids[1 + n % 100] end, app.now() - ($3::int - n) * interval '1 minute',
            array_to_string(array(select ($4::text[])[1 + (n % 1009 * k * 7919) % cardinality($4::text[])]
              from generate_series(1, 4 + n % 20) k), ' ') || case when n % 997 = 0 then ' zeppelin чех' else '' end
          from generate_series(1, $3::int) n, topics`,
          [id, ann.id, count, talk],
        )
        await query('update conversations set updated_at = app.now(), topics_on = true where id = $1', [id])
      })
      return id as string
    }
    // Takes a function, not a promise, so that each of the 21 rounds sends a request of its own.
    const time = async (call: () => PromiseLike<{ data: unknown; error: unknown }>) => {
      const times: number[] = []
      for (let n = 0; n < 21; n++) {
        const start = performance.now()
        await good(call())
        times.push(performance.now() - start)
      }
      return middle(times)
    }

    const results: { name: string; value: number; unit: string }[] = []
    for (const count of [2000, 200_000]) {
      const chat = await lay(count)
      // After so large an insert the planner would otherwise go by old row counts and might choose
      // another plan from run to run.
      await server.own(query => query('analyze messages'))
      // Gives a new query each time, as a further filter or limit changes the builder it is called
      // on.
      const page = () =>
        ann.db
          .from('messages')
          .select('id, body, created_at, profiles:sender_id(display_name), message_reactions(emoji, user_id)')
          .eq('conversation_id', chat)
          .is('deleted_at', null)
          .order('created_at', { ascending: false })
      // Newest first, so the last of these 60 is the oldest shown; "one page back" asks for what
      // is strictly older than it.
      const opened = await good(page().limit(60))
      const inChat = (word: string) => () =>
        ann.db
          .from('messages')
          .select('id, created_at')
          .eq('conversation_id', chat)
          .is('deleted_at', null)
          .ilike('body', `%${word}%`)
          .order('created_at', { ascending: false })
          .limit(50)
      const everywhere = (p_query: string) => () => ann.db.rpc('search_messages', { p_query, p_limit: 40 })
      const calls: [string, () => PromiseLike<{ data: unknown; error: unknown }>][] = [
        ['opening', () => page().limit(60)],
        ['one page back', () => page().lt('created_at', opened.at(-1)!.created_at).limit(100)],
        ['the topics', () => ann.db.rpc('list_topics', { p_conversation: chat })],
        ['a common word in it', inChat('soup')],
        ['a rare word in it', inChat('zeppelin')],
        ['a short rare word in it', inChat('чёх')],
        ['a common word in all chats', everywhere('soup')],
        ['a rare word in all chats', everywhere('zeppelin')],
        ['no word of any chat', everywhere('xylophone')],
        ['two letters that no chat has', everywhere('qx')],
      ]
      for (const [name, call] of calls) {
        results.push({ name: `${name}, of ${count} messages`, value: await time(call), unit: 'ms' })
      }
    }
    return results
  } finally {
    await server.close()
  }
}
