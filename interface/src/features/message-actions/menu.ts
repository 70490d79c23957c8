import { titleBarInset } from '@/lib/desktop/desktop'
import { haptics } from '@/lib/haptics'
import type { MessageView } from '@/lib/messenger/records/message'
import { entryId } from '@/lib/messenger/send-queue'
import { createStore } from '@/lib/store'
import { showToast } from '@/lib/toast'
import type { ChatActions } from '@/ui/chat/chat-actions'
import type { ChatBody } from '@/ui/chat/chat-body'
import type { MessageActionOptions } from '@/ui/chat/menu-inputs'
import { latestOf, messageNow } from '@/ui/chat/message-now'
import { messageRowsOf, perChat } from '@/ui/chat/parts'
import type { Rect } from '@/ui/kit/measure'
import { actionRows, compactRows, type MessageActionRow } from './action-rows'
import { fitMenu, roomIn } from './fit-menu'

/** Under the header, for the row of reactions over a bubble. */
const HEADER_OFFSET = 56 + 8
const PHOTO_HELD_MS = 2000
/** Below a pane. */
const PANE_MARGIN = 12

export type Subject = { message: MessageView; options: MessageActionOptions }

/** `bubble`: null for a tall message, which has no room beside it; `reactions`: the row of them at the message. */
export type Menu = Subject & { bubble: Rect | null; reactions: Rect | null }

export const menuIn = perChat(() => createStore<Menu | null>(null))
export const sheetIn = perChat(() => createStore<Subject | null>(null))

const heldPhotoIn = perChat(() => ({ id: '', photo: 0, at: 0 }))

/** The photo that the menu was asked for. */
function heldPhoto(body: ChatBody, { id }: MessageView): number | null {
  const held = heldPhotoIn(body)
  return held.id === id && Date.now() - held.at < PHOTO_HELD_MS ? held.photo : null
}

const isLocked = (body: ChatBody, { viewOnce }: MessageView) => body.now().guarded || viewOnce

function subjectOf(body: ChatBody, message: MessageView): Subject {
  const options = {
    locked: isLocked(body, message),
    ...messageRowsOf(message, body, heldPhoto(body, message)),
    message,
  }
  heldPhotoIn(body).id = ''
  return { message, options }
}

/** Where a menu would cover the reactions over its message, the sheet has room for both. */
function leavesReactions(body: ChatBody, { options }: Subject) {
  const { ceiling, bottom } = body.now().space
  const { innerWidth: width, innerHeight: height } = window
  const floorY = height - bottom - (body.embedded ? PANE_MARGIN : 0)
  const room = roomIn({ window: { width, height }, top: titleBarInset(), bottom: 0, floorY, ceiling })
  const { main, danger } = actionRows(options, body.text())
  const { primary, rest } = compactRows(main)
  const shown = primary.length + Math.min(1, rest.length)
  return fitMenu({ main: shown, danger: danger.length, ...room }).height <= room.roomy
}

/** How far the newest end is since the list made room for the menu; null when it wasn't in view. */
const farIn = perChat<{ far: number | null }>(() => ({ far: null }))

function makeRoom(body: ChatBody, missing: number) {
  const list = body.list.current
  if (!list || missing <= 0) return
  const wasNewest = list.offset() < HEADER_OFFSET
  list.by(missing)
  farIn(body).far = wasNewest ? list.offset() : null
}

/** Else whatever arrives next would stay half hidden below, unless the person has scrolled. */
function returnToNewest(body: ChatBody) {
  const made = farIn(body)
  const list = body.list.current
  if (list && made.far !== null && Math.abs(list.offset() - made.far) < 1) list.toNewest(true)
  made.far = null
}

export function closeMenu(body: ChatBody) {
  menuIn(body).set(null)
  body.set({ picked: null })
  returnToNewest(body)
}

function openSheet(body: ChatBody, id: string) {
  const message = messageNow(body, id)
  // What the menu was asked for counts for the sheet as well: one of several photos.
  const { options } = menuIn(body).get() ?? {}
  closeMenu(body)
  if (message)
    sheetIn(body).set(options ? { message, options: { ...options, message } } : subjectOf(body, message))
}

/** Runs what was chosen for the message, if it is still there and the chat has not been protected meanwhile. */
export function runFor(body: ChatBody, { message, options }: Subject, { key, action }: MessageActionRow) {
  const now = latestOf(body, message)
  if (!now) return
  const text = body.text()
  if (!options.locked && isLocked(body, now)) {
    const { main, danger } = actionRows({ ...options, message: now, locked: true }, text)
    if (![...main, ...danger].some(row => row.key === key))
      return showToast({ text: text.vanish.lockOnSomeone })
  }
  action(now)
}

export const menuActions = (body: ChatBody): ChatActions => ({
  onHoldPhoto: (id, photo) => void Object.assign(heldPhotoIn(body), { id, photo, at: Date.now() }),
  onActions(id, top) {
    const message = messageNow(body, id)
    if (!message || body.now().selection) return
    haptics.tap()
    body.close('stickers')
    // There is no menu beside a tall message: by key one would have to look for the way to it.
    if (top === undefined && document.activeElement?.matches('article :focus-visible'))
      return openSheet(body, id)
    const subject = subjectOf(body, message)
    if (top !== undefined && !leavesReactions(body, subject)) return sheetIn(body).set(subject)
    makeRoom(body, body.now().space.ceiling + HEADER_OFFSET - (top ?? Number.POSITIVE_INFINITY))
    menuIn(body).set({ ...subject, bubble: null, reactions: null })
    body.set({ picked: id })
  },
  onPlaced(id, bubble, reactions) {
    const menu = menuIn(body).get()
    if (menu && entryId(menu.message.id) === entryId(id)) menuIn(body).set({ ...menu, bubble, reactions })
  },
  onMore: id => openSheet(body, id),
  onDismissPicker: () => closeMenu(body),
  onPickReaction(id, emoji, sticker) {
    closeMenu(body)
    body.actions.onReact?.(id, emoji, sticker ?? null)
  },
})
