// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { WindowState } from '@/lib/desktop/bridge'
import type { HistoryQuery } from '@/lib/messenger/areas/messages'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { type OpenedChat, pass, startPage, texts, twoPeople } from './testing'

const sounds = vi.hoisted(() => ({ playSent: vi.fn(), playReceived: vi.fn() }))
vi.mock('@/lib/sounds', () => sounds)

const shell = vi.hoisted(() => ({ isDesktop: false }))
vi.mock('@/lib/desktop/desktop', async load => ({
  ...(await load<typeof import('@/lib/desktop/desktop')>()),
  isDesktopApp: () => shell.isDesktop,
}))

const { now, requests, fail, heal, write } = twoPeople()

describe('history', () => {
  it('shows what there is, and what arrives', async () => {
    await write(3)
    const chat = now.page.open('c')
    expect(chat.now().loading).toBe(true)
    await pass(10)
    expect([texts(chat), chat.now().loading]).toEqual([['b0', 'b1', 'b2'], false])
    await chat.send('Hello')
    const conversation = { ...chat.now().conversation!, peerLastSeenAt: '2020-01-01T00:00:00Z' }
    chat.room.set({ conversation })
    now.server.write('c', 'bob', 'Hi')
    await pass(10)
    expect(texts(chat)).toEqual(['b0', 'b1', 'b2', 'Hello sent', 'Hi'])
    const { messages, conversation: seen } = chat.now()
    expect(seen!.peerLastSeenAt).toBe(messages.at(-1)!.createdAt)
    expect(sounds.playReceived).toHaveBeenCalledTimes(1)
  })

  it('opens a chat that was open before at once, and after a restart too', async () => {
    await write(70)
    const first = now.page.open('c')
    await pass(10)
    await first.loadOlder()
    first.close()
    now.server.link.freeze()
    const again = now.page.open('c')
    expect([again.now().loading, again.now().messages.length]).toEqual([false, 70])
    again.reloadMessages()
    expect(again.now().loading).toBe(false)
    again.close()
    await pass(2000)

    now.page = await startPage(now.server, 'ann')
    const restarted = now.page.open('c')
    expect([restarted.now().loading, texts(restarted).at(-1)]).toEqual([false, 'b69'])
    const focused = now.page.open('c', { focusId: 'x' })
    expect([focused.now().loading, texts(focused)]).toEqual([true, []])
  })

  it('on a device that knows nothing of it begins where the reading goes on, though that is further up than a page', async () => {
    await write(5)
    await now.server.connect('ann').markRead('c')
    await pass(10)
    await write(120)
    const chat = now.page.open('c')
    const lengths = new Set<number>()
    chat.room.state.subscribe(() => lengths.add(chat.now().messages.length))
    await pass(100)
    const { messages, entryReadAt } = chat.now()
    const firstUnread = messages.findIndex(({ createdAt }) => createdAt > entryReadAt!)
    expect([messages[firstUnread]!.body, firstUnread, [...lengths]]).toEqual(['b0', 5, [125]])
  })

  it('brings back what a wrong time took away', async () => {
    await write(3)
    const { serverClock } = await import('@/lib/server-time')
    const { api } = now.page
    const { listMessages } = api
    const expiresAt = new Date(Date.now() + 300_000).toISOString()
    api.listMessages = async (...asked) =>
      (await listMessages(...asked)).map(message => ({ ...message, expiresAt }))
    const chat = now.page.open('c')
    await pass(10)
    serverClock.set(() => Date.now() + 3_600_000)
    await pass(100)
    expect(texts(chat)).toEqual([])
    serverClock.set(() => Date.now())
    await pass(100)
    expect(texts(chat)).toEqual(['b0', 'b1', 'b2'])
  })

  it.each([
    [59, false],
    [60, true],
  ])('with %i messages on the first page, older ones: %s', async (count, hasOlder) => {
    await write(count)
    const chat = now.page.open('c')
    await pass(10)
    expect(chat.now().hasOlder).toBe(hasOlder)
  })

  it('shows older messages as read, too, where the server only tells up to when', async () => {
    for (let n = 0; n < 70; n++) {
      now.server.write('c', 'ann', `a${n}`)
      await pass(1000)
    }
    const { api } = now.page
    const { listMessages, getConversation } = api
    api.listMessages = async (...asked) =>
      (await listMessages(...asked)).map(message => ({ ...message, status: 'sent' }))
    api.getConversation = async id => {
      const found = await getConversation(id)
      return found && { ...found, peerReadAt: new Date().toISOString() }
    }
    const chat = now.page.open('c')
    await pass(10)
    await chat.loadOlder()
    expect(chat.now().messages.map(({ status }) => status)).toEqual(Array(70).fill('read'))
  })

  it('asks for older pages until there are none, after a failure only when it is told to', async () => {
    await write(170)
    const chat = now.page.open('c')
    await pass(10)
    fail('listMessages')
    await chat.loadOlder()
    heal()
    await chat.loadOlder()
    expect([chat.now().olderFailed, chat.now().messages.length]).toEqual([true, 60])
    await chat.loadOlder(true)
    expect([chat.now().olderFailed, chat.now().messages.length]).toEqual([false, 160])
    chat.reloadMessages()
    await pass(10)
    expect([chat.now().hasOlder, chat.now().messages.length]).toEqual([true, 160])
    await chat.loadOlder()
    await chat.loadOlder()
    expect([chat.now().hasOlder, chat.now().messages.length]).toEqual([false, 170])
  })

  describe('with thousands of messages', () => {
    const COUNT = 2100
    const all = Array.from({ length: COUNT }, (_, i) => `b${i}`)

    async function openWhole() {
      const start = Date.now() - COUNT * 1000
      for (const [i, body] of all.entries()) {
        // The last one that could go was written together with the first one that stays.
        const at = i === 1099 ? 1100 : i
        const replyToId = i === 2000 ? 'm3' : undefined
        const createdAt = new Date(start + at * 1000).toISOString()
        now.server.write('c', 'bob', body, { id: `m${i}`, createdAt, replyToId })
      }
      const chat = now.page.open('c')
      await pass(10)
      while (chat.now().hasOlder) await chat.loadOlder()
      return chat
    }

    it('lets the oldest go, but for those that are replied to, and loads them again', async () => {
      const chat = await openWhole()
      expect(chat.letGoOldest().map(({ id }) => id)).toEqual(['m3'])
      expect([texts(chat), chat.now().hasOlder]).toEqual([all.slice(1099), true])
      now.server.write('c', 'bob', 'New')
      await pass(10)
      while (chat.now().hasOlder) await chat.loadOlder()
      expect(texts(chat)).toEqual([...all, 'New'])
    })

    it('hears late, too, that one has been deleted which is still quoted', async () => {
      const chat = await openWhole()
      chat.letGoOldest()
      const deleted: string[] = []
      chat.onChanged(changes => void deleted.push(...changes.map(({ id }) => id)))
      now.server.link.arrivalsOf = () => []
      await now.server.connect('bob').deleteMessage('m3')
      await pass(15_000)
      expect(deleted).toContain('m3')
    })

    it('keeps them while one of them is being jumped to', async () => {
      const chat = await openWhole()
      chat.jump('m5')
      chat.letGoOldest()
      await pass(10)
      expect(texts(chat)).toContain('b5')
    })

    it('keeps them while the chat stands around one of them', async () => {
      const chat = await openWhole()
      chat.jump('m2050')
      await pass(10)
      for (let i = 0; i < 1000; i++) now.server.write('c', 'bob', 'New')
      await pass(10)
      chat.letGoOldest()
      expect(texts(chat)).toContain('b2050')
      chat.jump(null)
      await pass(10)
      chat.letGoOldest()
      expect(texts(chat)).not.toContain('b2050')
    })

    it('keeps them while one of them is still to be sent', async () => {
      const chat = await openWhole()
      fail('sendMessage')
      await chat.send('Mine')
      chat.room.change(shown => [shown.at(-1)!, ...shown.slice(0, -1)])
      chat.letGoOldest()
      expect(texts(chat)).toEqual(['Mine failed', ...all])
    })
  })

  it('tries a failed load once more by itself, and when the network is back', async () => {
    fail('listMessages')
    const chat = now.page.open('c')
    await pass(2400)
    expect([chat.now().loading, requests('listMessages').length]).toEqual([true, 1])
    await pass(8000)
    expect(requests('listMessages')).toHaveLength(2)
    expect(chat.now()).toMatchObject({ loading: false, failed: true })
    heal()
    await write(1)
    window.dispatchEvent(new Event('online'))
    await pass(10)
    expect(texts(chat)).toEqual(['b0'])
    expect(chat.now().failed).toBe(false)
  })

  it('tells a chat that is missing from one that could not be asked for', async () => {
    const missing = now.page.open('nowhere')
    now.page.api.listMessages = async () => []
    missing.reloadMessages()
    await pass(10)
    expect(missing.now().missingFor).toBe(now.page.api)
    fail('getConversation')
    const unknown = now.page.open('c')
    await pass(10)
    expect(unknown.now().missingFor).toBeNull()
  })

  it('stands around an old message without being remembered', async () => {
    await write(400)
    const [old] = now.server.messagesOf('c', 'ann').slice(100)
    const chat = now.page.open('c', { focusId: old!.id })
    await pass(10)
    expect(chat.now().messages.map(({ id }) => id)).toContain(old!.id)
    chat.close()
    expect(now.page.open('c').now().messages).toEqual([])
  })

  it.each([
    ['from its beginning', 100, 450, 360],
    ['as far as it can be read at once', 300, 3000, 560],
  ])('begins anew after an import, %s, also within a minute of the last time', async (_, own, old, shown) => {
    const start = Date.now() - 1e9
    const write = (body: string, at: number) =>
      now.server.write('c', 'bob', body, { createdAt: new Date(start + at).toISOString() })
    for (let n = 0; n < own; n++) write(`b${n}`, n * 1000)
    const chat = now.page.open('c')
    await pass(10)
    now.server.resync()
    await pass(10)
    while (chat.now().hasOlder) await chat.loadOlder()
    expect(chat.now().messages).toHaveLength(own)
    now.server.link.arrivalsOf = () => []
    // Half of them stand between those that are shown.
    for (let n = 0; n < old; n++) write(`old ${n}`, n % 2 ? 1 + n * 90 : n - 1e6)
    now.server.link.arrivalsOf = () => [0]
    now.server.resync('ann', 'imported')
    await pass(100)
    expect([missing(chat), chat.now().messages.length, chat.now().hasOlder]).toEqual([0, shown, true])
    while (chat.now().hasOlder) await chat.loadOlder()
    expect(chat.now().messages).toHaveLength(own + old)
  })

  it('has all of an import whose last part comes while the first is still being read', async () => {
    const write = (body: string, at: number) =>
      now.server.write('c', 'bob', body, { createdAt: new Date(Date.now() - 1e6 + at).toISOString() })
    write('first', 0)
    write('last', 1000)
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.arrivalsOf = () => []
    const { listMessages } = now.page.api
    const late = (ms: number) => {
      now.page.api.listMessages = async (...asked) => {
        const page = await listMessages(...asked)
        await new Promise(done => setTimeout(done, ms))
        return page
      }
    }
    write('imported', 100)
    late(50)
    now.server.link.arrivalsOf = () => [0]
    now.server.resync('ann', 'imported')
    await pass(10)
    now.server.link.arrivalsOf = () => []
    write('imported later', 200)
    late(200)
    now.server.link.arrivalsOf = () => [0]
    now.server.resync('ann', 'imported')
    await pass(1000)
    expect(texts(chat)).toEqual(['first', 'imported', 'imported later', 'last'])
  })

  it('takes in an imported message later than all others without a sound', async () => {
    await write(1)
    const chat = now.page.open('c')
    await pass(10)
    now.server.link.arrivalsOf = () => []
    const imported = { source: 'telegram', author: 'Bob', as: null, byMe: false } as const
    now.server.write('c', 'bob', 'Elsewhere', { imported })
    now.server.link.arrivalsOf = () => [0]
    now.server.resync()
    await pass(10)
    expect(texts(chat)).toEqual(['b0', 'Elsewhere'])
    expect(sounds.playReceived).not.toHaveBeenCalled()
    now.server.write('c', 'bob', 'Here')
    await pass(10)
    expect(sounds.playReceived).toHaveBeenCalledTimes(1)
  })

  it('shows what stands before when all that is loaded goes at once', async () => {
    await write(200)
    const chat = now.page.open('c')
    await pass(10)
    const isEmpty = vi.fn()
    const look = () => void (chat.now().loading || chat.now().messages.length || isEmpty())
    // Once it can be seen.
    chat.room.state.subscribe(() => queueMicrotask(look))
    const remove = async (ids: string[]) => {
      for (const id of ids) await now.server.connect('bob').deleteMessage(id)
    }
    const shown = () => chat.now().messages.map(({ id }) => id)
    await remove(shown())
    await pass(10)
    expect([texts(chat).at(-1), shown().length]).toEqual(['b139', 60])

    // Hidden here, the server still has them for a while.
    now.page.api.hideMessages = async ids => {
      await new Promise(done => setTimeout(done, 2000))
      await remove(ids)
    }
    void chat.operations.hide(shown())
    await pass(10_000)
    expect([texts(chat).at(-1), shown().length, isEmpty.mock.calls.length]).toEqual(['b79', 60, 0])
  })

  it('drops a message when its time has come', async () => {
    const expiresAt = new Date(Date.now() + 5000).toISOString()
    now.server.write('c', 'bob', 'Secret', { expiresAt })
    const chat = now.page.open('c')
    await pass(4900)
    expect(texts(chat)).toEqual(['Secret'])
    await pass(200)
    expect(texts(chat)).toEqual([])
  })
})

