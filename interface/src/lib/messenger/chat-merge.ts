import { attachmentsOf } from '@/lib/media-kinds/photos'
import { sameValue } from '@/lib/same-value'
import { serverNow } from '@/lib/server-time'
import type { MessageChange, MessagePatch } from './areas/messages'
import { isDraft } from './ids'
import { insertByTime, olderToKeep } from './message-list'
import { compareMessages } from './message-order'
import type { MessageView } from './records/message'

// Whatever changes a chat's messages on the screen goes through these few steps. What didn't change stays the very
// same object, up to the whole list: a thousand bubbles then stay as they are.

type List = readonly MessageView[]

/** Which unsent message turned out to be this one of the server's, if any. */
type FindDraft = (sent: MessageView) => string | null

const noDraft: FindDraft = () => null

export const isUnsent = ({ status }: MessageView) => status === 'pending' || status === 'failed'

const byId = (list: List) => new Map(list.map(message => [message.id, message]))

const unlessSame = (before: List, after: List): List =>
  before.length === after.length && after.every((message, i) => message === before[i]) ? before : after

/** The message with these fields, or the same object when it has them. */
function withFields(message: MessageView, fields: Partial<MessageView>): MessageView {
  const changed = Object.entries(fields).some(
    ([name, value]) => !sameValue(message[name as keyof MessageView], value),
  )
  return changed ? { ...message, ...fields } : message
}

export function changeMessage(
  shown: List,
  id: string,
  change: (message: MessageView) => Partial<MessageView>,
): List {
  const place = shown.findIndex(message => message.id === id)
  if (place < 0) return shown
  const message = shown[place]!
  const next = withFields(message, change(message))
  return next === message ? shown : shown.with(place, next)
}

export function withoutMessages(shown: List, ids: Iterable<string>): List {
  const gone = new Set(ids)
  return gone.size
    ? unlessSame(
        shown,
        shown.filter(({ id }) => !gone.has(id)),
      )
    : shown
}

/** The media that could not be reached before. */
function withMedia(message: MessageView, copy: MessageView): MessageView {
  const { attachment = copy.attachments?.[0], attachments, mediaMissing } = copy
  const isFuller = !mediaMissing || attachmentsOf(copy).length > attachmentsOf(message).length
  if (!attachment || !isFuller || (message.attachment && !message.mediaMissing)) return message
  const { mediaMissing: _, ...rest } = message
  return { ...rest, attachment, attachments, ...(mediaMissing && { mediaMissing }) }
}

export function fillMedia(shown: List, copies: List): List {
  const found = byId(copies)
  return unlessSame(
    shown,
    shown.map(message => {
      const copy = found.get(message.id)
      return copy ? withMedia(message, copy) : message
    }),
  )
}

/** The nearest messages that the server has. */
const besides = (list: List, place: number) => [
  list.findLast(({ id }, i) => i < place && !isDraft(id)),
  list.find(({ id }, i) => i > place && !isDraft(id)),
]

/** These may have changed since the copy was made. */
const CHANGING = [
  'reactions',
  'editedAt',
  'replyMarkup',
  'effect',
  'attachment',
  'attachments',
  'mediaMissing',
]

/** The answer to a send is short: a sticker's sound or the comment of a forward comes with the server's copy. */
const blanksOf = (message: MessageView, copy: MessageView): Partial<MessageView> =>
  Object.fromEntries(
    Object.entries(copy).filter(
      ([name, value]) =>
        value != null && message[name as keyof MessageView] == null && !CHANGING.includes(name),
    ),
  )

/** What I sent stands where its draft stood, perhaps by this page's clock, until the server tells its times. */
function settle(shown: List, copy: MessageView): List {
  const place = shown.findIndex(({ id }) => id === copy.id)
  const message = shown[place]
  if (!message) return shown
  const { createdAt, status } = copy
  const settled = withFields(message, {
    ...blanksOf(message, copy),
    ...(compareMessages(message, copy) && { createdAt, status }),
  })
  const [before, after] = besides(shown, place)
  if ((!before || compareMessages(before, copy) < 0) && (!after || compareMessages(copy, after) < 0))
    return settled === message ? shown : shown.with(place, settled)
  const end = shown.findLastIndex(({ id }) => !isDraft(id)) + 1
  return [...insertByTime(withoutMessages(shown.slice(0, end), [copy.id]), settled), ...shown.slice(end)]
}

type AddOptions = {
  findDraft?: FindDraft
  /** The list as it stood when the server was asked: what was deleted since doesn't come back. */
  asked?: List
  /** Older pages are still to come. What stands before the list then comes with them: alone it would hide a gap. */
  hasOlder?: boolean
}

/** Takes in messages of the server, in its order: an older page, what was missed, what has just arrived or was sent. */
export function addMessages(
  shown: List,
  messages: List,
  { findDraft = noDraft, asked = [], hasOlder = false }: AddOptions = {},
): List {
  // The answer to a send may come after the message itself.
  const placed = messages.reduce((list, message) => {
    const draftId = message.mine && findDraft(message)
    return draftId ? replaceDraft(list, draftId, message, { hasOlder, isTimed: true }) : list
  }, shown)
  const list = messages.filter(({ mine }) => mine).reduce(settle, fillMedia(placed, messages))
  const known = byId([...asked, ...list])
  const oldest = list.find(({ id }) => !isDraft(id))
  const isBefore = (message: MessageView) => oldest !== undefined && compareMessages(message, oldest) < 0
  const fresh = messages.filter(message => !known.has(message.id) && !(hasOlder && isBefore(message)))
  if (!fresh.length) return list
  return isBefore(fresh.at(-1)!) ? [...fresh, ...list] : fresh.reduce(insertByTime, list)
}

