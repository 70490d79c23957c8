// @vitest-environment jsdom
import { describe, expect, it, vi } from 'vitest'
import type { MessageView, Poll, Reaction } from '@/lib/messenger/records/message'
import { pass, startPage, texts, twoPeople } from './testing'

/**
 * `vi.mock` is lifted above the imports, so its factory can only use what `vi.hoisted` has made
 * before. A plain `const` would not be initialised yet.
 */
const sounds = vi.hoisted(() => ({ playSent: vi.fn(), playReceived: vi.fn() }))
vi.mock('@/lib/sounds', () => sounds)

/**
 * Several tests count these calls from zero, some expecting none at all, so the spy has to be
 * cleared between tests.
 */
const notice = vi.hoisted(() => vi.fn())
vi.mock('@/lib/dialogs', () => ({ notice }))

vi.mock('@/lib/media/shrink', () => ({ makePreview: async () => null }))

/**
 * Read `now.page` anew after a restart: those tests assign a new page to it, and a copy taken
 * before would still be the page that has ended.
 */
const { now, requests, fail, heal, write } = twoPeople()

describe('a text', () => {
  it('waits for those before it, and stands where the server has it', async () => {
    const chat = now.page.open('c')
    await pass(10)
    // The answer to each text is held back for 500 ms, and Ann hears of her own message only after
    // 2000 ms, so at first the answer alone can let the second text go.
    now.server.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? { back: 500 } : {})
    now.server.link.arrivalsOf = person => (person === 'ann' ? [2000] : [0])
    void chat.send('one')
    void chat.send('two')
    await pass(100)
    // At 100 ms the first answer is still out. A second request here would mean that the queue no
    // longer keeps the order.
    expect(requests('sendMessage')).toHaveLength(1)
    now.server.link.arrivalsOf = () => [0]
    // Reaches the server before "two" leaves at about 500 ms. "two" was typed earlier but has to
    // end up below it, because the server's order counts.
    now.server.write('c', 'bob', 'between')
    await pass(2000)
    expect(texts(chat)).toEqual(['one sent', 'between', 'two sent'])
  })

  it.each([
    ['sent', {}],
    ['failed', { lost: 'there' }],
  ] as const)('is there once, %s, when the chat is left before the answer', async (status, fate) => {
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? { back: 1000, ...fate } : {})
    // Nothing comes over the live channel, so the status can only be settled by the answer itself,
    // or by its loss.
    now.server.link.arrivalsOf = () => []
    void chat.send('Hello')
    chat.close()
    const soon = now.page.open('c')
    expect(texts(soon)).toEqual(['Hello pending'])
    await pass(100)
    // Closed again before the answer comes, so no open screen takes the result in. The chat opened
    // later must find it in what was kept.
    soon.close()
    await pass(2000)
    const later = now.page.open('c')
    await pass(100)
    expect(texts(later)).toEqual([`Hello ${status}`])
    heal()
    const [message] = later.now().messages
    // In the row that was sent this must change nothing, since `retry` looks only for a message
    // whose status is `failed`. In the other row it sends the text for the first time with
    // success.
    await later.retry(message!.id)
    expect(texts(later)).toEqual(['Hello sent'])
  })

  it('goes out under the same id again, and is shown once when only the answer was lost', async () => {
    const chat = now.page.open('c')
    await pass(10)
    // The text reaches the server and only the answer is lost. The draft therefore looks failed
    // here while the server already has the message.
    fail('sendMessage', 'back')
    now.server.link.arrivalsOf = () => []
    await chat.send('Hello')
    const draft = chat.now().messages[0]!
    expect(texts(chat)).toEqual(['Hello failed'])
    await chat.retry(draft.id)
    chat.reloadMessages()
    await pass(10)
    expect(texts(chat)).toEqual(['Hello sent'])
    // `retry` hands the client id of the first attempt on to `send`. Both requests carry the same
    // value, by which the server can tell a repeat from a second message.
    expect(new Set(requests('sendMessage').map(({ args }) => args[6])).size).toBe(1)
    // The row keeps the key it had as a draft, also after the server's message with its own id has
    // taken the draft's place.
    expect(now.page.entryId(chat.now().messages[0]!.id)).toMatch(/^draft-/)
  })

  it.each(['beside an old message', 'before an old one was looked up', 'before thirty other chats'])(
    'that failed %s is still there',
    async when => {
      await write(300)
      // The 21st of 300 messages is far from the end, so a chat opened around it doesn't reach
      // down to the newest ones, where the failed text belongs.
      const focusId = now.server.messagesOf('c', 'ann')[20]!.id
      const chat = now.page.open('c', when === 'beside an old message' ? { focusId } : {})
      await pass(10)
      fail('sendMessage')
      await chat.send('Hello')
      chat.close()

      let again = now.page.open('c', when === 'before an old one was looked up' ? { focusId } : {})
      await pass(10)
      if (when === 'before thirty other chats') {
        again.close()
        // Each of the thirty chats gets a text of its own. However many chats are kept, the failed
        // text in "c" must not be pushed out by them.
        for (let i = 0; i < 30; i++) now.page.open(`c${i}`).send('x')
        again = now.page.open('c')
      } else {
        // Lets go of the old message: without a `focusId`, `enter` has to bring the newest
        // messages, and the failed text with them.
        again.room.around = { ...again.room.around, focusId: null }
        again.enter()
      }
      await pass(10)
      expect(texts(again).slice(-2)).toEqual(['b299', 'Hello failed'])
      heal()
      await again.retry(again.now().messages.at(-1)!.id)
      expect(texts(again).slice(-2)).toEqual(['b299', 'Hello sent'])
    },
  )

  it('whose answer was lost is not shown as on its way when it came while an old message was looked up', async () => {
    await write(300)
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.fateOf = ({ operation }) =>
      operation === 'sendMessage' ? { back: 2000, lost: 'back' } : {}
    // The live event comes at 1000 ms, when only the screen around an old message is open, and the
    // answer due at 2000 ms is lost. The event is thus the one sign that "Hello" arrived, and it
    // must not be missed because the list on screen doesn't reach the newest.
    now.server.link.arrivalsOf = () => [1000]
    void chat.send('Hello')
    chat.close()
    const beside = now.page.open('c', { focusId: now.server.messagesOf('c', 'ann')[20]!.id })
    await pass(5000)
    beside.close()
    const again = now.page.open('c')
    await pass(10)
    expect(texts(again).slice(-2)).toEqual(['b299', 'Hello sent'])
  })

  it('that is refused shows at once what has become of the chat', async () => {
    const chat = now.page.open('c')
    await pass(10)
    const { api } = now.page
    const { getConversation } = api
    // Only a conversation read from now on lacks `peerId`. That it is gone at the end shows that
    // the refusal made the chat ask for the conversation again.
    api.getConversation = async id => ({ ...(await getConversation(id))!, peerId: undefined })
    api.sendMessage = () => Promise.reject({ code: 'P0001', message: 'cannot_post' })
    expect(chat.now().conversation?.peerId).toBe('bob')
    await chat.send('Hello')
    await pass(10)
    expect([chat.now().conversation?.peerId, texts(chat)]).toEqual([undefined, ['Hello failed']])
  })

  // The last column counts the calls. A refused text is tried once by hand and three times by
  // itself, which makes 4, and then stays failed. The other two errors don't use up such a limit:
  // they meet all 5 rejections and get through with the 6th call.
  it.each([
    ['was refused, three times', { code: 'VE030' }, 'failed', 4],
    ['never got through, until it does', new TypeError('Failed to fetch'), 'sent', 6],
    ['met a full server, until it has room', { status: 503, code: '08006', message: 'Away' }, 'sent', 6],
  ])('is sent by itself when the network is back if it %s', async (_what, error, status, tries) => {
    const chat = now.page.open('c')
    await pass(10)
    const { sendMessage } = now.page.api
    const send = vi.fn(sendMessage)
    for (let i = 0; i < 5; i++) send.mockRejectedValueOnce(error)
    now.page.api.sendMessage = send
    await chat.send('Hello')
    // Six events would allow up to 7 calls, so the 4 of the refused text comes from its limit and
    // not from a lack of occasions.
    for (let i = 0; i < 6; i++) {
      window.dispatchEvent(new Event('online'))
      await pass(100)
    }
    expect([texts(chat), send.mock.calls.length]).toEqual([[`Hello ${status}`], tries])
  })

  // Six moments of deletion, each with a page that stays and one that is closed, make 12 cases.
  // `there` delays the way to the server and `back` the answer; `lost` names the way on which it
  // disappears.
  it.each(
    (
      [
        ['behind another one', { back: 1000 }],
        ['on its way', { there: 500 }],
        ['there and its answer is on its way', { back: 10_000 }],
        ['on its way and its answer gets lost', { there: 500, lost: 'back' }],
        ['there and its answer was lost', { lost: 'back' }],
        ['offline', { lost: 'there' }],
      ] as const
    ).flatMap(([when, fate]) => [[when, 'stays', fate] as const, [when, 'is closed', fate] as const]),
  )('that is deleted while it is %s reaches nobody when the page %s', async (when, page, fate) => {
    const chat = now.page.open('c')
    await pass(10)
    // Everything but the sending itself is lost on its way, the deletion too. So the deletion
    // can't succeed at the first attempt and has to be remembered until `heal`.
    now.server.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? fate : { lost: 'there' })
    now.server.link.arrivalsOf = () => []
    if (when === 'behind another one') void chat.send('Yes')
    // The promise may be rejected once its text is deleted or lost, and without the `catch` that
    // would count as an unhandled rejection and fail the run.
    void chat.send('No').catch(() => {})
    await pass(10)
    // Only in this case is there a "Yes" in front. It must survive the deletion of the text that
    // waits behind it.
    const left = when === 'behind another one' ? ['Yes'] : []
    await chat.remove(chat.now().messages.find(({ body }) => body === 'No')!.id)
    expect(chat.now().messages.map(({ body }) => body)).toEqual(left)
    if (page === 'is closed') {
      // The new page knows of the deletion only through what the old one stored. If that were kept
      // in memory alone, the message would stay with Bob.
      now.page.end()
      now.page = await startPage(now.server, 'ann')
    }
    await pass(2000)
    heal()
    window.dispatchEvent(new Event('online'))
    await pass(2000)
    expect(now.server.messagesOf('c', 'bob').map(({ body }) => body)).toEqual(left)
    const shown = page === 'stays' ? chat : now.page.open('c')
    // Two minutes leave time for late repeats, which could bring the deleted text back into the
    // list.
    await pass(120_000)
    expect(shown.now().messages.map(({ body }) => body)).toEqual(left)
    // Once the deletion is through, its own record has to go as well, or each later start would
    // take it up again.
    expect(Object.keys({ ...localStorage }).filter(key => key.startsWith('velmo.unsent.'))).toEqual([])
  })

  it('of an earlier start stays when it is sent again while it is looked for', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage', 'back')
    now.server.link.arrivalsOf = () => []
    void chat.send('Yes')
    await pass(10)
    now.page.end()
    // Two hours are beyond the age up to which a text still goes out by itself, so after the
    // restart it waits as failed for a press.
    await pass(7_200_000)
    // The lookup for the old text takes 2000 ms, so the retry falls into the time in which the app
    // is still finding out whether it arrived.
    now.server.link.fateOf = ({ operation }) => (operation === 'messagesByIds' ? { back: 2000 } : {})
    now.page = await startPage(now.server, 'ann')
    const again = now.page.open('c')
    await again.retry(again.now().messages[0]!.id)
    await pass(60_000)
    // The server had the text from the first attempt. One "Yes" shows that neither the retry nor
    // the lookup has doubled it or taken it away.
    expect(now.server.messagesOf('c', 'bob').map(({ body }) => body)).toEqual(['Yes'])
    expect(texts(again)).toEqual(['Yes sent'])
  })

  it.each([0, 100])('that was deleted before the power went stays away, known %i ms late', async ms => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage')
    await chat.send('No')
    const { id } = chat.now().messages[0]!
    // The entry of an unsent text ends with the draft's id. Key and value are copied before the
    // deletion, to be put back later.
    const [key, text] = Object.entries({ ...localStorage }).find(([key]) => key.endsWith(id))!
    await chat.remove(id)
    now.page.end()
    // The deletion leaves a record of its own under another key, which has to win over the text
    // when both are found.
    const back = Object.entries({ ...localStorage }).find(([key]) => key.includes('.back.'))!
    // The browser had not written the deletion to the disk; its copy comes a moment later.
    localStorage.clear()
    // Only the text is put back, as if its removal had never been written.
    localStorage.setItem(key, text)
    await pass(120_000)
    // The text needs 500 ms to the server. With a record that turns up after 100 ms, the sending
    // may already be under way when the deletion becomes known, and it still has to be undone.
    now.server.link.fateOf = ({ operation }) => (operation === 'sendMessage' ? { there: 500 } : {})
    // At 0 ms the record is there before the page starts. At 100 ms it is missing at the start and
    // appears only below.
    if (!ms) localStorage.setItem(...back)
    now.page = await startPage(now.server, 'ann')
    const again = now.page.open('c')
    await pass(ms)
    localStorage.removeItem(key)
    localStorage.setItem(...back)
    const { followTexts } = await import('./texts')
    // Has the stored texts followed anew after the storage was changed by hand, which this window
    // gets no `storage` event for.
    followTexts(now.page.api)
    await pass(120_000)
    expect([now.server.messagesOf('c', 'bob'), texts(again)]).toEqual([[], []])
    expect(Object.keys({ ...localStorage }).filter(key => key.startsWith('velmo.unsent.'))).toEqual([])
  })

  it('of an earlier start that is deleted there is deleted with the other person, too', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage', 'back')
    now.server.link.arrivalsOf = () => []
    void chat.send('No')
    await pass(10)
    now.page.end()
    await pass(7_200_000)
    // No request reaches the server any more, so the deletion made on this page can only be
    // written down. It has to be carried out by the page started after `heal`.
    now.server.link.fateOf = () => ({ lost: 'there' })
    now.page = await startPage(now.server, 'ann')
    const again = now.page.open('c')
    expect(texts(again)).toEqual(['No failed'])
    await again.remove(again.now().messages[0]!.id)
    await pass(10)
    now.page.end()
    heal()
    now.page = await startPage(now.server, 'ann')
    await pass(10)
    expect(now.server.messagesOf('c', 'bob')).toEqual([])
  })

  it('that arrived late after it was deleted goes as soon as the server can delete it', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage', 'back')
    now.server.link.arrivalsOf = () => []
    await chat.send('No')
    const { deleteMessage } = now.page.api
    // The server answers, but with an error. Such a deletion must not count as done or refused for
    // good: it is still due two minutes later, when the real method is back.
    now.page.api.deleteMessage = () => Promise.reject({ code: '57014', message: 'canceling statement' })
    await chat.remove(chat.now().messages[0]!.id)
    await pass(120_000)
    now.page.api.deleteMessage = deleteMessage
    await pass(120_000)
    expect(now.server.messagesOf('c', 'bob')).toEqual([])
  })

  it.each(['alone', 'under a photo'])('that was sent %s is no draft when the app ends then', async how => {
    const { writeDraft, commitDrafts } = await import('@/lib/drafts/texts')
    const chat = now.page.open('c')
    writeDraft('c', 'Hello')
    commitDrafts()
    // The empty draft is not committed, so the stored one may still say "Hello" when the app ends.
    // Sending has to clear it, or the text would stand in the input again after the restart.
    writeDraft('c', '')
    // Never settles, so the album is still being prepared when the page ends and nothing of it can
    // have been sent.
    const prepare = () => new Promise<never>(() => {})
    if (how === 'alone') void chat.send('Hello')
    else void chat.sendAlbumQuick([{ uri: 'a' }], 'Hello', null, prepare)
    if (how !== 'alone') await pass(10)
    now.page.end()
    now.page = await startPage(now.server, 'ann')
    const { readDraft } = await import('@/lib/drafts/texts')
    expect(readDraft('c')).toBe('')
    await pass(100)
    const arrived = now.server.messagesOf('c', 'bob').map(({ body }) => body)
    // The lone text was stored as unsent and goes out after the restart. The album's photos were
    // never ready, so Bob gets nothing of it, and its caption doesn't go out alone either.
    expect(arrived).toEqual(how === 'alone' ? ['Hello'] : [])
  })

  it('whose answer was lost stays away once another device has deleted it', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage', 'back')
    now.server.link.arrivalsOf = () => []
    await chat.send('No')
    // Another connection of Ann deletes the message that this page still takes for unsent.
    await now.server.connect('ann').deleteMessage(now.server.messagesOf('c', 'ann')[0]!.id)
    heal()
    // Makes the page send the text again by itself. As the message was deleted meanwhile, the text
    // must neither come back nor stay stored for yet another attempt.
    window.dispatchEvent(new Event('online'))
    await pass(1000)
    expect(texts(chat)).toEqual([])
    expect(Object.keys({ ...localStorage }).filter(key => key.startsWith('velmo.unsent.'))).toEqual([])
  })

  it('never goes out for another account, and waits for its own', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage')
    await chat.send('Secret failed')
    // The first text is on its way for 5000 ms and then lost, with the second queued behind it.
    // Together with the failed one, all three states are there when the account changes.
    now.server.link.fateOf = ({ operation }) =>
      operation === 'sendMessage' ? { there: 5000, lost: 'there' } : {}
    void chat.send('Secret first')
    void chat.send('Secret queued')
    await pass(10)

    now.page.switchTo('bob')
    // The screen stays open and is handed the other account's `api`, so anything still waiting in
    // this room could now go out through Bob's connection.
    chat.room.around = { ...chat.room.around, api: now.page.api, me: 'bob' }
    // Empties the log, so that the check below sees only what was asked after the change of
    // account.
    now.server.link.requests.length = 0
    chat.reloadMessages()
    window.dispatchEvent(new Event('online'))
    await pass(20_000)
    expect(requests('sendMessage')).toEqual([])
    // Ann's own entries may keep her texts, as they have to go out later. No other key may contain
    // them.
    const others = Object.entries({ ...localStorage }).filter(([key]) => !key.startsWith('velmo.unsent.ann.'))
    expect(JSON.stringify([chat.now().messages, others])).not.toContain('Secret')
    chat.close()

    heal()
    now.page.switchTo('ann')
    await pass(100)
    // All three go out once Ann is back, in the order typed: the one that failed first still comes
    // before those that waited.
    expect(now.server.messagesOf('c', 'bob').map(({ body }) => body)).toEqual([
      'Secret failed',
      'Secret first',
      'Secret queued',
    ])
  })

  it('typed offline goes out with the network, in the order typed, whatever is open', async () => {
    now.server.addChat({ id: 'd', members: ['ann', 'bob'] })
    fail('sendMessage')
    // The chats alternate and each is closed after its text, so the sending can't depend on an
    // open screen.
    for (const [chatId, text] of [
      ['c', 'one'],
      ['d', 'two'],
      ['c', 'three'],
    ] as const) {
      const chat = now.page.open(chatId)
      await chat.send(text)
      chat.close()
    }
    heal()
    window.dispatchEvent(new Event('online'))
    await pass(100)
    const sent = (chatId: string) => now.server.messagesOf(chatId, 'bob').map(({ body }) => body)
    // The order is checked within each chat: "one" before "three" in "c", with "two" of the other
    // chat between them in time.
    expect([sent('c'), sent('d')]).toEqual([['one', 'three'], ['two']])
    expect(texts(now.page.open('c'))).toEqual(['one sent', 'three sent'])
  })

  // The age up to which a text goes out by itself lies between these two rows. After 50 minutes
  // "two" is still sent; after 70 it stays as failed, while "one" shows as sent, because the
  // server had it all along.
  it.each([
    [50, ['one sent', 'two sent'], ['one', 'two']],
    [70, ['one sent', 'two failed'], ['one']],
  ])('outlives the app: %i minutes later it is there as %j', async (minutes, shown, sent) => {
    const chat = now.page.open('c')
    await pass(10)
    // "one" arrives and loses its answer, and "two" doesn't get there. Requests without that text
    // are lost as well, until `heal`.
    now.server.link.fateOf = ({ args: [, text] }) => ({ lost: text === 'one' ? 'back' : 'there' })
    now.server.link.arrivalsOf = () => []
    void chat.send('one')
    void chat.send('two')
    await pass(10)
    chat.close()
    await pass(minutes * 60_000)

    heal()
    now.page = await startPage(now.server, 'ann')
    await pass(100)
    const again = now.page.open('c')
    await pass(100)
    expect(texts(again)).toEqual(shown)
    expect(now.server.messagesOf('c', 'bob').map(({ body }) => body)).toEqual(sent)
    again.close()
    const left = Object.keys({ ...localStorage }).filter(key => key.startsWith('velmo.unsent.'))
    // One entry is left for each text that didn't go out: 2 - 2 = 0 after 50 minutes and 2 - 1 = 1
    // after 70.
    expect(left).toHaveLength(2 - sent.length)
  })

  it('that answers an unsent one goes out alone', async () => {
    const chat = now.page.open('c')
    await pass(10)
    fail('sendMessage')
    await chat.send('one')
    await chat.send('two', chat.now().messages[0]!.id, 'on')
    heal()
    await chat.retry(chat.now().messages[1]!.id)
    // The answered message is itself a draft, and the server knows no such id. `retry` therefore
    // sends null for the reply, and the quote goes with it.
    expect(requests('sendMessage').at(-1)!.args.slice(1, 5)).toEqual(['two', null, null, null])
  })
})