/** How many of the server's messages are missing from the first one shown on. */
function missing({ now: shown }: Pick<OpenedChat, 'now'>) {
  const ids = shown().messages.map(({ id }) => id)
  const all = now.server.messagesOf('c', 'ann')
  return all.slice(all.findIndex(({ id }) => id === ids[0])).filter(({ id }) => !ids.includes(id)).length
}

describe('around an old message', () => {
  const old = () => now.server.messagesOf('c', 'ann')[100]!.id

  it('what arrives is counted and stays out until one has read on to it', async () => {
    await write(600)
    const chat = now.page.open('c')
    await pass(100)
    chat.jump(old())
    await pass(100)
    await write(5)
    expect([texts(chat).at(-1), chat.now().hasNewer, chat.now().arrivedBelow]).toEqual(['b250', true, 5])
    now.server.resync()
    await pass(10_000)
    expect([texts(chat).at(-1), chat.now().arrivedBelow]).toEqual(['b250', 5])
    await now.server.connect('bob').deleteMessage(now.server.messagesOf('c', 'ann').at(-1)!.id)
    await pass(100)
    expect(chat.now().arrivedBelow).toBe(4)
    fail('listMessages')
    await chat.loadNewer()
    heal()
    await pass(3000)
    expect(texts(chat).at(-1)).toBe('b350')
    while (chat.now().hasNewer) await chat.loadNewer()
    await write(1)
    expect([missing(chat), chat.now().arrivedBelow, chat.room.around.focusId]).toEqual([0, 0, null])
  })

  it('the way back leads to the newest without a gap, also when one writes or the message is gone', async () => {
    await write(600)
    const chat = now.page.open('c')
    await pass(100)
    chat.jump(old())
    await pass(100)
    await write(60)
    chat.jump(null)
    expect(texts(chat).at(-1)).toBe('b599')
    await pass(100)
    expect([texts(chat).at(-1), missing(chat)]).toEqual(['b59', 0])

    chat.jump(old())
    await pass(100)
    void chat.send('Hello')
    expect(texts(chat).at(-1)).toBe('Hello pending')
    await pass(100)
    expect([texts(chat).at(-1), missing(chat)]).toEqual(['Hello sent', 0])

    chat.jump('nowhere')
    await pass(100)
    expect([texts(chat).at(-1), missing(chat), chat.room.around.focusId]).toEqual(['Hello sent', 0, null])
  })

  it('a message whose removal has failed does not come back under the old talk', async () => {
    await write(600)
    const chat = now.page.open('c')
    await pass(100)
    await chat.send('Hello')
    now.server.link.fateOf = ({ operation }) =>
      operation === 'deleteMessage' ? { there: 1000, lost: 'there' } : {}
    const removed = expect(chat.remove(chat.now().messages.at(-1)!.id)).rejects.toThrow()
    chat.jump(old())
    await pass(2000)
    await removed
    expect(texts(chat).at(-1)).toBe('b250')
  })
})

