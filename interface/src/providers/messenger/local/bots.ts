/*
 * Plays the server's part for bots: making and changing them, their buttons, commands and inline
 * answers. A bot lives in two places: its settings in the `registered` map in memory, its name and
 * picture also with the people of the shared state, and operations join the two by id. Presses and
 * inline queries take two steps: the first call returns an id, and a later one asks with it until
 * the answer is ready. Refusals are errors whose message is a BT code.
 */
import { config } from '@/lib/config'
import type { Bot, BotChanges, BotCommand, BotsApi, CallbackAnswer } from '@/lib/messenger/areas/bots'
import { activeReplyKeyboard } from '@/lib/messenger/reply-markup'
import { cutText } from '@/lib/text/cut'
import { colorForId } from '@/theme/tokens'
import { DEMO_BOT, DEMO_BOT_NAME } from './core/demo-bot'
import { inlineAnswerTo, LIKE, LIKED } from './core/demo-bot-answers'
import { ME, type StoredMessage } from './core/records'
import { type DemoServices, isoOf, letters, myMessage } from './core/services'

/**
 * The demo bot counts as well, which leaves room for 19 more.
 */
const MOST_BOTS = 20
const FIRST_NUMBER = 7_000_001
/**
 * Shorter than `ANSWER_MS`, so the new label is announced 100 ms before the answer to the press is
 * ready.
 */
const RELABEL_MS = 350
const ANSWER_MS = 450
const RESULTS_MS = 350

const SIGNS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

const newId = (kind: string) => `${kind}-${Date.now()}-${letters(5)}`

/** It opens nothing: there is no server to ask with it. */
function newToken(number: number) {
  const secret = Array.from({ length: 35 }, () => SIGNS[Math.floor(Math.random() * SIGNS.length)])
  return `${number}:${secret.join('')}`
}

/**
 * What a bot has until `updateMyBot` changes it. Inline is off, so `botInlineQuery` refuses a new
 * bot at first.
 */
const newBot = (id: string, handle: string, name: string): Bot => ({
  id,
  handle,
  name,
  tokenHint: null,
  description: '',
  shortDescription: '',
  commands: [],
  privacy: true,
  joinGroups: true,
  inline: false,
  inlinePlaceholder: '',
  webhookUrl: null,
  webhookError: null,
  webhookErrorAt: null,
  pendingUpdates: 0,
  disabled: false,
  createdAt: isoOf(Date.now()),
})

const demoBot = (): Bot => ({
  ...newBot(DEMO_BOT, 'demobot', DEMO_BOT_NAME),
  tokenHint: 'dEm0',
  description:
    'Показывает кнопки под сообщениями, клавиатуру над полем ввода и ответы прямо при наборе. Нажмите /start.',
  shortDescription: 'Попробуйте кнопки и команды',
  commands: [
    { command: 'start', description: 'Кнопки под сообщением' },
    { command: 'keyboard', description: 'Клавиатура над полем ввода' },
    { command: 'ask', description: 'Вопрос с ответом' },
    { command: 'hide', description: 'Убрать клавиатуру' },
  ],
  inline: true,
  inlinePlaceholder: 'Текст, который изменить…',
})

function nameOf(text: string) {
  // Trimmed before the cut, so leading spaces don't use up the 64; a name of spaces alone is
  // refused.
  const name = cutText(text.trim(), 0, 64)
  if (!name) throw new Error('BT003')
  return name
}

function commandsOf(list: BotCommand[]) {
  // One bad command refuses the whole list, even when it stands beyond the first 100 that would be
  // kept. A capital is enough: 'Start' fails, 'start' passes.
  if (!list.every(({ command }) => /^[a-z0-9_]{1,32}$/.test(command))) throw new Error('BT007')
  return list
    .slice(0, 100)
    .map(({ command, description }) => ({ command, description: cutText(description, 0, 256) }))
}

/**
 * Text that is too long is shortened, not refused, unlike a bad name or command.
 */
const cutTo = (length: number) => (text: string) => cutText(text, 0, length)
const asGiven = (on: boolean) => on

/** In this order: what stands before a value that is refused stays changed. */
const fitted: { [Name in keyof BotChanges]-?: (value: Bot[Name]) => Bot[Name] } = {
  name: nameOf,
  description: cutTo(512),
  shortDescription: cutTo(120),
  commands: commandsOf,
  privacy: asGiven,
  joinGroups: asGiven,
  inline: asGiven,
  inlinePlaceholder: cutTo(64),
}

