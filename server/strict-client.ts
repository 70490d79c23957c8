// A bot's program as typed ones are: it takes no answer in which a field is missing, is null or has another type.

type Shape = 'number' | 'string' | 'boolean' | 'true' | Fields | readonly [Shape]
/** A name with "?" may be missing. */
type Fields = { readonly [name: string]: Shape | (() => Shape) }

/**
 * The words in these tables are what hold compares by. Without "as const" they would widen to
 * string and no longer fit Shape.
 */
const user = { id: 'number', is_bot: 'boolean', first_name: 'string', 'username?': 'string' } as const
const chat = {
  id: 'number',
  type: 'string',
  'title?': 'string',
  'username?': 'string',
  'first_name?': 'string',
} as const
/**
 * The reply is a function because message can't read itself while it is still being built. The
 * annotation is needed too, as TypeScript can't infer the type of a value that refers to itself.
 */
const message: Fields = {
  message_id: 'number',
  date: 'number',
  chat,
  'from?': user,
  'text?': 'string',
  'entities?': [{ type: 'string', offset: 'number', length: 'number' }],
  'message_thread_id?': 'number',
  'is_topic_message?': 'true',
  'reply_to_message?': () => message,
}
const administrator = {
  status: 'string',
  user,
  can_be_edited: 'boolean',
  is_anonymous: 'boolean',
  can_manage_chat: 'boolean',
  can_delete_messages: 'boolean',
  can_manage_video_chats: 'boolean',
  can_restrict_members: 'boolean',
  can_promote_members: 'boolean',
  can_change_info: 'boolean',
  can_invite_users: 'boolean',
  can_post_stories: 'boolean',
  can_edit_stories: 'boolean',
  can_delete_stories: 'boolean',
  'can_post_messages?': 'boolean',
  'can_edit_messages?': 'boolean',
} as const

/**
 * Only update_id is required. An update of a kind that isn't listed fails by its unknown field,
 * while one that holds no kind at all passes.
 */
const update: Fields = {
  update_id: 'number',
  'message?': message,
  'callback_query?': {
    id: 'string',
    from: user,
    chat_instance: 'string',
    'data?': 'string',
    'message?': message,
  },
  'inline_query?': { id: 'string', from: user, query: 'string', offset: 'string' },
  'my_chat_member?': {
    chat,
    from: user,
    date: 'number',
    old_chat_member: { status: 'string', user },
    new_chat_member: administrator,
  },
}

/** What each method answers. */
export const results: Record<string, Shape> = {
  getMe: user,
  getUpdates: [update],
  sendMessage: message,
  editMessageText: message,
  editMessageReplyMarkup: message,
  deleteMessage: 'true',
  answerCallbackQuery: 'true',
  answerInlineQuery: 'true',
  setMyCommands: 'true',
  getMyCommands: [{ command: 'string', description: 'string' }],
  setChatMenuButton: 'true',
  setWebhook: 'true',
  deleteWebhook: 'true',
  getWebhookInfo: { url: 'string', has_custom_certificate: 'boolean', pending_update_count: 'number' },
}

/** Throws where the value isn't what a typed program can read. */
export function hold(value: unknown, shape: Shape, place: string) {
  const wrong = (wanted: string) => new Error(`${place} is ${JSON.stringify(value)} and no ${wanted}`)
  if (shape === 'true') {
    if (value !== true) throw wrong('true')
  } else if (typeof shape === 'string') {
    // typeof null is 'object', so null fails here for each of these words, in optional fields as
    // well: { username: null } is found under "username?" and then refused as no string.
    if (typeof value !== shape) throw wrong(shape)
  } else if (Array.isArray(shape)) {
    if (!Array.isArray(value)) throw wrong('list')
    // The place grows with the depth, so that an error can read "getUpdates[0].message.chat.id is
    // missing". An empty list passes.
    for (const [n, each] of value.entries()) hold(each, shape[0], `${place}[${n}]`)
  } else {
    if (typeof value !== 'object' || !value) throw wrong('record')
    const fields = shape as Fields
    // Fields that came are checked first, those that should have come afterwards. A field that its
    // table doesn't name is refused, so whatever is added to an answer must be added to the table
    // as well.
    for (const [name, one] of Object.entries(value)) {
      const known = fields[name] ?? fields[`${name}?`]
      if (!known) throw new Error(`${place}.${name} is in no table`)
      // A function is called only when its field has turned up, so the walk through nested replies
      // ends where the value does.
      hold(one, typeof known === 'function' ? known() : known, `${place}.${name}`)
    }
    for (const name of Object.keys(fields))
      if (!name.endsWith('?') && !(name in value)) throw new Error(`${place}.${name} is missing`)
  }
}

/** Calls a method and holds its answer against the table. */
export async function callStrictly(server: string, token: string, method: string, given: object = {}) {
  const answer = await fetch(`${server}/botapi/bot${token}/${method}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(given),
  })
  // biome-ignore lint/suspicious/noExplicitAny: held against the table
  const said = (await answer.json()) as any
  // A refused call doesn't throw as long as its answer has the right shape: it is returned like a
  // good one, and the caller has to look at said.ok or the status.
  if (said.ok) hold(said.result, results[method]!, method)
  else hold(said, { ok: 'boolean', error_code: 'number', description: 'string', 'parameters?': {} }, method)
  return { status: answer.status, said }
}