/** Takes in what I sent, unless it has come by itself before the answer. */
export const addSent = (shown: List, sent: MessageView, hasOlder: boolean): List =>
  shown.some(({ id }) => id === sent.id) ? fillMedia(shown, [sent]) : addMessages(shown, [sent], { hasOlder })

/**
 * A sent message takes its draft's place. In front of other drafts it stays there: they are still to come. `isTimed`: it
 * has the server's time. Only its first answer may have been lost, and others have written since it arrived.
 */
export function replaceDraft(
  shown: List,
  draftId: string,
  sent: MessageView,
  { hasOlder, isTimed = false }: { hasOlder: boolean; isTimed?: boolean },
): List {
  const place = shown.findIndex(({ id }) => id === draftId)
  const others = withoutMessages(shown, [draftId])
  const isNext = place >= 0 && others.slice(place).every(({ id }) => isDraft(id))
  // My media may still have the time of this page's clock.
  const last = others.findLast(({ id, attachment }, i) => i < place && !isDraft(id) && !attachment)
  const isLate = isTimed && last !== undefined && compareMessages(sent, last) < 0
  if (!isNext || isLate || others.some(({ id }) => id === sent.id)) return addSent(others, sent, hasOlder)
  return others.toSpliced(place, 0, sent)
}

/** What changed here while the answer was on its way is newer than the answer. */
function takeFresh(before: MessageView | undefined, now: MessageView | undefined, fresh: MessageView) {
  if (!now) return fresh
  const merged = { ...(fresh.mediaMissing ? withMedia(fresh, now) : fresh) } as Record<string, unknown>
  if (before && before !== now) {
    const [old, present] = [before, now] as unknown as Record<string, unknown>[]
    for (const name of new Set([...Object.keys(before), ...Object.keys(now)]))
      if (old![name] !== present![name]) merged[name] = present![name]
  }
  // My own clock may be wrong.
  merged.createdAt = fresh.createdAt
  if (now.status === 'read') merged.status = 'read'
  return sameValue(now, merged) ? now : (merged as unknown as MessageView)
}

/** Takes over what a page of the server says of shown messages. None comes or goes. */
export function refreshMessages(shown: List, page: List, asked: List): List {
  const before = byId(asked)
  const fresh = byId(page)
  return unlessSame(
    shown,
    shown.map(message => {
      const copy = fresh.get(message.id)
      return copy ? takeFresh(before.get(message.id), message, copy) : message
    }),
  )
}

type PageContext = {
  /** The list as it stood when the page was asked for. */
  asked: List
  findDraft?: FindDraft
}

/** Puts a fresh page in the place of the shown list, and keeps what the server had not told yet. */
export function applyPage(shown: List, page: List, { asked, findDraft = noDraft }: PageContext): List {
  const before = byId(asked)
  const now = byId(shown)
  const inPage = new Set(page.map(({ id }) => id))
  const sent = new Set(page.map(message => (message.mine ? findDraft(message) : null)))
  const others = shown.filter(({ id }) => !inPage.has(id) && !sent.has(id))

  const fresh = page
    .filter(({ id }) => now.has(id) || !before.has(id))
    .map(message => takeFresh(before.get(message.id), now.get(message.id), message))
  const first = page[0]
  const arrived = others.filter(
    message =>
      !isUnsent(message) && !before.has(message.id) && (!first || compareMessages(first, message) <= 0),
  )
  const list = arrived.reduce(insertByTime, [...olderToKeep(shown, page), ...fresh])
  return unlessSame(shown, [...list, ...others.filter(isUnsent)])
}

/** Edits and deletions. `asked`: when they were asked for; what was edited here since then is newer. */
export function applyChanges(
  shown: List,
  changes: readonly (MessageChange | MessagePatch)[],
  asked?: List,
): List {
  if (!changes.length) return shown
  const before = asked && byId(asked)
  const patches = new Map(changes.map(change => [change.id, change]))
  const list = shown.flatMap(message => {
    const patch = patches.get(message.id)
    if (!patch) return message
    if (patch.deleted) return []
    const old = before?.get(message.id)
    const stale = old && (old.body !== message.body || old.editedAt !== message.editedAt)
    return stale ? message : withFields(message, patchedFields(patch))
  })
  return unlessSame(shown, list)
}

const OPTIONAL = ['commentsCount', 'commentsOff', 'expiresAt', 'effect', 'replyMarkup'] as const

export function patchedFields(patch: MessagePatch): Partial<MessageView> {
  const fields: Record<string, unknown> = { body: patch.body, editedAt: patch.editedAt }
  for (const name of OPTIONAL) if (patch[name] !== undefined) fields[name] = patch[name] ?? undefined
  if (patch.attachments) {
    fields.attachments = patch.attachments
    fields.attachment = patch.attachments[0]
    fields.mediaMissing = patch.mediaMissing
  }
  return fields
}

/** Leaves out what has run out. */
export function withoutExpired(shown: List, now = serverNow()): List {
  return unlessSame(
    shown,
    shown.filter(({ expiresAt }) => !expiresAt || !(Date.parse(expiresAt) <= now)),
  )
}