describe('read marks', () => {
  const marks = () => requests('markRead').length
  const say = async (text: string, ms = 0) => {
    now.server.write('c', 'bob', text)
    await pass(ms)
  }

  it('go out at once, and then every 2.5 seconds at most', async () => {
    const chat = now.page.open('c')
    await pass(5000)
    const before = marks()
    for (const text of ['one', 'two', 'three']) await say(text, 300)
    expect(marks() - before).toBe(1)
    await pass(5000)
    expect(marks() - before).toBe(2)
    expect(chat.markReadLocally).toHaveBeenCalledWith('c')
  })

  it('go out as soon when the clock was set back', async () => {
    now.page.open('c')
    await pass(5000)
    const before = marks()
    await say('one', 300)
    vi.setSystemTime(Date.now() - 7_200_000)
    await say('two', 3000)
    expect(marks() - before).toBe(2)
  })

  it('wait for the person, and then go out once', async () => {
    const chat = now.page.open('c')
    await pass(5000)
    const before = marks()
    await say('seen', 100)
    await say('just seen', 100)
    now.page.appActive.set(false)
    await pass(0)
    expect(marks() - before).toBe(2)
    chat.markReadLocally.mockClear()
    await say('unseen', 10_000)
    expect([marks() - before, chat.markReadLocally.mock.calls.length]).toEqual([2, 0])
    now.page.appActive.set(true)
    await pass(1000)
    expect(marks() - before).toBe(3)

    now.page.setReadsProbe(() => true)
    await say('locked', 10_000)
    expect(marks() - before).toBe(3)
    now.page.setReadsProbe(() => false)
    await pass(10_000)
    expect(marks() - before).toBe(4)
  })

  it('wait while another screen lies over the chat', async () => {
    const chat = now.page.open('c')
    await pass(5000)
    const before = marks()
    chat.hide()
    chat.markReadLocally.mockClear()
    await say('unseen', 10_000)
    expect([texts(chat), marks() - before, chat.markReadLocally.mock.calls.length]).toEqual([
      ['unseen'],
      0,
      0,
    ])
    chat.show()
    await pass(100)
    expect(marks() - before).toBe(1)
  })

  it('are tried three times, and not while the person is away', async () => {
    const chat = now.page.open('c')
    await pass(5000)
    fail('markRead')
    const start = Date.now()
    now.server.link.requests.length = 0
    await say('Hello', 10_000)
    expect(requests('markRead').map(({ at }) => at - start)).toEqual([0, 800, 2400])
    await say('Hello', 100)
    now.page.appActive.set(false)
    await pass(10_000)
    expect(marks()).toBe(4)
    heal()
    now.page.appActive.set(true)
    await pass(1000)
    expect(marks()).toBe(5)
    chat.close()
  })

  it('that never got there go out when the network is back', async () => {
    fail('markRead')
    now.page.open('c')
    await pass(10_000)
    heal()
    window.dispatchEvent(new Event('online'))
    await pass(1000)
    expect(marks()).toBe(4)
  })

  it('of a group wait until it is known whether it has topics', async () => {
    now.server.addChat({ id: 'g', kind: 'group', members: ['ann', 'bob'] })
    window.localStorage.setItem('velmo.cache.list', JSON.stringify(await now.page.api.listConversations()))
    fail('getConversation')
    now.page.open('g')
    await pass(10_000)
    expect(marks()).toBe(0)
    heal()
    await pass(60_000)
    expect(marks()).toBe(1)
  })

  it('of a channel wait until one follows it', async () => {
    now.server.addChat({ id: 'news', kind: 'channel', members: ['ann', 'bob'] })
    const { getConversation } = now.page.api
    const mine: Partial<ConversationView> = { handle: 'news' }
    now.page.api.getConversation = async id => ({ ...(await getConversation(id))!, ...mine })
    const chat = now.page.open('news')
    await pass(10_000)
    expect([marks(), chat.markReadLocally.mock.calls.length]).toEqual([0, 0])
    mine.myRole = 'member'
    await chat.refreshConversation()
    chat.reloadMessages()
    await pass(10)
    expect(marks()).toBe(1)
  })

  it.each([
    ['a group with topics', true, [0, 1]],
    ['any other group', false, [1, 1]],
  ])('for %s', async (_kind, topicsOn, [ofWhole, ofTopic]) => {
    const { getConversation, listConversations } = now.page.api
    now.server.addChat({ id: 'g', kind: 'group', members: ['ann', 'bob'] })
    now.page.api.getConversation = async id => ({ ...(await getConversation(id))!, topicsOn })
    // The list doesn't tell.
    window.localStorage.setItem('velmo.cache.list', JSON.stringify(await listConversations()))
    const whole = now.page.open('g')
    await pass(5000)
    expect(marks()).toBe(ofWhole)
    whole.close()
    now.server.link.requests.length = 0
    now.page.open('g', { topic: null })
    await pass(5000)
    expect(marks()).toBe(ofTopic)
  })
})