describe('a change', () => {
  // Both messages are written before the chat opens. `id` is that of "one", which the tests
  // change, while "two" shows whether its neighbour is left alone.
  const open = async (more: Pick<MessageView, 'attachment' | 'attachments'> = {}) => {
    now.server.write('c', 'ann', 'one', more)
    now.server.write('c', 'ann', 'two')
    const chat = now.page.open('c')
    await pass(10)
    return { chat, id: chat.now().messages[0]!.id }
  }

  it('shows at once, and goes back alone when it is refused', async () => {
    const { chat, id } = await open()
    fail('editMessage')
    // The expectations are attached at once, before time passes, so that neither rejection is ever
    // without a handler. Of the two edits the later one is shown, without the spaces around the
    // text.
    const edits = [chat.edit(id, ' first '), chat.edit(id, 'second')].map(edit =>
      expect(edit).rejects.toThrow(),
    )
    expect(texts(chat)).toEqual(['second sent', 'two sent'])
    // Arrives while the edits are under way. Going back to a copy of the whole list would lose it,
    // so only the changed message may be restored, its `editedAt` included.
    now.server.write('c', 'bob', 'three')
    await Promise.all(edits)
    await pass(10)
    expect([texts(chat), chat.now().messages[0]!.editedAt]).toEqual([
      ['one sent', 'two sent', 'three'],
      undefined,
    ])
    fail('deleteMessage')
    const removal = expect(chat.remove(id)).rejects.toThrow()
    expect(texts(chat)).toEqual(['two sent', 'three'])
    await removal
    expect(texts(chat)).toEqual(['one sent', 'two sent', 'three'])
  })

  it('of hundreds of messages goes to the server a few at a time, and shows at once', async () => {
    const { chat } = await open()
    for (let n = 0; n < 28; n++) now.server.write('c', 'ann', `${n}`)
    await pass(100)
    now.server.link.fateOf = () => ({ there: 100 })
    const removals = chat.now().messages.map(({ id }) => chat.remove(id))
    expect(texts(chat)).toEqual([])
    await pass(50)
    // 28 messages and the two of `open` make 30 deletions. After 50 ms none has reached the
    // server, so the 5 requests are those that may run side by side.
    expect(requests('deleteMessage')).toHaveLength(5)
    // Six rounds of 5 requests at about 100 ms each need some 600 ms, which fits into this second.
    await pass(1000)
    await Promise.all(removals)
    expect(requests('deleteMessage')).toHaveLength(30)
  })

  it('that the server has told of stays when only its answer is lost', async () => {
    const { chat, id } = await open()
    // Both changes take effect on the server, and the live channel tells of them before the
    // answers are lost at 3000 ms. So the promises must resolve, and nothing may be put back.
    now.server.link.fateOf = () => ({ back: 3000, lost: 'back' })
    const changes = [chat.edit(id, 'first'), chat.remove(chat.now().messages[1]!.id)]
    await pass(4000)
    await Promise.all(changes)
    expect(texts(chat)).toEqual(['first sent'])
  })

  it('of a deletion stays, though an answer from before it comes after it', async () => {
    const { chat, id } = await open()
    // The list is read at once and its answer held for 4000 ms, while the deletion gets there at
    // 2000 ms. The answer still contains "one" and comes when the deletion is done, so it must not
    // bring the message back.
    now.server.link.fateOf = ({ operation }) =>
      operation === 'deleteMessage' ? { there: 2000 } : { back: 4000 }
    const removal = chat.remove(id)
    chat.reloadMessages()
    await pass(3000)
    await removal
    await pass(3000)
    expect(texts(chat)).toEqual(['two sent'])
  })

  const heart = { emoji: '❤️', sticker: null }
  const own = (emoji: string, sticker: string | null = null): Reaction => ({
    emoji,
    sticker,
    count: 1,
    mine: true,
  })

  it('of reactions: up to three, and the same emoji as a sticker takes the place of the plain one', async () => {
    const { chat, id } = await open()
    // The fourth emoji is over the limit: it is not added, and the person is told once.
    for (const emoji of ['👍', '🔥', '❤️', '😂']) await chat.toggleReaction(id, emoji)
    expect(notice).toHaveBeenCalledTimes(1)
    // Three reactions are there already, but this one replaces the plain heart, so the limit
    // doesn't stand in its way. Pressed again below, the same sticker is taken off and 2 are left.
    await chat.toggleReaction(id, '❤️', 's1')
    const reactions = () => chat.now().messages[0]!.reactions
    expect(reactions()).toEqual([own('👍'), own('🔥'), own('❤️', 's1')])
    chat.reloadMessages()
    await pass(10)
    expect(reactions()).toEqual([own('👍'), own('🔥'), own('❤️', 's1')])
    await chat.toggleReaction(id, '❤️', 's1')
    expect(reactions()).toHaveLength(2)
  })

  it('of a reaction that fails halfway leaves the old one, here and on the server', async () => {
    const { chat, id } = await open()
    await chat.toggleReaction(id, '❤️')
    // Loses only the call that sets the sticker, the one with both its third and fourth argument
    // given. If the plain heart was already taken off by then, it has to be given again, or the
    // server would have none.
    now.server.link.fateOf = ({ args }) => (args[2] && args[3] ? { lost: 'there' } : {})
    await chat.toggleReaction(id, '❤️', 's1')
    await pass(10)
    expect(chat.now().messages[0]!.reactions).toEqual([own('❤️')])
    expect(now.server.messagesOf('c', 'ann')[0]!.reactions).toEqual([own('❤️')])
  })

  it('of which only the answer got lost has happened, and nobody is told otherwise', async () => {
    const { chat, id } = await open()
    const lost = new Set<string>()
    now.server.link.arrivalsOf = () => []
    // The first call of each operation takes effect and loses its answer; later ones get through.
    // A repeat must therefore set the state again and not flip it, or the heart would be gone.
    now.server.link.fateOf = ({ operation }) => {
      const isFirst = !lost.has(operation)
      lost.add(operation)
      return isFirst ? { lost: 'back' } : {}
    }
    await chat.toggleReaction(id, '❤️')
    expect(notice).not.toHaveBeenCalled()
    expect(chat.now().messages[0]!.reactions).toEqual([own('❤️')])
    expect(now.server.messagesOf('c', 'ann')[0]!.reactions).toEqual([own('❤️')])
  })

  it.each(['a second look', 'a reload'])('on its way stays through %s, which lacks it', async reading => {
    const { chat, id } = await open()
    // Lets the reads that follow the opening pass first, so that the reload is what meets the
    // changes. In the other row the changes begin at once and fall into the second look.
    if (reading === 'a reload') await pass(2000)
    now.server.link.fateOf = ({ operation }) =>
      ['toggleReaction', 'editMessage'].includes(operation) ? { there: 900 } : {}
    const changes = [chat.toggleReaction(id, '❤️'), chat.edit(chat.now().messages[1]!.id, 'new')]
    if (reading === 'a reload') chat.reloadMessages()
    // Collects each state seen in 15 samples over 1500 ms, while the changes need 900 ms to the
    // server. A single entry at the end means that the old state did not even flash up in between.
    const seen = new Set<string>()
    for (let n = 0; n < 15; n++) {
      await pass(100)
      const { messages } = chat.now()
      seen.add(`${messages[0]!.reactions?.length} ${messages[1]!.body}`)
    }
    await Promise.all(changes)
    expect([...seen]).toEqual(['1 new'])
  })

  it('of reactions that is refused counts no other person’s away', async () => {
    const { chat, id } = await open()
    await now.server.connect('bob').toggleReaction(id, '❤️', true)
    await pass(10)
    now.server.link.fateOf = ({ operation }) =>
      operation === 'toggleReaction' ? { there: 500, lost: 'there' } : {}
    const toggled = chat.toggleReaction(id, '❤️')
    expect(chat.now().messages[0]!.reactions).toEqual([{ ...heart, count: 2, mine: true }])
    // The list read here has Bob's heart without mine. Taking mine off once more when the refusal
    // comes would make his 1 a 0, so the undo must not subtract from a count that lacks it.
    chat.reloadMessages()
    await pass(1000)
    await toggled
    expect(chat.now().messages[0]!.reactions).toEqual([{ ...heart, count: 1, mine: false }])
  })

  it('by others counts once when the line repeats it', async () => {
    const { chat, id } = await open()
    // The live channel delivers everything twice, at once and 5 ms later. Bob's heart and mine
    // make 2, and neither the repeat nor the echo of my own may add to that.
    now.server.link.arrivalsOf = () => [0, 5]
    await now.server.connect('bob').toggleReaction(id, '❤️', true)
    await chat.toggleReaction(id, '❤️')
    await pass(10)
    expect(chat.now().messages[0]!.reactions).toEqual([{ ...heart, count: 2, mine: true }])
  })

  it('of an album’s photo shows the new one until the server’s is there', async () => {
    const photo = (path: string) => ({ kind: 'image', url: `at/${path}`, mime: 'image/jpeg', path }) as const
    const attachments = [photo('a'), photo('b')]
    const { chat, id } = await open({ attachments, attachment: attachments[0] })
    const urls = () => chat.now().messages[0]!.attachments!.map(({ url }) => url)
    let answer = (_: ReturnType<typeof photo>) => {}
    now.page.api.replaceMessagePhoto = () =>
      new Promise(done => {
        answer = done
      })
    const replaced = chat.replacePhoto(id, 'b', { uri: 'blob:new', mime: 'image/png' })
    expect(urls()).toEqual(['at/a', 'blob:new'])
    // Lets the replacement get as far as the `api`. Before that, `answer` is still the empty
    // function, and calling it would settle nothing.
    await pass(0)
    answer(photo('c'))
    await replaced
    // The server's photo takes the place of the one under path "b", and the other one stays. The
    // refused removal below must leave this list as it is.
    expect(urls()).toEqual(['at/a', 'at/c'])
    await expect(chat.removePhoto(id, 'a')).rejects.toThrow('not_ready')
    expect(urls()).toEqual(['at/a', 'at/c'])
  })
})