export function bots(services: DemoServices) {
  const { state, messages, persist, personOf, conversationOf } = services
  const registered = new Map<string, { bot: Bot; number: number }>([
    [DEMO_BOT, { bot: demoBot(), number: FIRST_NUMBER }],
  ])
  // Only grows, so the number of a deleted bot isn't given out again by this object.
  let nextNumber = FIRST_NUMBER + 1
  const presses = new Map<string, { answer: CallbackAnswer; readyAt: number }>()
  const queries = new Map<string, { query: string; readyAt: number }>()

  // Operations on one bot call this first, so an unknown id is refused before anything has
  // changed. The demo bot passes too.
  function mine(botId: string) {
    const found = registered.get(botId)
    if (!found) throw new Error('BT006')
    return found
  }

  function relabel({ id, replyMarkup }: StoredMessage) {
    // Turns the label of the 'like' button to and fro by how its text begins, so a second press
    // takes the like back. Other buttons stay as they are.
    const rows = replyMarkup?.inline_keyboard?.map(row =>
      row.map(button =>
        button.callback_data === 'like'
          ? { ...button, text: button.text.startsWith('❤️') ? LIKE : LIKED }
          : button,
      ),
    )
    // The new label is stored and saved at once; only `services.change` waits for the 350 ms.
    messages.edit(id, { replyMarkup: { ...replyMarkup, inline_keyboard: rows } })
    persist()
    services.timers.later(RELABEL_MS, () => {
      // Looked up again, because the message can be deleted during the wait.
      const changed = messages.find(id)
      if (changed && !changed.deleted) services.change(changed)
    })
  }

  return {
    myBots: async () =>
      [...registered.values()].map(({ bot }) => ({
        ...bot,
        name: personOf(bot.id)?.displayName ?? bot.name,
        avatarUrl: personOf(bot.id)?.avatarUrl,
        commands: [...bot.commands],
      })),
    async createBot(wantedName, wantedHandle) {
      const handle = wantedHandle.trim().toLowerCase().replace(/^@/, '')
      // Allows 4 to 20 signs: a letter, up to 16 more and 'bot' at the end. 'abot' passes, while
      // 'bot' alone lacks the letter before it.
      if (!/^[a-z][a-z0-9_]{0,16}bot$/.test(handle)) throw new Error('BT001')
      if (registered.size >= MOST_BOTS) throw new Error('BT004')
      // Compared with everybody's id, not just with those of bots, as people and bots share one
      // set of names.
      if (state.people.some(({ velmoId }) => velmoId === handle)) throw new Error('BT002')
      const name = nameOf(wantedName)
      const id = `p-bot-${Date.now()}`
      // Taken only after every check has passed, so a refused attempt uses up no number.
      const number = nextNumber++
      const token = newToken(number)
      // The bot becomes a person too, which is how `personOf` finds its name and picture.
      state.people.push({
        id,
        velmoId: handle,
        displayName: name,
        avatarColor: colorForId(id),
        isBot: true,
        botOwner: ME,
      })
      // The full token goes to the caller once; the bot keeps only its last four signs as a hint.
      registered.set(id, { number, bot: { ...newBot(id, handle, name), tokenHint: token.slice(-4) } })
      persist()
      return { id, token }
    },
    async updateMyBot(botId, patch) {
      const { bot } = mine(botId)
      // Goes through `fitted`, not through the patch, so the order doesn't depend on how the
      // caller wrote the object.
      for (const [name, fit] of Object.entries(fitted)) {
        const value = patch[name as keyof BotChanges]
        // Only undefined means unchanged; false and an empty text are applied.
        if (value === undefined) continue
        Object.assign(bot, { [name]: (fit as (value: unknown) => unknown)(value) })
        const person = personOf(botId)
        // The name also stands with the person, whose copy `myBots` prefers, so both must change
        // together. Saving right here keeps it even if a later field is refused.
        if (name !== 'name' || !person) continue
        person.displayName = bot.name
        persist()
      }
    },
    async setBotAvatar(botId, { uri }) {
      mine(botId)
      const person = personOf(botId)
      if (person) person.avatarUrl = uri
      persist()
      return uri
    },
    async rotateBotToken(botId) {
      const { bot, number } = mine(botId)
      // The number before the colon stays the same; only the secret after it is new.
      const token = newToken(number)
      bot.tokenHint = token.slice(-4)
      return token
    },
    async deleteMyBot(botId) {
      mine(botId)
      registered.delete(botId)
      state.people = state.people.filter(({ id }) => id !== botId)
      persist()
    },

    async botInfo(botId) {
      // An unknown id gives null here, not the error that `mine` throws.
      const bot = registered.get(botId)?.bot
      if (!bot) return null
      const { description, shortDescription, commands, inline, inlinePlaceholder, joinGroups } = bot
      return {
        description,
        shortDescription,
        commands: [...commands],
        inline,
        inlinePlaceholder,
        joinGroups,
        menuButton: botId === DEMO_BOT ? { text: 'Пример', url: `${config.appsUrl}/demo/` } : null,
      }
    },
    botCommandsIn: async conversationId =>
      (conversationOf(conversationId)?.memberIds ?? []).flatMap(botId => {
        // Members who aren't registered bots give an empty list, which `flatMap` drops. A bot
        // deleted while a chat still lists it is passed over in the same way.
        const bot = registered.get(botId)?.bot
        return bot ? bot.commands.map(command => ({ botId, handle: bot.handle, ...command })) : []
      }),
    async botKeyboardIn(conversationId, topic) {
      // Without `topic` the messages of all topics count. With null only those outside a topic do,
      // as a missing `topicId` is read as null.
      const shown = messages
        .of(conversationId)
        .filter(({ deleted, topicId = null }) => !deleted && (topic === undefined || topicId === topic))
      const all = shown.map(({ id, senderId, replyMarkup }) => ({ id, mine: senderId === ME, replyMarkup }))
      return activeReplyKeyboard(all) ?? null
    },
    async botWebAppInit(botId, conversationId) {
      if (!registered.has(botId)) return null
      const user = {
        id: 1,
        first_name: 'Demo',
        username: 'demo',
        language_code: 'ru',
        allows_write_to_pm: true,
      }
      // The time is in whole seconds, as text, and the user is packed as JSON. The chat's fields
      // appear only when a conversation is given.
      return {
        auth_date: String(Math.floor(Date.now() / 1000)),
        user: JSON.stringify(user),
        ...(conversationId && { chat_type: 'sender', chat_instance: conversationId }),
        hash: 'demo',
      }
    },

    async pressBotButton(messageId, data) {
      const message = messages.find(messageId)
      const known = message && !message.deleted && registered.has(message.senderId)
      const buttons = (known && message.replyMarkup?.inline_keyboard?.flat()) || []
      // The message must still stand, come from a registered bot and carry a button with this very
      // data. One without buttons gives an empty list and fails here too.
      if (!known || !buttons.some(button => button.callback_data === data)) throw new Error('BT010')
      // `Math.random` stays below 1, so the throw is 1 to 6: 0.99 gives 1 + 5 = 6.
      const text = data === 'dice' ? `Выпало ${1 + Math.floor(Math.random() * 6)}` : 'Спасибо! 👍'
      if (data === 'like') relabel(message)
      const id = newId('press')
      const answer = { text, showAlert: data === 'dice', url: null }
      // The answer is settled at the press and only held back, so asking often or late doesn't
      // change it.
      presses.set(id, { answer, readyAt: Date.now() + ANSWER_MS })
      return id
    },
    async botCallbackAnswer(callbackId) {
      const press = presses.get(callbackId)
      // Null stands for an unknown press, one already answered and one not ready yet; the caller
      // can't tell them apart.
      if (!press || Date.now() < press.readyAt) return null
      presses.delete(callbackId)
      return press.answer
    },
    async botInlineQuery(handle, query) {
      const wanted = handle.toLowerCase()
      const bot = [...registered.values()].find(each => each.bot.handle === wanted)?.bot
      // An unknown handle and a bot with inline switched off are refused with the same code.
      if (!bot?.inline) throw new Error('BT012')
      const id = newId('inline')
      queries.set(id, { query, readyAt: Date.now() + RESULTS_MS })
      return id
    },
    async botInlineResults(queryId) {
      const asked = queries.get(queryId)
      if (!asked) throw new Error('BT015')
      // Null means not yet, while an unknown query is an error. The query isn't removed after its
      // results are read, because `botInlineChoose` needs it afterwards.
      return Date.now() < asked.readyAt ? null : inlineAnswerTo(asked.query)
    },
    async botInlineChoose(queryId, resultId, conversationId) {
      const asked = queries.get(queryId)
      // The results are worked out again from the stored text, so `inlineAnswerTo` must give the
      // same ids for the same text.
      const result = asked && inlineAnswerTo(asked.query).results.find(({ id }) => id === resultId)
      if (!result) throw new Error('BT015')
      const message = myMessage({ conversationId, body: result.title, viaBot: 'demobot' })
      services.deliverFromBot(message)
      return message.id
    },
    async addBotAdmin(conversationId, botId) {
      const chat = conversationOf(conversationId)
      if (!chat || chat.kind === 'dm' || !services.isAdmin(chat)) throw new Error('BT016')
      const bot = registered.get(botId)?.bot
      // `joinGroups` matters for groups alone; a channel takes the bot whatever it says.
      if (!bot || (chat.kind === 'group' && !bot.joinGroups)) throw new Error('BT014')
      // Adding the same bot again doesn't list it twice, though its role and rights are set anew.
      if (!chat.memberIds.includes(botId)) chat.memberIds.push(botId)
      // A chat without roles gets me as its owner first, as otherwise the new record would name
      // the bot alone.
      chat.roles = { ...(chat.roles ?? { [ME]: 'owner' }), [botId]: 'admin' }
      // In a channel the bot may post; in a group it is an admin without any listed right. The
      // rights of others are kept.
      chat.rights = { ...chat.rights, [botId]: chat.kind === 'channel' ? ['post'] : [] }
      persist()
    },
  } satisfies BotsApi
}
