/*
 * Checks how a shown message list takes in pages, events, answers and edits. A seeded simulation
 * first plays a server against one person's list, delivering updates late, twice, shuffled or not
 * at all, and compares both once things are quiet. The tests after it pin single cases by hand:
 * which object stays the same, where a sent message lands, and what wins when both sides changed.
 * Drafts and their messages are paired by id alone, 'draft-x' with 'x'.
 */
import { expect, it } from 'vitest'
import {
  addMessages,
  addSent,
  applyChanges,
  applyPage,
  changeMessage,
  isUnsent,
  replaceDraft,
  withoutExpired,
  withoutMessages,
} from './chat-merge'
import { isDraft } from './ids'
import { applyReaction } from './message-list'
import { compareMessages, wholeTimes } from './message-order'
import type { MessageView } from './records/message'

type List = readonly MessageView[]

/**
 * Milliseconds after the start of March 2026 in UTC, as months count from zero. Small numbers thus
 * give readable orders.
 */
const at = (ms: number) => new Date(Date.UTC(2026, 2, 1) + ms).toISOString()
const message = (id: string, ms: number, more: Partial<MessageView> = {}): MessageView => ({
  id,
  body: id,
  senderId: 'p',
  createdAt: at(ms),
  mine: false,
  ...more,
})
const ids = (list: List) => list.map(({ id }) => id).join(' ')
const draft = (id: string, ms: number) => message(`draft-${id}`, ms, { mine: true, status: 'pending' })
/**
 * Names a draft id whether or not such a draft is in the list.
 */
const findDraft = ({ id }: { id: string }) => `draft-${id}`

/** The same numbers for the same seed. */
function randomOf(seed: number) {
  let state = seed
  return (below: number) => {
    // `Math.imul` and `>>> 0` keep the state a whole number from 0 to 2 ** 32 - 1, so a seed gives
    // the same round anywhere.
    state = (Math.imul(state, 1103515245) + 12345) >>> 0
    // Gives 0 up to `below` - 1, and 0 for a `below` of 0, which the steps rely on while the
    // server is empty.
    return Math.floor((state / 2 ** 32) * below)
  }
}