it('a sticker whose answer was lost is there once when it is pressed again, and twice after that', async () => {
  const chat = now.page.open('c')
  await pass(10)
  // The sticker arrives and the promise is rejected all the same, so to the person it looks as if
  // it had not been sent.
  fail('sendSticker', 'back')
  now.server.link.arrivalsOf = () => []
  await expect(chat.sendSticker('fox')).rejects.toThrow()
  heal()
  const counts = []
  // The first press repeats the lost attempt, and there is still 1 on the server and in the list.
  // That settles it, so the second press is a new sticker and makes 2.
  for (let i = 0; i < 2; i++) {
    await chat.sendSticker('fox')
    counts.push([now.server.messagesOf('c', 'bob').length, chat.now().messages.length])
  }
  expect(counts).toEqual([
    [1, 1],
    [2, 2],
  ])
})

describe('media', () => {
  // 2 ** 31 bytes are 2048 MB, the size that the notice about a video that is too large has to
  // name below.
  const video = { uri: 'blob:v', mime: 'video/mp4', width: 4, height: 3, durationMs: 9, size: 2 ** 31 }
  const sent = (fields: Partial<MessageView>): MessageView => ({
    id: 'm1',
    body: '',
    senderId: 'ann',
    createdAt: new Date().toISOString(),
    mine: true,
    status: 'sent',
    ...fields,
  })

  it('tells how far an upload is, and forgets it when it is cancelled', async () => {
    const chat = now.page.open('c')
    now.page.api.sendVideo = (_chat, _video, _caption, _reply, hooks) =>
      new Promise((_, refuse) => {
        // Reports half the upload and then settles only by the abort signal, so `done` can't
        // resolve unless `cancelUpload` reaches the running request.
        hooks?.onProgress?.(0.5)
        hooks?.signal?.addEventListener('abort', () => refuse(new Error('aborted')))
      })
    const poster = Promise.resolve({ uri: 'blob:p', width: 4, height: 3 })
    const done = chat.sendVideo({ ...video, note: true }, ' Look ', null, poster)
    await pass(10)
    const [draft] = chat.now().messages
    expect(draft).toMatchObject({ body: 'Look', uploadProgress: 0.5, status: 'pending' })
    expect(draft!.attachment).toMatchObject({ posterUrl: 'blob:p', name: 'velmo-video-note.mp4' })
    chat.cancelUpload(draft!.id)
    await done
    // The abort rejects the request, but as the person wanted it, no notice may appear and the
    // draft is gone.
    expect([texts(chat), notice.mock.calls.length]).toEqual([[], 0])
  })

  it('of the same GIF twice are one upload', async () => {
    const chat = now.page.open('c')
    await pass(10)
    const begun: (() => void)[] = []
    now.page.api.sendVideo = () =>
      new Promise(done => {
        // The id is made when the answer is given, not when the call is made: the first gets
        // "gif1" with one call begun, the second "gif2".
        begun.push(() => done(sent({ id: `gif${begun.length}` })))
      })
    const gif = { ...video, gif: true, reuseKey: 'mine:1' }
    const both = [chat.sendVideo(gif), chat.sendVideo(gif)]
    await pass(10)
    // Both share the same `reuseKey`, so the second waits for the first and can use its upload.
    // Its own call begins only after the first is answered.
    expect(begun).toHaveLength(1)
    begun[0]!()
    await pass(10)
    expect(begun).toHaveLength(2)
    begun[1]!()
    await Promise.all(both)
  })

  it('that fail say why, wait for a retry and are never sent by themselves', async () => {
    const chat = now.page.open('c')
    await pass(10)
    const { FilesError } = await import('@/lib/backend/files')
    now.page.api.sendVideo = async () => {
      throw new FilesError('too_large')
    }
    await chat.sendVideo(video, 'Look')
    // A failed text would go out by itself now. The video must not, and the checks below find it
    // still failed and ready for a press.
    window.dispatchEvent(new Event('online'))
    const [draft] = chat.now().messages
    expect(notice.mock.calls).toEqual([['This video is over 1 GB', expect.stringContaining('2048 MB')]])
    expect([draft!.status, chat.canRetry(draft!)]).toEqual(['failed', true])
    const send = vi.fn(async () => sent({ attachment: { kind: 'video', url: 'at/v', mime: 'video/mp4' } }))
    now.page.api.sendVideo = send
    await chat.retry(draft!.id)
    // The retry sends the very video and caption of the first attempt, taken from what was kept in
    // `FAILED_UPLOADS` and not from the draft on screen.
    expect(send).toHaveBeenCalledWith('c', video, 'Look', null, expect.anything(), null)
    expect(chat.now().messages.map(({ id, status }) => [id, status])).toEqual([['m1', 'sent']])
    expect(now.page.entryId('m1')).toMatch(/^draft-/)
  })

  it('of one press show at once, go out one after another, and keep their order', async () => {
    const chat = now.page.open('c')
    await pass(1000)
    let id = 0
    now.page.api.sendVideo = async () => {
      await new Promise(done => setTimeout(done, 100))
      return sent({ id: `m${++id}`, body: `${id}`, createdAt: new Date().toISOString() })
    }
    const first = chat.sendVideo(video, 'one')
    // The last argument is what this video waits for. The draft stands in the list at once, but
    // the call to the server comes after `first` is done.
    const second = chat.sendVideo(video, 'two', null, undefined, first)
    void chat.sendVideo(video, 'three', null, undefined, Promise.all([first, second]))
    const [, , third] = chat.now().messages
    expect(texts(chat)).toEqual(['one pending', 'two pending', 'three pending'])
    // Each upload takes 100 ms, so after 120 ms the first is answered and the second is under way.
    await pass(120)
    expect(texts(chat)).toEqual(['1 sent', 'two pending', 'three pending'])
    // Cancelled while it is still waiting its turn: it leaves the list at once, and no third
    // answer may appear at the end.
    chat.cancelUpload(third!.id)
    await pass(10)
    expect(texts(chat)).toEqual(['1 sent', 'two pending'])
    await pass(300)
    expect(texts(chat)).toEqual(['1 sent', '2 sent'])
  })

  it('are read when the other has read them, whatever time it is here', async () => {
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.arrivalsOf = () => [500]
    now.page.api.sendVoice = async () => {
      now.server.write('c', 'ann', '', { id: 'm1' })
      // The answer dates the message a minute ahead. Measured by that time, Bob's reading would
      // seem to come before the message, which would then stay at "sent" though he has heard it.
      return sent({ createdAt: new Date(Date.now() + 60_000).toISOString() })
    }
    await chat.sendVoice({ uri: 'blob:a', mime: 'audio/mp4', durationMs: 900 })
    now.server.link.arrivalsOf = () => [0]
    await now.server.connect('bob').markRead('c')
    await pass(100)
    now.server.write('c', 'bob', 'Heard it')
    await pass(1000)
    expect(texts(chat)).toEqual([' read', 'Heard it'])
  })

  it('of an album show at once, and are prepared one after another', async () => {
    const chat = now.page.open('c')
    await pass(10)
    const send = vi.fn(async () => sent({ body: 'Trip' }))
    now.page.api.sendAlbum = send
    const prepare = vi.fn(async ({ uri }: { uri: string }) => ({ uri: `small ${uri}`, mime: 'image/jpeg' }))
    const done = chat.sendAlbumQuick([{ uri: 'a' }, { uri: 'b' }], 'Trip', null, prepare)
    expect(chat.now().messages[0]!.attachments).toHaveLength(2)
    // Both photos are shown already, but the second is prepared only after the first is finished,
    // so a large album doesn't work on all of them at once.
    expect(prepare).toHaveBeenCalledTimes(1)
    await pass(10)
    await done
    expect(send.mock.calls[0]!.at(1)).toMatchObject([{ uri: 'small a' }, { uri: 'small b' }])
    expect(texts(chat)).toEqual(['Trip sent'])
  })

  it('that come by themselves before the answer are there once, and keep their row', async () => {
    const chat = now.page.open('c')
    await pass(10)
    now.page.api.sendFile = async (_chat, _file, _reply, hooks) => {
      // Names the file before the message exists. The message that comes by itself carries the
      // same object id, "1", and by it the draft can be recognised and replaced before the answer
      // is there.
      hooks!.onMaking!('srv/1')
      now.server.write('c', 'ann', '', { attachment: { kind: 'file', url: 'at/f', mime: '', objectId: '1' } })
      await new Promise(done => setTimeout(done, 50))
      return now.server.messagesOf('c', 'ann')[0]!
    }
    const done = chat.sendFile({ uri: 'blob:f', mime: '', name: 'f', size: 1 })
    // At 30 ms the message has come over the live channel, and the answer is due at 50 ms. The row
    // must be the same before and after it.
    await pass(30)
    const [arrived, ...more] = chat.now().messages
    expect([arrived!.status, more]).toEqual(['sent', []])
    const row = now.page.entryId(arrived!.id)
    await pass(100)
    await done
    expect(chat.now().messages.map(({ id }) => now.page.entryId(id))).toEqual([row])
  })

  it('that arrived, though nothing told of it, are shown as sent once they are sent again', async () => {
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.arrivalsOf = () => []
    now.page.api.messageWithFile = async () => 'm1'
    now.page.api.sendFile = async (_chat, _file, _reply, hooks) => {
      hooks!.onMaking!('srv/1')
      const attachment = { kind: 'file', url: 'at/f', mime: '', objectId: '1' } as const
      now.server.write('c', 'ann', '', { id: 'm1', attachment })
      throw new TypeError('Failed to fetch')
    }
    await chat.sendFile({ uri: 'blob:f', mime: '', name: 'f', size: 1 })
    // `isThere` asks `messageWithFile` for the draft's file, gets "m1" and puts that message in
    // the draft's place. A second upload would throw again and leave the draft failed.
    await chat.retry(chat.now().messages[0]!.id)
    expect(chat.now().messages.map(({ id, status }) => [id, status])).toEqual([['m1', 'sent']])
  })

  it('that arrived stay when their copy that seems not sent is deleted', async () => {
    now.server.write('c', 'ann', '', {
      id: 'm1',
      attachment: { kind: 'file', url: 'at/f', mime: '', objectId: '1' },
    })
    const chat = now.page.open('c')
    await pass(10)
    const { outboxOf } = await import('./outbox')
    const { FILES_IN_USE } = await import('@/lib/messenger/send-queue')
    now.page.api.messageWithFile = async () => 'm1'
    // As a page that was closed meanwhile left it.
    outboxOf('c').takeUp({ ...chat.now().messages[0]!, id: 'draft-left', status: 'failed' })
    FILES_IN_USE.set('draft-left', 'srv/1')
    // `discard` has to find that the file's message is already in the list and drop only the copy.
    // Taking it back from the server would delete "m1" for Bob as well.
    chat.discard('draft-left')
    await pass(1000)
    expect(texts(chat)).toEqual([' sent'])
    expect(now.server.messagesOf('c', 'bob')).toHaveLength(1)
  })

  it.each([
    ['arrived', 'm1', []],
    ['did not arrive', null, ['send']],
  ])('that %s before a restart go out once when they are sent again at once', async (_, there, calls) => {
    const { outboxOf } = await import('./outbox')
    const { FILES_IN_USE } = await import('@/lib/messenger/send-queue')
    const { keepFailed } = await import('@/lib/messenger/open-chats')
    // The list doesn't come for a minute, so `hasArrived` finds nothing, and the server has to be
    // asked for the file.
    now.server.link.fateOf = ({ operation }) => (operation === 'listMessages' ? { back: 60_000 } : {})
    const photo = { uri: 'blob:a', mime: 'image/jpeg' }
    // As the page before left it; the chat has not loaded yet.
    outboxOf('c').takeUp(sent({ id: 'draft-left', status: 'failed' }))
    FILES_IN_USE.set('draft-left', 'c/1.jpg')
    keepFailed('draft-left', { photo })
    const send = vi.fn(async () => sent({ id: 'm2' }))
    now.page.api.sendPhoto = send
    now.page.api.messageWithFile = vi
      .fn(async () => there)
      .mockRejectedValueOnce(new TypeError('Failed to fetch'))
    const chat = now.page.open('c')
    // The first lookup fails with the network. Whether the photo arrived stays unknown, so it is
    // marked failed again and not sent on a guess.
    await chat.retry('draft-left')
    expect(texts(chat)).toEqual([' failed'])
    // The first press sets the status to `pending` before it waits for anything, so the second
    // finds no failed message. Both together send once, or not at all when the photo is there.
    await Promise.all([chat.retry('draft-left'), chat.retry('draft-left')])
    expect(send.mock.calls.map(() => 'send')).toEqual(calls)
    expect(chat.now().messages.map(({ id }) => id)).toEqual(calls.map(() => 'm2'))
  })

  it('that are still missing are asked for again, while somebody looks', async () => {
    const attachment = { kind: 'image', url: 'at/a', mime: 'image/jpeg' } as const
    now.server.write('c', 'bob', '', { mediaMissing: true })
    const chat = now.page.open('c')
    await pass(3000)
    expect(requests('messagesByIds')).toHaveLength(1)
    // While the app is not active, 20 s pass without a request. Becoming active asks at once,
    // without waiting for the next turn.
    now.page.appActive.set(false)
    await pass(20_000)
    expect(requests('messagesByIds')).toHaveLength(1)
    const { messagesByIds } = now.page.api
    now.page.api.messagesByIds = async (...asked) =>
      (await messagesByIds(...asked)).map(message => ({ ...message, mediaMissing: false, attachment }))
    now.page.appActive.set(true)
    await pass(10)
    expect(chat.now().messages[0]).toMatchObject({ attachment })
    // The server answers with `mediaMissing: false`, but once the photo is there the field is to
    // be gone altogether.
    expect(chat.now().messages[0]).not.toHaveProperty('mediaMissing')
  })
})