describe('what was missed', () => {
  const drop = () => {
    now.server.link.arrivalsOf = () => []
  }
  const looks = () =>
    requests('listMessages').filter(({ args }) => (args[1] as { after?: string }).after).length
  const loads = () =>
    requests('listMessages').filter(({ args }) => {
      const { after, quiet } = args[1] as { after?: string; quiet?: boolean }
      return !after && !quiet
    }).length

  it('comes within 15 seconds, with edits and deletions', async () => {
    await write(3)
    const chat = now.page.open('c')
    await pass(1000)
    drop()
    const [first, second] = now.server.messagesOf('c', 'bob')
    const translations = await import('@/lib/messenger/cache/translations')
    const key = translations.translationKey('en', { id: second!.id })
    translations.writeTranslations({ [key]: 'Second' })
    const bob = now.server.connect('bob')
    await bob.editMessage(first!.id, 'edited')
    await bob.deleteMessage(second!.id)
    await write(1)
    expect(texts(chat)).toEqual(['b0', 'b1', 'b2'])
    await pass(15_000)
    expect(texts(chat)).toEqual(['edited', 'b2', 'b0'])
    expect(translations.readTranslations([key])).toEqual({})
    expect(sounds.playReceived).toHaveBeenCalledTimes(1)
  })

  it('is asked for every 2 seconds after a return, and later every 4', async () => {
    await write(1)
    now.page.open('c')
    await pass(1000)
    now.page.appActive.set(false)
    await pass(1000)
    fail('listMessages')
    const before = looks()
    now.page.appActive.set(true)
    await pass(7000)
    expect(looks() - before).toBe(4)
    await pass(60_000)
    const later = looks()
    await pass(20_000)
    expect(looks() - later).toBeLessThanOrEqual(7)
  })

  it('may be so much that the history is read anew: after a long absence, and once a minute after a break', async () => {
    await write(1)
    now.page.open('c')
    await pass(1000)
    const leave = async (ms: number) => {
      now.page.appActive.set(false)
      await pass(ms)
      now.page.appActive.set(true)
      await pass(100)
      return loads()
    }
    expect([await leave(10_000), await leave(30_000)]).toEqual([1, 2])
    now.server.resync()
    await pass(5000)
    expect(loads()).toBe(2)
    await pass(10_000)
    now.server.resync()
    await pass(50)
    now.server.resync()
    await pass(50)
    expect(loads()).toBe(3)
    // What the second break hid must not stay hidden.
    await pass(60_000)
    expect(loads()).toBe(4)
  })

  it('before the live channel had joined shows once it has, and never under old messages', async () => {
    await write(200)
    const all = now.server.messagesOf('c', 'ann')
    const [old, newest] = [all[20]!, all.at(-1)!]
    const bob = now.server.connect('bob')
    now.server.link.joinsAfter = () => 2000
    const chat = now.page.open('c')
    const reactionsTo = (id: string) => chat.now().messages.find(message => message.id === id)?.reactions
    await pass(500)
    await bob.toggleReaction(newest.id, '👍', true)
    await pass(1000)
    expect(reactionsTo(newest.id)).toBeUndefined()
    await pass(1000)
    expect(reactionsTo(newest.id)).toMatchObject([{ emoji: '👍', count: 1 }])

    chat.jump(old.id)
    await pass(5000)
    expect([chat.now().hasNewer, chat.now().messages.at(-1)!.id === newest.id]).toEqual([true, false])
  })

  it('leaves no gap when a hundred messages are not enough', async () => {
    await write(1)
    const chat = now.page.open('c')
    await pass(30_000)
    drop()
    now.page.appActive.set(false)
    for (let i = 0; i < 3; i++) {
      await write(100)
      await pass(10_000)
    }
    now.server.link.fateOf = ({ args: [, query] }) =>
      (query as { after?: string })?.after ? { back: 6000 } : {}
    now.page.appActive.set(true)
    await pass(20_000)
    const shown = chat.now().messages.map(({ id }) => id)
    const all = now.server.messagesOf('c', 'ann').map(({ id }) => id)
    expect(shown).toEqual(all.slice(-shown.length))
    expect(chat.now().hasOlder).toBe(true)
  })
})

