/*
 * Reads, sends, changes and searches the messages of the local messenger, all on the one store in
 * services. Reading narrows a chat to what it still shows, cuts a page from it, revives the media
 * and only then builds the views. Sending passes the topic gate, adds the message and sets off an
 * answer without waiting for it. Edits and deletions go into the store, are persisted and then
 * emitted, and watchMessages passes such events on to the chat they belong to. Deleted messages
 * are only marked, so they can still be looked up by id.
 */
import { initialsOf } from '@/lib/media-kinds/people'
import { stickerEmoji } from '@/lib/media-kinds/stickers'
import {
  type HistoryQuery,
  type MessageHit,
  type MessagesApi,
  SEARCH_IN_CHAT_PAGE,
} from '@/lib/messenger/areas/messages'
import { inFolder } from '@/lib/messenger/chat-filter'
import { uniqueNow } from '@/lib/messenger/clock'
import { compareMessages, wholeTimes } from '@/lib/messenger/message-order'
import { messageForm } from '@/lib/text/message-form'
import { createImportEar } from '@/providers/messenger/after-import'
import { colorForId } from '@/theme/tokens'
import { DEMO_BOT } from './core/demo-bot'
import { reviveMedia } from './core/kept-media'
import { simulatePeerReply } from './core/peer'
import type { DemoMessage, StoredMessage } from './core/records'
import { type DemoServices, isoOf, isUnexpired, myMessage, quoteOf } from './core/services'

const FIRST_PAGE = 60
const OLDER_PAGE = 100
/**
 * Together with the target itself this makes 300 messages.
 */
const BEFORE_TARGET = 149
const AFTER_TARGET = 150

const SEARCH_PAGE = 40

/**
 * The list must be in order of time, as pages are cut by position. When several fields are given,
 * after wins over before, and before over around. wholeTimes keeps messages of one time together,
 * because the next page asks strictly for earlier or later ones and would skip the rest of a split
 * group.
 */
function pageOf(list: StoredMessage[], { after, before, around }: HistoryQuery): StoredMessage[] {
  if (after) return list.filter(({ createdAt }) => createdAt > after)
  if (before) {
    const older = list.filter(({ createdAt }) => createdAt < before)
    return wholeTimes(older, older.length - OLDER_PAGE, older.length)
  }
  const target = around ? list.findIndex(({ id }) => id === around) : -1
  // With the target at place 9 this asks for -140 to 160, which gives the messages from 0 to 159.
  if (target >= 0) return wholeTimes(list, target - BEFORE_TARGET, target + AFTER_TARGET + 1)
  // An unknown target ends here too, with the newest page.
  return wholeTimes(list, list.length - FIRST_PAGE, list.length)
}

/** Whoever is in the chat answers: a bot, where it was meant, otherwise somebody else. */
async function answer(services: DemoServices, message: DemoMessage) {
  const { conversationId, topicId = null } = message
  if (services.conversationOf(conversationId)?.memberIds.includes(DEMO_BOT)) {
    // Loaded only when the bot is a member. The services may end during the wait, so they are
    // checked before anything answers, and a true result from answerAsBot keeps the peer from
    // replying as well.
    const { answerAsBot } = await import('./core/demo-bot-answers')
    if (services.timers.ended() || answerAsBot(services, message)) return
  }
  simulatePeerReply(services, conversationId, topicId)
}

