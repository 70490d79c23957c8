/*
 * Decides what can be done with a message and in which order it is offered. actionRows gathers
 * facts about the message and the chat, and the two tables turn them into rows, each with a
 * handler and a condition; those that lack either are dropped. Dangerous rows are kept apart, so
 * that a menu can hold them in view under the scrolling ones. compactRows then splits a long list
 * into a first part and the rest. Nothing here keeps state, so the same input gives the same rows.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { fill } from '@/i18n/fill'
import { isPlayableVideoFile, isPoll, isVideoNote } from '@/lib/media-kinds/media-kinds'
import { isForwarded } from '@/lib/media-kinds/origin'
import { attachmentsOf } from '@/lib/media-kinds/photos'
import { type SaveKind, saveKindOf } from '@/lib/media-kinds/save-kind'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import type { MessageActionOptions } from '@/ui/chat/menu-inputs'
import type { IconName } from '@/ui/kit/glyphs'
import { bubbleKind, hasWords, isCard } from '@/ui/message/bubble-kind'

type Handler = (message: MessageView) => void

export type MessageActionRow = { key: string; icon: IconName; label: string; action: Handler; danger?: true }

/**
 * The options without their message, which may be null there but is certain here, and what both
 * tables need to know about it.
 */
type Facts = Omit<MessageActionOptions, 'message'> & {
  message: MessageView
  free: boolean
  /** The server has it. */
  sent: boolean
  saves: SaveKind | null
  isMine: boolean
  /** A place or a game, which shows none of its words. */
  card: boolean
}

/**
 * A row before it is decided. An undefined handler or condition counts as no.
 */
type Row = [
  key: string,
  icon: IconName,
  label: string,
  action: Handler | undefined,
  shown: boolean | undefined,
]

/**
 * Also used by the selection bar, so the menu and the bar agree on what can be forwarded.
 */
export const isForwardable = (message: MessageView) => !message.viewOnce && !isPoll(message)

/**
 * Words can be edited, and so can a message without words if its first attachment is a picture, a
 * file or a video that is no video note. A voice message without words has nothing to edit. The
 * refusals come first and hold even for someone with canEdit.
 */
const mayEditBody = ({ message, card, canCompose = true, canEdit }: Facts) => {
  const { body, imported, sticker, viewOnce, mine } = message
  const [first] = attachmentsOf(message)
  const editable =
    first && (['image', 'file'].includes(first.kind) || (first.kind === 'video' && !isVideoNote(first)))
  if (card || imported || sticker || isPoll(message) || isForwarded(message) || viewOnce) return false
  return canCompose && Boolean(mine || canEdit) && Boolean(body || editable)
}

/**
 * An album is told apart first because its label needs the count; the other kinds are looked up by
 * name, so a new kind needs its entry here.
 */
function saveLabel(kind: SaveKind, { chat }: UiDictionary): string {
  if (kind.kind === 'album') return fill(chat.saveAll, { count: kind.count })
  return { photo: chat.savePhoto, voice: chat.saveVoice, note: chat.saveVideo }[kind.kind]
}