/** One person's list, while pages, events and answers reach it late, twice, in any order or never. */
function playRound(seed: number) {
  const random = randomOf(seed)
  const server: MessageView[] = []
  const deleted = new Set<string>()
  const onTheWay: (() => void)[] = []
  let shown: List = []
  let now = 0
  let names = 0

  // Each new list passes through here, so a fault shows at the step that made it and not just at
  // the end. Drafts are left out of the order check, but no id may stand twice, theirs included.
  const change = (next: List) => {
    const sent = next.filter(({ id }) => !isDraft(id))
    const expected = [...sent].sort(compareMessages)
    if (sent.some((each, i) => each !== expected[i]) || new Set(next.map(({ id }) => id)).size < next.length)
      throw new Error(`Out of order or twice, seed ${seed}: ${ids(next)}`)
    shown = next
  }
  const pageOf = (size: number) => wholeTimes(server, server.length - size, server.length)
  const arrive = (event: () => void) => {
    // 0, 1 or 2 copies: the event is lost, comes once or comes twice.
    for (let copies = random(3); copies > 0; copies--) onTheWay.push(event)
  }
  function write(id: string, mine: boolean) {
    // Two in one moment now and then.
    now += random(3)
    const written = message(id, now, { mine, ...(mine && { status: 'sent' }) })
    // Messages of one moment need the sort, as their order then rests on `compareMessages` and not
    // on who came first.
    server.push(written)
    server.sort(compareMessages)
    // `shown` is read on delivery, not now, so the event meets whatever the list has become.
    arrive(() => change(addMessages(shown, [written], { findDraft })))
    return written
  }
  const steps = [
    () => void write(`m${names++}`, false),
    () => {
      const id = `m${names++}`
      change([...shown, draft(id, now)])
      // One send in five never reaches the server; its draft simply stays.
      if (!random(5)) return
      const written = write(id, true)
      // Media carry the time of the sender's own clock.
      const answer = random(2) ? written : { ...written, createdAt: at(now + random(20) - 10) }
      // One answer in three is lost. Then the message itself, through `findDraft`, has to clear
      // the draft.
      if (random(3))
        onTheWay.push(() => change(addSent(withoutMessages(shown, [findDraft({ id })]), answer, false)))
    },
    () => {
      const place = random(server.length)
      if (!server[place]) return
      const edited = { ...server[place], body: `edit ${names++}`, editedAt: at(now) }
      // A new object takes the place, so copies already on their way still carry the old body.
      server[place] = edited
      arrive(() => change(applyChanges(shown, [{ ...edited, editedAt: edited.editedAt, deleted: false }])))
    },
    () => {
      // On an empty server `splice` gives nothing, and the step ends below.
      const [gone] = server.splice(random(server.length), 1)
      if (!gone) return
      deleted.add(gone.id)
      arrive(() => change(withoutMessages(shown, [gone.id])))
    },
    () => {
      // A page takes two deliveries: the question, then the answer. The list is remembered now,
      // the page is made when the question arrives, and it is applied later still, so changes can
      // fall into both gaps.
      const asked = shown
      const ask = () => {
        const page = pageOf(6)
        onTheWay.push(() => change(applyPage(shown, page, { asked, findDraft })))
      }
      onTheWay.push(ask)
    },
    () => {
      const first = shown.find(({ id }) => !isDraft(id))
      if (!first) return
      const asked = shown
      // Times in this one ISO form compare correctly as text.
      const older = server.filter(({ createdAt }) => createdAt < first.createdAt)
      const page = wholeTimes(older, older.length - 4, older.length)
      onTheWay.push(() => change(addMessages(shown, page, { asked })))
    },
  ]
  // Picks at random from what is waiting, so nothing keeps its order. With nothing waiting it does
  // nothing.
  const deliver = () => onTheWay.splice(random(onTheWay.length), 1)[0]?.()
  for (let step = 0; step < 60; step++) {
    if (random(2)) steps[random(steps.length)]!()
    else deliver()
  }
  // Ends, because a delivered question adds one answer and an answer adds nothing.
  while (onTheWay.length) deliver()

  // Quiet: what was missed comes with the next look.
  const asked = shown
  const changes = [
    ...server.map(({ id, body, editedAt = null }) => ({ id, body, editedAt, deleted: false })),
    ...[...deleted].map(id => ({ id, body: '', editedAt: null, deleted: true })),
  ]
  // The whole server list fills gaps first, then a page refreshes the newest, and the edits and
  // deletions come last to correct older bodies.
  change(addMessages(shown, pageOf(server.length), { asked, findDraft }))
  change(applyPage(shown, pageOf(6), { asked, findDraft }))
  change(applyChanges(shown, changes, asked))
  const unsent = shown.filter(isUnsent)
  const sent = shown.filter(each => !isUnsent(each))
  const summary = (list: List) => list.map(({ id, body }) => `${id}: ${body}`)
  // Drafts that never reached the server may remain. Only those whose message the server has are
  // reported, and there should be none.
  return {
    sent: summary(sent),
    server: summary(server),
    unsent: unsent.filter(({ id }) => server.some(other => id === `draft-${other.id}`)),
  }
}

it('shows what the server has, in its order and each once, whatever the line does', () => {
  for (let seed = 1; seed <= 400; seed++) {
    const { sent, server, unsent } = playRound(seed)
    // The seed stands on both sides, so a failure names the round to replay.
    expect({ seed, sent, unsent }).toEqual({ seed, sent: server, unsent: [] })
  }
})

it('replaces one object for one change, and none for a change of nothing', () => {
  const list = Array.from({ length: 500 }, (_, i) => message(`m${i}`, i))
  const reacted = changeMessage(list, 'm200', ({ reactions }) => ({
    reactions: applyReaction(reactions, { emoji: '👍', sticker: null }, true, false),
  }))
  expect(reacted.filter((each, i) => each !== list[i]).map(({ id }) => id)).toEqual(['m200'])

  // Equal values in new objects: only a comparison by value can lead back to the same list.
  const page = structuredClone(reacted.slice(-60))
  const same = [
    applyPage(reacted, page, { asked: reacted }),
    addMessages(reacted, page),
    applyChanges(reacted, [{ id: 'm9', body: 'm9', editedAt: null, deleted: false }]),
    withoutMessages(reacted, ['x']),
    withoutExpired(reacted, 0),
    changeMessage(reacted, 'm9', () => ({ body: 'm9' })),
  ]
  for (const next of same) expect(next).toBe(reacted)
})