export function messages(services: DemoServices) {
  const { state, messages: book, viewOf, persist, messageChanged, listChanged } = services

  /** What a chat still shows, of one topic when one is asked for. */
  function shown(conversationId: string, topic?: string | null) {
    // A topic of undefined takes in all topics, while null asks for just the messages that have
    // none.
    return book
      .of(conversationId)
      .filter(
        message =>
          !message.deleted &&
          isUnexpired(message) &&
          (topic === undefined || (message.topicId ?? null) === topic),
      )
  }

  // A direct chat takes the colour of the other person, and other chats get one from their id. The
  // writer is shown by the first word of the name, and not at all for my own messages.
  function hitOf(message: StoredMessage): MessageHit {
    const { id, conversationId, body, createdAt } = message
    const conversation = services.conversationOf(conversationId)
    const title = conversation ? services.titleOf(conversation) : 'Диалог'
    const peer = conversation?.kind === 'dm' ? services.personOf(services.peerOf(conversation)) : undefined
    const { mine, name } = services.writerOf(message)
    return {
      id,
      conversationId,
      conversationTitle: title,
      initials: initialsOf(title),
      color: peer?.avatarColor ?? colorForId(conversationId),
      body,
      createdAt,
      mine,
      authorName: mine ? undefined : name?.split(' ')[0],
    }
  }

  async function deleteMessage(messageId: string) {
    // An id that isn't in the store ends here, without an event.
    if (!book.edit(messageId, { deleted: true })) return
    persist()
    messageChanged.emit({ id: messageId, body: '', editedAt: null, deleted: true })
    listChanged.emit()
  }

  // Events carry just a message id, so the chat is looked up in the store. This works for deleted
  // messages too, or open chats would never hear of a deletion.
  const isIn = (conversationId: string, messageId: string) =>
    book.find(messageId)?.conversationId === conversationId

  return {
    // Whatever changes here reaches open chats at once.
    listChanges: async () => [],
    async firstMessageFrom(conversationId, time, topicId) {
      // Goes through all messages instead of trusting their order. Of several with the same
      // earliest time, the first one met stays.
      let first: StoredMessage | undefined
      for (const message of shown(conversationId, topicId)) {
        if (message.createdAt >= time && (!first || message.createdAt < first.createdAt)) first = message
      }
      return first ? { id: first.id, createdAt: first.createdAt } : null
    },
    async messagesByIds(conversationId, ids) {
      // The result follows the order of the store and not that of the ids, and ids that are
      // unknown or no longer shown are simply absent.
      const found = shown(conversationId).filter(({ id }) => ids.includes(id))
      await reviveMedia(found)
      return found.map(viewOf)
    },
    async listMessages(conversationId, query = {}) {
      const page = pageOf(shown(conversationId, query.topic), query)
      await reviveMedia(page)
      return page.map(viewOf)
    },
    watchMessages(conversationId, onInsert, onUpdate, onReaction, onPeerRead, onResync) {
      const ear = createImportEar(() => onResync?.('imported'))
      // Each entry is the function that ends one subscription, and the returned function must run
      // them all. A new subscription belongs in this list, or it would outlive the chat.
      const stops = [
        ear.stop,
        services.imported.on(id => {
          if (id === conversationId) ear.hear()
        }),
        services.messageAdded.on(message => {
          if (!isIn(conversationId, message.id)) return
          onInsert(message)
          // Whoever answers has read what stands above.
          if (!message.mine) onPeerRead?.(message.createdAt)
        }),
        messageChanged.on(patch => {
          if (isIn(conversationId, patch.id)) onUpdate?.(patch)
        }),
        services.reactionChanged.on(reaction => {
          if (isIn(conversationId, reaction.messageId)) onReaction?.(reaction)
        }),
      ]
      return () => {
        for (const stop of stops) stop()
      }
    },
    async toggleReaction(messageId, emoji, on, stickerId) {
      // A reaction is stored as the emoji alone or as "emoji|sticker". Comparing only the part
      // before the bar finds it whatever its sticker, so 👍 followed by 👍 with pack/cat leaves one
      // entry, placed at the end.
      const others = (book.find(messageId)?.reactions ?? []).filter(key => key.split('|')[0] !== emoji)
      const mine = stickerId ? `${emoji}|${stickerId}` : emoji
      book.edit(messageId, { reactions: on ? [...others, mine] : others })
      persist()
    },
    async sendMessage(
      conversationId,
      body,
      replyToId = null,
      topicId = null,
      quote = null,
      effect = null,
      _clientId,
      stickers = [],
    ) {
      services.topicGate(conversationId, topicId)
      // At most ten stickers are kept, and without any the field is left off.
      const message: DemoMessage = myMessage({
        conversationId,
        body,
        replyToId,
        topicId,
        replyQuote: quoteOf(book, replyToId, quote),
        effect,
        ...(stickers.length > 0 && { stickers: stickers.slice(0, 10) }),
      })
      const view = services.add(message)
      // Not awaited, so the sender gets the message back before any bot code is loaded.
      void answer(services, message)
      return view
    },
    // The body holds the id of the sticker and not words, which is why both searches pass over
    // stickers.
    async sendSticker(conversationId, stickerId, replyToId = null, topicId = null) {
      services.topicGate(conversationId, topicId)
      const view = services.add(
        myMessage({
          conversationId,
          body: stickerId,
          replyToId,
          topicId,
          sticker: true,
          stickerEmoji: stickerEmoji(stickerId) ?? null,
        }),
      )
      simulatePeerReply(services, conversationId, topicId)
      return view
    },
    async editMessage(messageId, body) {
      const editedAt = isoOf(uniqueNow())
      if (!book.edit(messageId, { body, editedAt })) return
      persist()
      messageChanged.emit({ id: messageId, body, editedAt, deleted: false })
      listChanged.emit()
    },
    deleteMessage,
    async hideMessages(messageIds) {
      // Hiding is the same as deleting here, one after another, with events for each message
      // found.
      for (const id of messageIds) await deleteMessage(id)
    },
    canHideMessages: () => true,
    async searchInChat(conversationId, query, { topic, before } = {}) {
      const words = messageForm(query).trim()
      // An empty text is part of every other text, so without this a blank query would find the
      // whole chat.
      if (!words) return []
      // Reads the store directly and not through shown, so expired messages are found as well.
      const found = book
        .of(conversationId)
        .filter(
          ({ deleted, sticker, topicId = null, createdAt, body }) =>
            !deleted &&
            !sticker &&
            (topic === undefined || topicId === topic) &&
            (!before || createdAt < before) &&
            messageForm(body).includes(words),
        )
        .sort((a, b) => compareMessages(b, a))
      // The hits run from new to old, and the page may grow so that hits of one time stay
      // together. The caller passes the time of the last hit as before to get the next page.
      return wholeTimes(found, 0, SEARCH_IN_CHAT_PAGE).map(({ id, createdAt }) => ({ id, createdAt }))
    },
    async searchMessages(query, range) {
      const words = messageForm(query).trim()
      if (words.length < 2) return []
      // A conversation that isn't found is judged as a direct chat with that id, while the fields
      // of a found one replace these defaults.
      const within = (id: string) =>
        !range || inFolder({ id, kind: 'dm', ...services.conversationOf(id) }, range)
      // The range is applied before the cut, so that up to 40 hits come from the folder itself.
      // The last 40 in the store are taken and turned round, which puts the latest added first.
      return state.messages
        .filter(({ deleted, sticker, body }) => !deleted && !sticker && messageForm(body).includes(words))
        .filter(({ conversationId }) => within(conversationId))
        .slice(-SEARCH_PAGE)
        .reverse()
        .map(hitOf)
    },
    viewOnceMedia: async (_messageId, attachment) => attachment,
    // The code for previews is loaded only when a link is first asked about.
    linkPreview: async link => (await import('./link-preview')).linkPreview(link),
  } satisfies MessagesApi
}