it('a poll that could not be read is asked for again', async () => {
  const poll = { question: 'Tea?', options: ['Yes', 'No'], counts: [0, 0] } as Poll
  now.server.write('c', 'bob', '📊 Tea?', { poll: null })
  // Only the first read fails. After 3 s the poll is still missing, and by 30 s the second read
  // has brought it.
  const states = vi.fn().mockRejectedValueOnce(new Error('busy'))
  now.page.api.pollStates = states.mockImplementation(async ([id]) => new Map([[id, { ...poll, id }]]))
  const chat = now.page.open('c')
  await pass(3000)
  expect(chat.now().messages[0]!.poll).toBeNull()
  await pass(27_000)
  expect(chat.now().messages[0]).toMatchObject({ poll })
  await pass(60_000)
  // Another minute without a third call: once the poll is there, it is no longer asked for.
  expect(states).toHaveBeenCalledTimes(2)
})

it('tells the others of typing every three seconds, and of its end', async () => {
  const signals = vi.fn()
  now.page.api.setTyping = signals
  const chat = now.page.open('c')
  // Forty presses in 4 s give a signal at the start and one after 3 s. The 5 s of silence that
  // follow bring the single `false`.
  for (let i = 0; i < 40; i++) {
    chat.notifyTyping()
    await pass(100)
  }
  await pass(5000)
  expect(signals.mock.calls.map(([, on]) => on)).toEqual([true, true, false])
  signals.mockClear()
  // Called once, this goes on by itself: a second signal follows after 3 s without another call.
  // The call without a kind ends it, and the 9 s after it bring nothing more.
  chat.notifyActivity('voice')
  await pass(3500)
  chat.notifyActivity()
  await pass(9000)
  expect(signals.mock.calls.map(([, on, kind]) => [on, kind])).toEqual([
    [true, 'voice'],
    [true, 'voice'],
    [false, undefined],
  ])
})

