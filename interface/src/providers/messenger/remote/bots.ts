/*
 * Gives the app its bot calls by way of database functions, one server function and file storage,
 * and reshapes what they answer. Answers count as foreign data: each field read passes through a
 * parser or a comparison, so a missing or odd value becomes a plain default. Calls that go through
 * order fail with what rpcFailure makes of a refusal, while several lookups answer null or an
 * empty list instead. Handles that pass by in myBots, createBot and botCommandsIn are also kept
 * with rememberBotHandle.
 */
import type { Bot, BotChanges, BotsApi } from '@/lib/messenger/areas/bots'
import { parseCommands, parseInlineAnswer, parseMenuApp } from '@/lib/messenger/bot-answers'
import { parseReplyMarkup } from '@/lib/messenger/reply-markup'
import { asText, isPlain, listOf } from '@/lib/messenger/untrusted'
import { answerOf, where } from './core/answer'
import { AVATARS, avatarUrl } from './core/avatars'
import { rememberBotHandle } from './core/bot-handles'
import { functionSaid, lostBefore } from './core/functions'
import type { Row } from './core/live'
import { photoFile, removeStored, storeFile } from './core/photo-queue'
import { missingFunction, type Refusal, rpcFailure } from './core/refusals'
import type { Remote } from './core/remote'

/**
 * The satisfies clause makes a new field of BotChanges a type error until it has a column here, so
 * updateMyBot can't send an undefined key.
 */
const columns = {
  name: 'name',
  description: 'description',
  shortDescription: 'short_description',
  commands: 'commands',
  privacy: 'privacy',
  joinGroups: 'join_groups',
  inline: 'inline',
  inlinePlaceholder: 'inline_placeholder',
} satisfies Record<keyof BotChanges, string>

/**
 * Empty text becomes null too, so callers have a single value for nothing to show.
 */
const some = (value: unknown) => asText(value) || null