it('takes a page for older than what changed here while it was on its way', () => {
  // Since the question, 'a' got a heart, 'b' was deleted, 'd' was edited and 'new' arrived. The
  // page knows none of it, but brings a comment count for 'd'.
  const asked = [message('a', 1), message('b', 2), message('c', 3), message('d', 4, { reactions: [] })]
  const heart = [{ emoji: '❤️', sticker: null, count: 1, mine: true }]
  const shown = [
    { ...asked[0]!, reactions: heart },
    asked[2]!,
    { ...asked[3]!, body: 'edited here' },
    message('new', 5),
    draft('x', 5),
  ]
  const page = [...asked.slice(0, 3), { ...asked[3]!, commentsCount: 2 }]
  const next = applyPage(shown, page, { asked })
  expect(ids(next)).toBe('a c d new draft-x')
  // The page differs from 'a' only in the reactions, which changed here, so the object itself
  // stays.
  expect(next[0]).toBe(shown[0])
  // Merged field by field: the body from here, the count from the page.
  expect(next[2]).toMatchObject({ body: 'edited here', commentsCount: 2 })
})

it('leaves what I sent where its draft stood, and puts it right once the server tells of it', () => {
  const mine = (ms: number) => message('x', ms, { mine: true, status: 'sent' })
  const shown = [message('a', 1), message('b', 4), draft('x', 9), draft('y', 9)]
  // Time 900 is far past the others, yet the answer just takes the draft's place, as only drafts
  // follow it.
  const sent = replaceDraft(shown, 'draft-x', mine(900), { hasOlder: false })
  expect(ids(sent)).toBe('a b x draft-y')
  // The server's time 3 moves it between 'a' at 1 and 'b' at 4.
  const copy = { ...mine(3), expiresAt: at(5000) }
  const settled = addMessages(sent, [copy])
  expect(ids(settled)).toBe('a x b draft-y')
  expect(settled[1]).toEqual(copy)
  // A copy without `expiresAt` doesn't take away the one already known.
  expect(addMessages(settled, [mine(3)])).toBe(settled)
  // Nor does a late answer move the message back to time 900.
  expect(addSent(settled, mine(900), false)).toBe(settled)
})

it('leaves what I sent in front of what I wrote after it, also when it comes before its answer', () => {
  const shown = [message('a', 0), draft('b', 10), draft('c', 20)]
  // Its time 5000 is later than the 20 of draft 'c', but drafts still to be sent stay behind it.
  expect(ids(addMessages(shown, [message('b', 5000, { mine: true })], { findDraft }))).toBe('a b draft-c')
})

it('puts a text that had arrived long before its answer where it belongs', () => {
  const shown = [message('a', 10), message('b', 40), draft('x', 9), draft('y', 9)]
  const replace = (ms: number) =>
    ids(replaceDraft(shown, 'draft-x', message('x', ms, { mine: true }), { hasOlder: true, isTimed: true }))
  // 50 is after 'b', so the draft's place is right. 20 goes between 10 and 40. 5 is older than the
  // list and, with older pages still to come, is left for them.
  expect([50, 20, 5].map(replace)).toEqual(['a b x draft-y', 'a x b draft-y', 'a b draft-y'])
})

it('gives a message its media when they can be had at last', () => {
  const attachment = { kind: 'image', url: 'x', mime: 'image/jpeg' } as const
  const shown = [message('a', 1, { mediaMissing: true }), message('b', 2)]
  const copy = message('a', 1, { attachments: [attachment] })
  expect(addMessages(shown, [message('a', 1, { mediaMissing: true })])).toBe(shown)
  // Still marked as missing, but with one attachment against none it is fuller, so it is taken and
  // the mark stays.
  const [first] = addMessages(shown, [{ ...copy, mediaMissing: true }])
  expect(first).toMatchObject({ attachments: [attachment], mediaMissing: true })
  const [filled] = addMessages(shown, [copy])
  // The mark is gone, and `attachment` is filled from the first of the attachments.
  expect(filled).toEqual({ ...message('a', 1), attachment, attachments: [attachment] })
})

it('drops what has run out, and keeps what has an unreadable end', () => {
  const shown = [message('a', 1, { expiresAt: at(50) }), message('b', 2, { expiresAt: 'x' }), message('c', 3)]
  // The end itself counts as run out: 50 goes at 50 and stays at 49. An unreadable date parses to
  // NaN, which is never <= now, so 'b' stays.
  expect(ids(withoutExpired(shown, Date.parse(at(50))))).toBe('b c')
  expect(withoutExpired(shown, Date.parse(at(49)))).toBe(shown)
})