/** An open poll of Bob's in the chat; `tell` is the live channel. */
async function openPoll(fields: Partial<Poll> = {}) {
  const poll: Poll = {
    ...{ id: 'q', question: '?', options: ['a', 'b'], anonymous: true, multiple: false, quiz: false },
    ...{ correct: null, closed: false, counts: [0, 0], voters: 0, mine: null, authorId: 'bob' },
    ...fields,
  }
  now.server.write('c', 'bob', '', { id: 'q', poll })
  // Set when the chat subscribes. It is returned by value, so the subscription has to happen
  // within the 10 ms waited below, or the tests would get the empty function.
  let tell: Parameters<typeof now.page.api.watchPolls>[1] = () => {}
  now.page.api.watchPolls = (_, listener) => {
    tell = listener
    return () => {}
  }
  const chat = now.page.open('c')
  await pass(10)
  return { poll, tell, chat, shown: () => chat.now().messages[0]!.poll! }
}

it('reveals the answer of a quiz when it is closed', async () => {
  const { poll, tell, shown } = await openPoll({ quiz: true })
  const states = vi.fn(async () => new Map([['q', { ...poll, closed: true, correct: 1 }]]))
  now.page.api.pollStates = states
  tell({ id: 'q', counts: [1, 0], voters: 1, closed: false })
  expect(shown()).toMatchObject({ counts: [1, 0], closed: false })
  // The live event doesn't carry the right answer, so closing makes the chat read the poll. Told
  // of it twice, it must still read only once.
  for (let i = 0; i < 2; i++) tell({ id: 'q', counts: [1, 1], voters: 2, closed: true })
  await pass(10)
  expect([shown().correct, states.mock.calls.length]).toEqual([1, 1])
})

