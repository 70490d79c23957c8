// A bot to look at: it shows what bots can do, and knows nothing but the server's address and its own token.

type Row = Record<string, any>

const menu = (apps: string) => ({ type: 'web_app', text: 'Example', web_app: { url: `${apps}/demo/` } })

const commands = [
  { command: 'start', description: 'Buttons under a message' },
  { command: 'keyboard', description: 'Buttons over the field' },
  { command: 'ask', description: 'A question to answer' },
  { command: 'hide', description: 'Take the buttons away' },
]

const like = '👍 Like'
const liked = '❤️ Liked'

/**
 * The callback_data words are what press() gets back, so they must change in both places. Only the
 * label differs between two drawings of the same buttons.
 */
const buttons = (apps: string, label: string) => ({
  inline_keyboard: [
    [
      { text: label, callback_data: 'like' },
      { text: '🎲 Roll the die', callback_data: 'dice' },
    ],
    [{ text: 'Visit Velmo', url: 'https://velmo.example/' }],
    [{ text: 'Open an app', web_app: { url: `${apps}/demo/` } }],
    [{ text: 'Ask in the field', switch_inline_query_current_chat: 'cat' }],
    [{ text: 'Copy a code', copy_text: { text: 'VELMO-2026' } }],
    [
      { text: 'Answers after 5 s', callback_data: 'slow' },
      { text: 'Never answers', callback_data: 'never' },
    ],
  ],
})

const article = (id: string, title: string, description: string) => ({
  type: 'article',
  id,
  title,
  description,
  input_message_content: { message_text: title },
})

/** Runs until `end` is aborted, or its token is no longer good. */
export async function runBot(
  address: string,
  token: string,
  end: AbortSignal,
  apps = 'https://velmo.example/apps',
) {
  // Gives back the result alone. A refusal becomes an error that carries the server's error_code
  // as its status, which the loop below needs to tell a bad token from a passing trouble. The
  // signal also breaks off a getUpdates that is still waiting.
  async function call(method: string, given: Row = {}): Promise<any> {
    const answer = await fetch(`${address}/bot${token}/${method}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(given),
      signal: end,
    })
    const said = (await answer.json()) as Row
    if (said.ok) return said.result
    throw Object.assign(new Error(`${method}: ${said.description}`), { status: said.error_code })
  }

  // These three calls have no catch: if one fails, the bot ends before it has asked for updates.
  // The username must be there first, as answerTo() and hear() compare with it.
  const { username } = await call('getMe')
  await call('setMyCommands', { commands })
  await call('setChatMenuButton', { menu_button: menu(apps) })

  function answerTo(text: string): { text: string; reply_markup?: Row; replies?: boolean } {
    // Takes the word after the slash, with or without this bot's name behind it: “/Ask@” and the
    // username gives 'ask'. Text that is no command gives undefined and is quoted back, while an
    // unknown word gets its own answer.
    const word = new RegExp(`^/(\\w+)(?:@${username})?\\b`, 'i').exec(text.trim())?.[1]?.toLowerCase()
    switch (word) {
      case 'start':
        return { text: 'Hello! These are all **buttons** that I know.', reply_markup: buttons(apps, like) }
      case 'keyboard': {
        const looks = {
          one_time_keyboard: true,
          resize_keyboard: true,
          input_field_placeholder: 'Yes or no?',
        }
        return { text: 'Choose an answer', reply_markup: { keyboard: [['Yes', 'No'], ['Later']], ...looks } }
      }
      case 'hide':
        return { text: 'The buttons are gone', reply_markup: { remove_keyboard: true } }
      case 'ask':
        return {
          text: 'What is your name?',
          reply_markup: { force_reply: true, input_field_placeholder: 'Your name' },
        }
      case undefined:
        return { text: `You wrote: “${text.slice(0, 200)}”`, replies: true }
      default:
        return { text: `There is no such command: /${word}`, replies: true }
    }
  }

  async function hear({ message_id, message_thread_id, chat, text }: Row) {
    // A message without text, such as a picture alone, gets no answer.
    if (!text) return
    // A group may have other bots.
    const [, wanted = username] = /^\/\w+@(\w+)/.exec(text.trim()) ?? []
    if (wanted.toLowerCase() !== username) return
    // The replies flag is meant for this function alone, so it is taken out before the rest is
    // sent.
    const { replies, ...said } = answerTo(text)
    // In a chat without topics message_thread_id is undefined, and JSON.stringify leaves it out.
    await call('sendMessage', {
      chat_id: chat.id,
      message_thread_id,
      ...said,
      ...(replies && { reply_parameters: { message_id } }),
    })
  }

  async function press({ id, data, message }: Row) {
    if (data === 'never') return
    // The loop doesn't await press(), so these five seconds hold up this one answer only.
    if (data === 'slow') await new Promise(done => setTimeout(done, 5000))
    const dice = data === 'dice'
    // The random part is rounded down to 0 to 5, so the die shows 1 to 6.
    const text = dice ? `It shows ${1 + Math.floor(Math.random() * 6)}` : 'Thank you! 👍'
    await call('answerCallbackQuery', { callback_query_id: id, text, show_alert: dice })
    if (data !== 'like') return
    const place = { chat_id: message.chat.id, message_id: message.message_id }
    // A press turns the like round: the first adds the message to the set and shows the liked
    // label, the second takes it out again.
    const on = !shownLiked.has(message.message_id)
    if (on) shownLiked.add(message.message_id)
    else shownLiked.delete(message.message_id)
    await call('editMessageReplyMarkup', { ...place, reply_markup: buttons(apps, on ? liked : like) })
  }
  // Lives as long as this run, so after a restart the first press counts as a like again. It may
  // stand below press() because that is first called from the loop.
  const shownLiked = new Set<number>()

  // An empty query still gets results, made from a default word. The spread splits the text by
  // code points, so that a simple emoji survives being turned backwards.
  function find({ id, query }: Row) {
    const text = query.trim() || 'Velmo'
    const results = [
      article('same', text, 'As it is'),
      article('upper', text.toUpperCase(), 'In capitals'),
      article('back', [...text].reverse().join(''), 'Backwards'),
    ]
    return call('answerInlineQuery', { inline_query_id: id, results })
  }

  // Aborting makes the open requests fail too, and those failures are no news.
  const fail = (error: Error) => {
    if (!end.aborted) console.error(error.message)
  }
  let offset = 0
  while (!end.aborted) {
    // An abort or a 401 is thrown on and ends the bot with a rejection. Any other failure is
    // logged, and after a second an empty list lets the loop ask again.
    const updates: Row[] = await call('getUpdates', { offset, timeout: 50 }).catch(async error => {
      if (end.aborted || error.status === 401) throw error
      fail(error)
      await new Promise(done => setTimeout(done, 1000))
      return []
    })
    for (const { update_id, message, callback_query, inline_query } of updates) {
      // Asking from the next number on tells the server that this update was taken: after 41 comes
      // 42. It is set before the handling, so an update that fails isn't fetched again.
      offset = update_id + 1
      // Whoever waits for a slow answer keeps nobody else waiting.
      if (callback_query) press(callback_query).catch(fail)
      else if (message) await hear(message).catch(fail)
      else if (inline_query) await find(inline_query).catch(fail)
    }
  }
}
