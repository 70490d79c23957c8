/*
 * Shows edits, deletions and reactions in the room first, then asks the server, and undoes them if
 * it refuses. Edits, photo changes and removals share a map of what the server is known to hold
 * for messages with a request under way. News from the server updates that map as well as the
 * list, so a refusal brings back the server's latest state and not merely what was on screen
 * before. Reactions don't use the map: they are undone by the opposite toggle.
 */
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { fewAtOnce } from '@/lib/few-at-once'
import { accountScope } from '@/lib/messenger/account-scope'
import type { MessengerApi } from '@/lib/messenger/api'
import type { MessageChange, MessagePatch } from '@/lib/messenger/areas/messages'
import { dropDeleted } from '@/lib/messenger/cache/deleted'
import {
  addMessages,
  applyChanges,
  changeMessage,
  patchedFields,
  withoutMessages,
} from '@/lib/messenger/chat-merge'
import { reactionKey, withOwnReaction } from '@/lib/messenger/message-list'
import type { Attachment, MessageView, Reaction } from '@/lib/messenger/records/message'
import { sameValue } from '@/lib/same-value'
import { serverNowIso } from '@/lib/server-time'
import { changeEverywhere, type Room } from './room'
import type { ChatOperations } from './session'
import { goBelow, reaches } from './stretch'
import { askInTurn, insist } from './turns'

const OWN_REACTIONS = 3

/**
 * An empty path counts as none, so the url is the key then.
 */
const keyOf = ({ path, url }: Attachment) => path || url
/**
 * The single attachment field mirrors the first of the list, and both must change together.
 */
const withAttachments = (attachments: Attachment[]) => ({ attachments, attachment: attachments[0] })
const allOf = ({ attachment, attachments }: MessageView) => attachments ?? (attachment ? [attachment] : [])

/** Hundreds may be chosen: the last ones would run out of time while they wait for the server. */
const inFew = fewAtOnce(5)

type Fields = Partial<MessageView>

/**
 * Fields hold the server's values, gone says that it told of a deletion, and waiting counts the
 * requests under way for this message.
 */
type Known = { fields: Fields; gone: boolean; waiting: number }

export type HearChanges = ReturnType<typeof createChanges>['hear']

/**
 * A name the message lacks is kept with undefined, so that a rollback also covers a field that
 * wasn't there before.
 */
const pick = (message: Fields | undefined, names: (keyof MessageView)[]): Fields =>
  Object.fromEntries(names.map(name => [name, message?.[name]]))