// The middle column is what is heard before the answer, the last what must be shown. In "after
// it", [0, 1] is my own vote and [1, 1] adds another; the answer, still at [0, 1], must not take
// that one away. In the last row [2, 1] likewise stays above the answer's [1, 1].
it.each([
  ['before my vote', [[1, 0]], [1, 1]],
  [
    'after it',
    [
      [0, 1],
      [1, 1],
    ],
    [1, 1],
  ],
  [
    'twice, on either side of it',
    [
      [1, 0],
      [1, 1],
      [2, 1],
    ],
    [2, 1],
  ],
])('counts who votes %s while its answer is on the way', async (when, heard, counts) => {
  const { poll, tell, chat, shown } = await openPoll()
  let answer = (_: Poll) => {}
  now.page.api.votePoll = () => new Promise(done => (answer = done))
  const voting = chat.votePoll('q', [1])
  for (const each of heard) tell({ id: 'q', counts: each, voters: each[0]! + each[1]!, closed: false })
  answer({ ...poll, counts: when === 'after it' ? [0, 1] : [1, 1], voters: 1, mine: [1] })
  await voting
  expect(shown()).toMatchObject({ counts, mine: [1] })
})

it('a vote whose answer got lost counts, and one that never got there fails', async () => {
  const { poll, chat, shown } = await openPoll()
  now.page.api.votePoll = () => Promise.reject(new TypeError('Failed to fetch'))
  // The state read after the failure has `mine: [1]`. That matches the first vote, which therefore
  // counts, but not the second, for option 0, so that one is rejected with the original error.
  now.page.api.pollStates = async () => new Map([['q', { ...poll, counts: [0, 1], voters: 1, mine: [1] }]])
  await chat.votePoll('q', [1])
  expect(shown()).toMatchObject({ counts: [0, 1], mine: [1] })
  await expect(chat.votePoll('q', [0])).rejects.toThrow('Failed to fetch')
})

it('counts a vote that is heard before its poll', async () => {
  const { poll, tell, chat } = await openPoll()
  tell({ id: 'late', counts: [0, 1], voters: 1, closed: false })
  // The message brings its poll with counts of [0, 0], older than what was heard. The [0, 1] from
  // before has to be kept until the poll is there and then applied to it.
  now.server.write('c', 'bob', '', { id: 'late', poll: { ...poll, id: 'late' } })
  await pass(10)
  expect(chat.now().messages.at(-1)!.poll).toMatchObject({ counts: [0, 1], voters: 1 })
})
