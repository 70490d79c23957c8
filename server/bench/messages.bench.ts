/*
 * Measures how long a message takes from one person to another, and how long a few ordinary
 * requests take. The listener is set up before the first send, and `heard` grows as events come
 * in; the loop compares its length with the number of messages sent so far. The plain requests
 * follow once the sends are over, so the two don't disturb each other.
 */
import { good, listen, startTestServer } from '../testing'

const middle = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!

export default async function measure() {
  const server = await startTestServer()
  try {
    await server.limit('messages', 100_000)
    const [ann, bob] = [await server.join('annie'), await server.join('bobby')]
    const chat = await good(ann.db.rpc('open_dm', { p_other: bob.id }))
    const { heard } = await listen(bob, `kiv:messages:${chat}:1`, { event: 'INSERT', table: 'messages' })

    const answered: number[] = []
    const arrived: number[] = []
    // One message is under way at a time, so `heard.length` reaching n means that message n has
    // arrived.
    for (let n = 1; n <= 100; n++) {
      const start = performance.now()
      const sent = good(
        ann.db
          .from('messages')
          .insert({ conversation_id: chat, body: `${n}` })
          .select('id')
          .single(),
      )
      // Hooked on before the wait, so the answer gets its own time whether it comes before the
      // event or after it.
      sent.then(() => answered.push(performance.now() - start))
      // `setImmediate` lets the event loop read the socket between two looks; a promise that is
      // already resolved would keep it from doing so.
      while (heard.length < n) await new Promise(resolve => setImmediate(resolve))
      arrived.push(performance.now() - start)
      // Also makes sure that `answered` has its entry before the next round, and all 100 before
      // the median is taken.
      await sent
    }

    const time = async (call: () => PromiseLike<{ data: unknown; error: unknown }>) => {
      const times: number[] = []
      for (let n = 0; n < 100; n++) {
        const start = performance.now()
        await good(call())
        times.push(performance.now() - start)
      }
      return middle(times)
    }
    const page = () =>
      bob.db.from('messages').select('id, body, created_at').eq('conversation_id', chat).limit(60)
    return [
      { name: 'from a send to the other person', value: middle(arrived), unit: 'ms' },
      { name: 'a send, answered', value: middle(answered), unit: 'ms' },
      { name: 'a small request', value: await time(() => ann.db.rpc('my_privacy')), unit: 'ms' },
      { name: 'the chat list', value: await time(() => ann.db.rpc('list_conversations')), unit: 'ms' },
      { name: 'a page of 60 messages', value: await time(page), unit: 'ms' },
    ]
  } finally {
    await server.close()
  }
}