function mainRows(facts: Facts, text: UiDictionary): Row[] {
  // Only an explicit false forbids writing; a chat that says nothing about canCompose allows it.
  const { message, card, free, sent, saves, pinnedId, translation, canCompose = true, canEdit } = facts
  const { chat, polls, comments, viewer, myGifs } = text
  const { body, sticker, poll, system } = message
  const [first] = attachmentsOf(message)
  const isVideo = first?.kind === 'video'
  // True only when there is a handler as well as something to save. It then takes the place of
  // save-video, so a video does not get two rows for the same thing; without onSaveMedia,
  // save-video stays.
  const savesMedia = Boolean(facts.onSaveMedia && saves)
  const pinned = pinnedId === message.id
  const translates = {
    translate: chat.translateAction,
    original: chat.showOriginal,
    translation: chat.showTranslation,
  }
  // A film sent as a plain file has the kind 'file', so it is known by its name and type. It gets
  // save-file, not the rows for videos.
  const isFilm = first?.kind === 'file' && isPlayableVideoFile(first.name ?? '', first.mime)
  return [
    ['reply', 'arrow-undo-outline', chat.reply, facts.onReply, sent && canCompose],
    [
      'quote',
      'chatbox-ellipses-outline',
      chat.quoteAction,
      facts.onQuote,
      sent && canCompose && hasWords(message) && free,
    ],
    [
      'forward',
      'arrow-redo-outline',
      chat.forwardAction,
      facts.onForward,
      sent && isForwardable(message) && free,
    ],
    ['share-link', 'share-outline', chat.shareLink, facts.onShareLink, sent && free],
    [
      'retract-vote',
      'arrow-undo-circle-outline',
      polls.retract,
      facts.onRetractVote,
      Boolean(poll?.mine && !poll.quiz && !poll.closed),
    ],
    ['close-poll', 'stop-circle-outline', polls.close, facts.onClosePoll, poll?.closed === false],
    ['select', 'checkmark-circle-outline', chat.selectAction, facts.onSelect, sent],
    [
      'save-media',
      'download-outline',
      saves ? saveLabel(saves, text) : '',
      facts.onSaveMedia,
      sent && free && savesMedia,
    ],
    ['save-video', 'download-outline', chat.saveVideo, facts.onSave, sent && free && !savesMedia && isVideo],
    ['save-gif', 'bookmark-outline', myGifs.saveFromChat, facts.onSaveGif, sent && free && isVideo],
    ['save-file', 'download-outline', chat.saveFile, facts.onSave, sent && free && isFilm],
    ['copy', 'copy-outline', chat.copyAction, facts.onCopy, Boolean(body) && !sticker && free],
    [
      'translate',
      'language-outline',
      translation ? translates[translation] : '',
      facts.onTranslate,
      Boolean(translation) && !card,
    ],
    ['edit', 'create-outline', chat.editAction, facts.onEdit, sent && mayEditBody(facts)],
    ['edit-photo', 'brush-outline', viewer.editPhoto, facts.onEditPhoto, sent && free],
    [
      'pin',
      pinned ? 'pin' : 'pin-outline',
      pinned ? chat.unpinAction : chat.pinAction,
      facts.onTogglePin,
      sent && !system,
    ],
    [
      'comments',
      'chatbubbles-outline',
      message.commentsOff ? comments.enablePost : comments.disablePost,
      facts.onToggleComments,
      sent && !system && (message.mine || canEdit),
    ],
  ]
}

const dangerRows = (facts: Facts, { chat, viewer }: UiDictionary): Row[] => [
  ['remove-photo', 'trash-outline', viewer.deletePhoto, facts.onRemovePhoto, true],
  ['delete', 'trash-outline', chat.deleteAction, facts.onDelete, facts.canDelete || facts.isMine],
  [
    'report',
    'flag-outline',
    chat.report,
    facts.onReport,
    !facts.message.mine && !facts.message.imported?.byMe,
  ],
]

/** What can be done with a message, in the order to show: a row is there only when its handler is. */
export function actionRows({ message, ...options }: MessageActionOptions, text: UiDictionary) {
  // No message gives two empty lists rather than null, so callers can count and draw them without
  // a check.
  if (!message) return { main: [], danger: [] }
  const { id, status, imported, mine } = message
  // Being sent takes more than a status: a draft's id rules it out whatever the status says. For
  // an imported message the import tells whether it is mine, not the message's own flag.
  const facts: Facts = {
    ...options,
    message,
    free: !options.locked,
    sent: !isDraft(id) && status !== 'pending' && status !== 'failed',
    saves: saveKindOf(message),
    isMine: imported ? imported.byMe : mine,
    card: isCard(bubbleKind(message)),
  }
  // An empty array makes flatMap leave the row out, and past this point each row has a handler.
  // The danger field is added only to dangerous rows and is otherwise absent, not false.
  const rowsOf = (rows: Row[], danger?: true): MessageActionRow[] =>
    rows.flatMap(([key, icon, label, action, shown]) =>
      action && shown ? { key, icon, label, action, ...(danger && { danger }) } : [],
    )
  return { main: rowsOf(mainRows(facts, text)), danger: rowsOf(dangerRows(facts, text), true) }
}

/**
 * The order here is the order shown in the short menu, whatever the order in the full one. Keys
 * that a message does not offer are skipped.
 */
const PREFERRED = ['reply', 'copy', 'edit', 'forward', 'save-media', 'save-video', 'translate']
const AT_MOST = 5
const PRIMARY_LIMIT = 4

/** A long menu begins with what is wanted most; the rest comes on demand. */
export function compactRows<Row extends { key: string }>(rows: readonly Row[]) {
  // Four rows and the one for "More" take as much room as five, so shortening a list of five would
  // gain nothing.
  if (rows.length <= AT_MOST) return { primary: rows, rest: [] }
  const wanted = PREFERRED.flatMap(key => rows.find(row => row.key === key) ?? [])
  const others = rows.filter(row => !wanted.includes(row))
  // The others fill up what the wanted ones leave free. With six rows of which only reply and copy
  // are wanted, those two come first, then the first two others.
  const primary = [...wanted.slice(0, PRIMARY_LIMIT), ...others].slice(0, PRIMARY_LIMIT)
  // The rest keeps the order of the full menu and holds the very same row objects.
  // MessageActionList relies on that when it looks up the first of them in the full list to move
  // the focus there.
  return { primary, rest: rows.filter(row => !primary.includes(row)) }
}