describe('a gap is found', () => {
  const every = async (ms: number, count: number) => {
    for (let i = 0; i < count; i++) {
      await write(1)
      await pass(ms)
    }
  }
  const deaf = () => {
    now.server.link.arrivalsOf = () => []
  }
  const hears = () => {
    now.server.link.arrivalsOf = () => [0]
  }

  it('that came while the first page was slow', async () => {
    await write(1)
    deaf()
    now.server.link.fateOf = ({ operation, args: [, query] }) =>
      operation === 'listMessages' && !(query as HistoryQuery).after ? { back: 18_000 } : {}
    const chat = now.page.open('c')
    await pass(1000)
    await write(1)
    hears()
    await pass(12_000)
    await write(1)
    await pass(600_000)
    expect(chat.now().messages).toHaveLength(3)
  })

  it('after a hundred messages in ten seconds', async () => {
    const chat = now.page.open('c')
    await pass(1000)
    await every(60, 120)
    await pass(15_000)
    deaf()
    await write(1)
    await pass(600_000)
    expect(chat.now().messages).toHaveLength(121)
  })

  it('when the chat was closed before anybody looked', async () => {
    const first = now.page.open('c')
    await every(3100, 5)
    deaf()
    await write(1)
    hears()
    await every(200, 62)
    first.close()
    const chat = now.page.open('c')
    await pass(600_000)
    expect(missing(chat)).toBe(0)
  })
})