export function bots({ db, me }: Remote) {
  // The comparisons set the defaults: privacy and joinGroups are on unless the row says exactly
  // false, inline and disabled are off unless it says exactly true. A row without these columns
  // thus gives privacy true and inline false.
  const botOf = (row: Row): Bot => ({
    id: row.id,
    handle: asText(row.handle),
    name: asText(row.name),
    avatarUrl: avatarUrl(db, row.avatar_path),
    tokenHint: some(row.token_hint),
    description: asText(row.description),
    shortDescription: asText(row.short_description),
    commands: parseCommands(row.commands),
    privacy: row.privacy !== false,
    joinGroups: row.join_groups !== false,
    inline: row.inline === true,
    inlinePlaceholder: asText(row.inline_placeholder),
    webhookUrl: some(row.webhook_url),
    webhookError: some(row.webhook_error),
    webhookErrorAt: some(row.webhook_error_at),
    pendingUpdates: Number(row.pending_updates) || 0,
    disabled: row.disabled === true,
    createdAt: row.created_at,
  })

  // A refusal is rethrown in the form rpcFailure gives it, and the answer itself is passed on
  // unshaped. Callers must therefore parse it or drop it.
  const order = (name: string, given: Row) =>
    answerOf(db.rpc(name, given)).catch((error: Refusal) => {
      throw rpcFailure(error)
    })

  return {
    async myBots() {
      // A server that lacks the function yields an empty list, so the screen shows no bots rather
      // than an error.
      const rows: Row[] = await answerOf(db.rpc('my_bots')).catch(where(missingFunction, []))
      for (const { id, handle } of rows) rememberBotHandle(id, asText(handle))
      return rows.map(botOf)
    },
    async createBot(name, handle) {
      const { data, error } = await db.functions.invoke('create-bot', { body: { name, handle } })
      if (error) {
        // The browser's own word for it, by which everybody knows a lost line.
        if (lostBefore(error)) throw error.context ?? error
        throw new Error((await functionSaid(error)).code || 'unknown_failed')
      }
      // The function can also refuse inside an answer that counts as a success. Without both an id
      // and a token as text nothing was made for the caller: { error: 'taken' } throws
      // Error('taken'), a code goes before that word, and an answer that is no object throws
      // 'unknown_failed'.
      const { id, token, code, error: word } = isPlain(data) ? data : ({} as Row)
      if (typeof id !== 'string' || typeof token !== 'string')
        throw new Error(asText(code) || asText(word) || 'unknown_failed')
      rememberBotHandle(id, handle)
      return { id, token }
    },
    async updateMyBot(botId, changes) {
      // Undefined means untouched and is dropped, while false, null and empty text are real
      // changes. So { joinGroups: false, inline: undefined } is sent as { join_groups: false }.
      const given = Object.entries(changes).filter(([, value]) => value !== undefined)
      const patch = Object.fromEntries(
        given.map(([name, value]) => [columns[name as keyof BotChanges], value]),
      )
      await order('update_my_bot', { p_bot: botId, p_patch: patch })
    },
    async setBotAvatar(botId, photo) {
      const folder = `${me.id}/bots/${botId}`
      // The time in the name gives a new picture a new path, so its address changes with it and
      // the old file stays whole until the bot points elsewhere.
      const name = `${Date.now()}.jpg`
      const path = `${folder}/${name}`
      await storeFile(db, path, await photoFile(photo), { bucket: AVATARS })
      // This must come between storing and removing: the bot never points at a file not yet
      // stored, and a refusal here leaves the former picture in place.
      await order('set_bot_avatar', { p_bot: botId, p_path: path })
      const { data } = await db.storage.from(AVATARS).list(folder)
      const old = (data ?? []).filter(file => file.name !== name).map(file => `${folder}/${file.name}`)
      // The new picture already counts, so a failed removal is swallowed. What it leaves lies in
      // the same folder and is listed again at the next change.
      if (old.length) await removeStored(db, old, AVATARS).catch(() => {})
      return avatarUrl(db, path) ?? ''
    },
    rotateBotToken: botId => order('rotate_bot_token', { p_bot: botId }),
    async deleteMyBot(botId) {
      await order('delete_my_bot', { p_bot: botId })
    },

    async botInfo(botId) {
      const { data: said } = await db.rpc('bot_info', { p_bot: botId })
      // The error isn't read, so a refusal and a lost line both end here as null.
      if (!isPlain(said)) return null
      return {
        description: asText(said.description),
        shortDescription: asText(said.short_description),
        commands: parseCommands(said.commands),
        inline: said.inline === true,
        inlinePlaceholder: asText(said.inline_placeholder),
        joinGroups: said.join_groups !== false,
        menuButton: parseMenuApp(said.menu_button),
      }
    },
    async botCommandsIn(conversationId) {
      const { data } = await db.rpc('bot_commands_in', { p_conversation: conversationId })
      const rows = listOf(data).filter(isPlain)
      // A row without a command in text is dropped by the empty list; the others each give one
      // entry, and their handles are remembered on the way.
      return rows.flatMap(({ bot_id, handle, command, description }) => {
        if (typeof command !== 'string') return []
        rememberBotHandle(asText(bot_id), asText(handle))
        return { botId: asText(bot_id), handle: asText(handle), command, description: asText(description) }
      })
    },
    async botKeyboardIn(conversationId, topic) {
      // An undefined topic asks for the whole conversation, a null one doesn't: undefined sends
      // p_whole true, null sends p_whole false, and p_topic is null in both. Merging the two would
      // lose that difference.
      const given = { p_conversation: conversationId, p_whole: topic === undefined, p_topic: topic ?? null }
      const [row] = (await answerOf(db.rpc('bot_keyboard_in', given)).catch(
        where(missingFunction, []),
      )) as Row[]
      return row ? { id: row.id, replyMarkup: parseReplyMarkup(row.reply_markup) ?? undefined } : null
    },
    async botWebAppInit(botId, conversationId = null) {
      const given = { p_bot: botId, p_conversation: conversationId }
      const { data } = await db.rpc('bot_webapp_init', given)
      // Without a hash in text the rest is of no use to the caller, so the answer is null as a
      // whole.
      if (!isPlain(data) || !asText(data.hash)) return null
      // Only text values go on; numbers, nulls and nested objects are left out, as the return type
      // promises strings.
      return Object.fromEntries(
        Object.entries(data).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
      )
    },

    pressBotButton: async (messageId, data) =>
      String(await order('press_bot_button', { p_message: messageId, p_data: data })),
    async botCallbackAnswer(callbackId) {
      const said = await order('bot_callback_answer', { p_id: callbackId })
      // Null says that there is no answer to show; an answer with neither text nor url is still an
      // object, with null in both.
      if (!isPlain(said)) return null
      return { text: some(said.text), showAlert: said.show_alert === true, url: some(said.url) }
    },
    botInlineQuery: async (handle, query, offset, conversationId) =>
      String(
        await order('bot_inline_query', {
          p_bot_handle: handle,
          p_query: query,
          p_offset: offset,
          p_conversation: conversationId,
        }),
      ),
    botInlineResults: async queryId =>
      parseInlineAnswer(await order('bot_inline_results', { p_id: queryId })),
    botInlineChoose: async (queryId, resultId, conversationId) =>
      asText(
        await order('bot_inline_choose', {
          p_query: queryId,
          p_result_id: resultId,
          p_conversation: conversationId,
        }),
      ),
    async addBotAdmin(conversationId, botId) {
      await order('add_bot_admin', { p_conversation: conversationId, p_bot: botId })
    },
  } satisfies BotsApi
}