/** Changes of messages: shown at once, and taken back when the server refuses them. */
export function createChanges(room: Room) {
  const find = (messageId: string) => room.now().messages.find(({ id }) => id === messageId)
  const change = (messageId: string, next: (message: MessageView) => Fields) =>
    changeEverywhere(room, shown => changeMessage(shown, messageId, next))

  // Runs for deletions the server tells of as well as for one's own, since hear and takeAway both
  // emit here.
  room.changed.on(changes => {
    const deleted = changes.flatMap(({ id, deleted }) => (deleted ? id : []))
    dropDeleted(deleted)
    goBelow(room, deleted)
  })

  /** What the server holds of the messages that are being changed: several changes of one may be refused in a row. */
  const agreed = new Map<string, Known>()

  // Overlapping changes of one message get the same object, so each sees what the others have
  // learned. Every hold needs one release, or the entry would stay and serve old values to later
  // changes.
  function hold(messageId: string): Known {
    const known = agreed.get(messageId) ?? { fields: {}, gone: false, waiting: 0 }
    known.waiting += 1
    agreed.set(messageId, known)
    return known
  }
  function release(messageId: string, known: Known) {
    known.waiting -= 1
    if (!known.waiting) agreed.delete(messageId)
  }

  /** What the server tells of edits and deletions. It counts also when its answer to the same change is lost. */
  function hear(changes: readonly (MessageChange | MessagePatch)[], asked?: readonly MessageView[]) {
    for (const change of changes) {
      const known = agreed.get(change.id)
      // Remembered so that a refused removal doesn't bring back a message that the server has
      // deleted meanwhile.
      if (known && change.deleted) known.gone = true
      else if (known) Object.assign(known.fields, patchedFields(change))
    }
    changeEverywhere(room, shown => applyChanges(shown, changes, asked))
    room.changed.emit(changes)
  }

  /** Of a refused change only these fields go back, and only where nobody has changed them since. */
  async function tryChange<T>(
    messageId: string,
    fieldsOf: (message: MessageView) => Fields,
    ask: (api: MessengerApi) => Promise<T>,
  ): Promise<T | undefined> {
    const stillMine = accountScope(room.around.api)
    const message = find(messageId)
    // A message that isn't in the list has nothing to show or undo, but the request still goes
    // out.
    const fields = message ? fieldsOf(message) : {}
    const names = Object.keys(fields) as (keyof MessageView)[]
    const known = hold(messageId)
    // What is held already wins over what is shown. Take a body 'a', edited to 'b' and at once to
    // 'c': the second edit sees 'b' on screen but keeps 'a' as the server's. If both are refused,
    // the first leaves 'c' alone and the second goes back to 'a'. If the first is accepted, the
    // second goes back to 'b'.
    known.fields = { ...pick(message, names), ...known.fields }
    change(messageId, () => fields)
    try {
      const answer = await askInTurn(room, messageId, ask)
      Object.assign(known.fields, fields)
      return answer
    } catch (error) {
      // The request failed, yet the server's known values are the wanted ones: the change got
      // through and only its answer was lost. That counts as success. The time of the edit is left
      // out, as the one shown was set here and may differ from the server's.
      if (
        names.length &&
        names.every(name => name === 'editedAt' || sameValue(known.fields[name], fields[name]))
      )
        return
      // After a change of account the list isn't touched, but the caller still gets the error.
      if (stillMine())
        change(messageId, now =>
          pick(
            known.fields,
            names.filter(name => now[name] === fields[name]),
          ),
        )
      throw error
    } finally {
      release(messageId, known)
    }
  }

  async function takeAway(messageIds: string[], ask: (api: MessengerApi) => Promise<void>) {
    const [first] = messageIds
    if (!first) return
    const stillMine = accountScope(room.around.api)
    // Only messages in the list can be put back later; the other ids are still sent to the server.
    const gone = room.now().messages.filter(({ id }) => messageIds.includes(id))
    // An edit may still be on its way, and be refused as well.
    const known = gone.map(({ id }) => hold(id))
    for (const id of messageIds) room.gone.add(id)
    changeEverywhere(room, shown => withoutMessages(shown, messageIds))
    try {
      // The whole batch takes its turn under its first id.
      await askInTurn(room, first, ask)
      // Replies may have looked for them meanwhile.
      room.changed.emit(messageIds.map(id => ({ id, body: '', editedAt: null, deleted: true })))
    } catch (error) {
      for (const id of messageIds) room.gone.delete(id)
      // Puts the server's values over the copy taken before, since an edit shown at that time may
      // have been refused meanwhile. Messages the server has deleted stay away.
      const back = gone.flatMap((message, i) => (known[i]!.gone ? [] : { ...message, ...known[i]!.fields }))
      // The server has told of the deletion of all that were shown, so the failed request left
      // nothing undone.
      if (gone.length && !back.length) return
      if (stillMine())
        changeEverywhere(room, (shown, hasOlder, hasNewer) =>
          addMessages(shown, back.filter(reaches(shown, hasNewer)), { hasOlder }),
        )
      throw error
    } finally {
      for (const [i, { id }] of gone.entries()) release(id, known[i]!)
    }
  }

  const edit: ChatOperations['edit'] = async (messageId, text) => {
    const body = text.trim()
    if (!body) return
    const editedAt = serverNowIso()
    await tryChange(
      messageId,
      () => ({ body, editedAt }),
      api => api.editMessage(messageId, body),
    )
  }

  const replacePhoto: ChatOperations['replacePhoto'] = async (messageId, key, photo) => {
    const { uri: url, mime, width, height } = photo
    // The new picture keeps the old key as its path, so it can still be found when the answer
    // comes.
    const temporary: Attachment = { kind: 'image', url, mime, width, height, path: key }
    const replace = (message: MessageView, isOld: (each: Attachment) => boolean, next: Attachment) =>
      withAttachments(allOf(message).map(each => (isOld(each) ? next : each)))
    const sent = await tryChange(
      messageId,
      message => ({
        ...replace(message, each => keyOf(each) === key, temporary),
        editedAt: serverNowIso(),
      }),
      api => api.replaceMessagePhoto(messageId, key, photo),
    )
    // Matching the url too keeps this answer from overwriting a photo that was chosen after this
    // one.
    if (sent)
      change(messageId, message => replace(message, each => each.path === key && each.url === url, sent))
  }

  const removePhoto: ChatOperations['removePhoto'] = (messageId, key) =>
    tryChange(
      messageId,
      message => {
        const all = allOf(message)
        // The last photo isn't taken off the screen here: nothing is shown in advance, and the
        // server decides.
        return all.length > 1 ? withAttachments(all.filter(each => keyOf(each) !== key)) : {}
      },
      api => api.removeMessagePhoto(messageId, key),
    )

  const toggleReaction: ChatOperations['toggleReaction'] = async (messageId, emoji, sticker = null) => {
    const message = find(messageId)
    if (!message) return
    const { text } = room.around
    const own = (message.reactions ?? []).filter(({ mine }) => mine)
    const reaction = { emoji, sticker }
    // Emoji and sticker count together: the same emoji in its other form is still an addition,
    // handled as a swap below.
    const adding = !own.some(group => reactionKey(group) === reactionKey(reaction))
    // Once plain and once as a sticker: one replaces the other.
    const swapped = adding ? own.find(group => group.emoji === emoji) : undefined
    // A swap is allowed even with three of one's own, because it doesn't raise their number.
    if (adding && !swapped && own.length >= OWN_REACTIONS) return notice(text.dbErrors.too_many_reactions)

    /** Counts nothing twice: the server's own count may have come since. */
    const show = (each: Pick<Reaction, 'emoji' | 'sticker'>, added: boolean) => {
      room.reactedAt.set(messageId, Date.now())
      change(messageId, ({ reactions }) => withOwnReaction(reactions, each, added))
    }
    const stillMine = accountScope(room.around.api)

    if (swapped) show(swapped, false)
    show(reaction, adding)
    let dropped = false
    try {
      await askInTurn(room, messageId, async api => {
        // The old form goes first, on the server as on screen. If the second request fails,
        // dropped tells that the old one is already gone there and must be asked for again.
        if (swapped) await insist(() => api.toggleReaction(messageId, emoji, false, swapped.sticker))
        dropped = swapped !== undefined
        await insist(() => api.toggleReaction(messageId, emoji, adding, sticker))
      })
      room.reactedAt.set(messageId, Date.now())
    } catch (error) {
      // Another account is in use now: nothing is undone on screen, and no notice is shown.
      if (!stillMine()) return
      show(reaction, !adding)
      if (swapped) show(swapped, true)
      // One attempt without a message: the user hears of the failure below anyway.
      if (swapped && dropped)
        void askInTurn(room, messageId, api =>
          api.toggleReaction(messageId, emoji, true, swapped.sticker),
        ).catch(() => {})
      notice(text.common.error, errorText(error, text.common.retry))
    }
  }

  return {
    hear,
    onChanged: room.changed.on,
    edit,
    remove(messageId: string) {
      const stillMine = accountScope(room.around.api)
      return takeAway([messageId], api =>
        inFew(async () => {
          // The deletion may have waited for a free place, and the account may have changed in
          // that time.
          if (!stillMine()) throw new Error('account_left')
          await api.deleteMessage(messageId)
        }),
      )
    },
    // One request carries all the ids, whereas remove deletes a single message.
    hide: (messageIds: string[]) => takeAway(messageIds, api => insist(() => api.hideMessages(messageIds))),
    replacePhoto,
    removePhoto,
    toggleReaction,
    // Changes only what is shown: no request goes out, so there is nothing to take back.
    markExpiring(messageId: string, expiresAt: string) {
      change(messageId, () => ({ expiresAt }))
      // What is over already isn't drawn once more.
      room.endExpired()
    },
  }
}