it('what was read ahead does not take the place of what the chat has shown since', async () => {
  const { warmChats } = await import('@/providers/messenger/prefetch')
  await write(3)
  now.server.link.fateOf = ({ args: [, query] }) => ((query as HistoryQuery)?.quiet ? { back: 4000 } : {})
  warmChats(now.page.api, await now.page.api.listConversations(), 'en')
  await pass(5100)
  const chat = now.page.open('c')
  await pass(500)
  await chat.send('Hello')
  chat.close()
  await pass(5000)
  now.server.link.freeze()
  expect(texts(now.page.open('c')).at(-1)).toBe('Hello sent')
})

describe('in the desktop app', () => {
  let turn = (_: WindowState) => {}
  let state: WindowState = 'shown'
  const focus = vi.spyOn(document, 'hasFocus')
  const look = (focused: boolean) => {
    focus.mockReturnValue(focused)
    window.dispatchEvent(new Event(focused ? 'focus' : 'blur'))
  }
  beforeEach(() => {
    shell.isDesktop = true
    look(true)
    vi.stubGlobal('velmoDesktop', {
      windowState: () => state,
      onWindowState(listener: typeof turn) {
        turn = next => {
          state = next
          listener(next)
        }
        return () => {}
      },
    })
  })
  afterEach(() => {
    shell.isDesktop = false
    vi.unstubAllGlobals()
  })

  it('a chat in a window behind others stays up to date, and unread', async () => {
    await write(1)
    const chat = now.page.open('c')
    await pass(5000)
    look(false)
    await pass(0)
    const before = requests('markRead').length
    now.server.link.arrivalsOf = () => []
    now.server.write('c', 'bob', 'Hello')
    await pass(16_000)
    expect([texts(chat), requests('markRead').length]).toEqual([['b0', 'Hello'], before])
    look(true)
    await pass(100)
    expect(requests('markRead')).toHaveLength(before + 1)
  })

  it.each([
    [2000, []],
    [10_000, ['what was missed']],
    [61_000, ['what was missed', 'the history']],
  ])('after %i ms without the window it asks for %j', async (ms, expected) => {
    await write(1)
    now.page.open('c')
    await pass(20_000)
    turn('hidden')
    await pass(ms)
    now.server.link.requests.length = 0
    turn('shown')
    await pass(100)
    const asked = requests('listMessages').map(({ args }) => (args[1] as { after?: string }).after)
    expect(asked.map(after => (after ? 'what was missed' : 'the history'))).toEqual(expected)
  })
})
