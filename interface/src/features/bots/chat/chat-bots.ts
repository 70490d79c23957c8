import { attempt } from '@/lib/attempt'
import { writeDraft } from '@/lib/drafts/texts'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import { accountScope } from '@/lib/messenger/account-scope'
import type {
  BotInfo,
  BotKeyboard,
  ChatCommand,
  InlineAnswer,
  InlineResult,
} from '@/lib/messenger/areas/bots'
import { type BotTail, botTailOf } from '@/lib/messenger/bot-tail'
import { isDraft } from '@/lib/messenger/ids'
import type { KeyboardKey, MessageView } from '@/lib/messenger/records/message'
import { activeReplyKeyboard, keyText } from '@/lib/messenger/reply-markup'
import { waitForBot } from '@/lib/messenger/wait-for-bot'
import { sameValue } from '@/lib/same-value'
import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import type { ChatBody, ChatNow } from '@/ui/chat/chat-body'
import { perChat } from '@/ui/chat/parts'
import { emptyComposer } from '@/ui/chat/writing'

const ASK_AFTER_MS = 400
const MOST_SUGGESTED = 30

export type InlineState = { handle: string } & (
  | { phase: 'loading' | 'failed' }
  | { phase: 'ready'; queryId: string; answer: InlineAnswer }
)

type BotsNow = {
  /** What the bot that one talks to says of itself; null in all other chats. */
  info: BotInfo | null
  /** I run it. */
  ownBot: boolean
  commands: readonly ChatCommand[]
  menuOpen: boolean
  /** What the text in the composer asks of a bot. */
  tail: BotTail | null
  /** What the person wanted of that message's keyboard. */
  keyboardChoice: { id: string; open: boolean } | null
  /** Counts what was heard of keyboards beyond the loaded messages. */
  keyboardsHeard: number
  inline: InlineState | null
  /** The button whose answer is awaited, as "row:column". */
  busy: { messageId: string; key: string } | null
}

const NONE: readonly ChatCommand[] = []
const nothing = () => {}

/** Those to choose from now: all in the menu, otherwise those that begin with what is typed. */
export function commandsToPick({ menuOpen, tail, commands }: BotsNow): readonly ChatCommand[] {
  if (menuOpen) return commands
  if (tail?.kind !== 'command') return NONE
  return commands.filter(({ command }) => command.startsWith(tail.word)).slice(0, MOST_SUGGESTED)
}

/** Where several bots listen, a command says whom it means. */
export function commandText({ command, handle }: ChatCommand, all: readonly ChatCommand[], isGroup: boolean) {
  const several = isGroup && new Set(all.map(({ botId }) => botId)).size > 1
  return several ? `/${command}@${handle}` : `/${command}`
}

/** The bots of one open chat: what they offer, and what was asked of them. */
function createChatBots(body: ChatBody) {
  const state = createStore<BotsNow>({
    info: null,
    ownBot: false,
    commands: NONE,
    menuOpen: false,
    tail: null,
    keyboardChoice: null,
    keyboardsHeard: 0,
    inline: null,
    busy: null,
  })
  function change(part: Partial<BotsNow>) {
    const next = { ...state.get(), ...part }
    if (!sameValue(state.get(), next)) state.set(next)
  }

  /** Somebody sees this chat and may write in it. */
  let attended = false
  let stopAsking = nothing

  async function ask({ handle, query }: Extract<BotTail, { kind: 'inline' }>, wanted: () => boolean) {
    const api = body.api()
    change({ inline: { handle, phase: 'loading' } })
    try {
      const queryId = await api.botInlineQuery(handle, query, '', body.id)
      const answer = await waitForBot(() => api.botInlineResults(queryId), { alive: wanted })
      if (!wanted()) return
      change({
        inline: answer ? { handle, phase: 'ready', queryId, answer } : { handle, phase: 'failed' },
      })
    } catch {
      if (wanted()) change({ inline: null })
    }
  }

  /** Each change makes the answer to the last question worthless. */
  function followTail() {
    stopAsking()
    stopAsking = nothing
    const { tail, inline } = state.get()
    if (!attended || tail?.kind !== 'inline') {
      if (inline) change({ inline: null })
      return
    }
    const stillMine = accountScope(body.api())
    let newest = true
    const callOff = later(ASK_AFTER_MS, () => void ask(tail, () => newest && stillMine()))
    stopAsking = () => {
      newest = false
      callOff()
    }
  }

  let met = ''
  let looked: { messages?: readonly MessageView[]; found?: MessageView | null } = {}
  /** The last that is known of it. It stays while nobody can tell, or the chat would jump. */
  let keyboard: BotKeyboard | null = null
  /** It was for one use and had that, in what `judged` holds. */
  let isSpent = false
  let judged: readonly MessageView[] | undefined
  /** A text that is written beside the open keyboard leaves it there. */
  let hasWritten = false

  function meet(next: BotKeyboard | null) {
    if (next?.id !== keyboard?.id) {
      isSpent = hasWritten = false
      judged = undefined
    }
    keyboard = next
  }

  /** The answer may be loaded after the keyboard is known. */
  function judge({ session: { messages, hasNewer }, conversation }: ChatNow) {
    if (!keyboard?.replyMarkup?.one_time_keyboard || hasNewer || messages === judged) return
    const asked = keyboard.id
    const own = messages
      .slice(messages.findIndex(({ id }) => id === asked) + 1)
      .filter(({ mine, system }) => mine && !system)
    hasWritten ||= judged !== undefined && own.some(({ id }) => isDraft(id))
    judged = messages
    if (!hasWritten)
      isSpent = own.some(({ replyToId }) => conversation?.kind !== 'group' || replyToId === asked)
  }

  /** What the newest messages say of a keyboard. Each list of them is looked through once. */
  function lookIn({ messages, hasNewer, hasOlder }: ChatNow['session']) {
    if (hasNewer) return undefined
    if (messages !== looked.messages) looked = { messages, found: activeReplyKeyboard(messages) }
    return looked.found === undefined && !hasOlder ? null : looked.found
  }

  /** What was half written when a button put a question to a bot in its place. */
  let putAside = ''

  function send(text: string, replyTo: string | null = null) {
    body.scrollToNewest()
    void body.now().session.send(text, replyTo)
  }

  /** What was pressed goes away, and the focus with it. */
  function backToField() {
    if (worksWithoutFinger()) body.composer.current?.takeCaret()
  }

  const bots = {
    state,
    change,
    /** The answer ends it. */
    attend() {
      attended = true
      followTail()
      return () => {
        attended = false
        followTail()
      }
    },
    isAttended: () => attended,
    stopWaiting: () => change({ busy: null }),
    /** False for a question that was met before. */
    isNew(messageId: string) {
      const isNew = messageId !== met
      met = messageId
      return isNew
    },
    setTail(tail: BotTail | null) {
      change({ tail })
      followTail()
    },

    /** The message whose keyboard stands under the chat. */
    keyboardIn(now: ChatNow): BotKeyboard | null {
      const found = lookIn(now.session)
      if (found !== undefined) meet(found)
      judge(now)
      return now.canCompose ? keyboard : null
    },
    isKeyboardSpent(now: ChatNow) {
      bots.keyboardIn(now)
      return isSpent
    },
    isKeyboardOpen({ id }: BotKeyboard) {
      const { keyboardChoice: choice } = state.get()
      return choice?.id === id ? choice.open : !isSpent
    },
    /** On which side of the loaded messages the one with the keyboard may lie; null: they tell. */
    keyboardBeyond({ session, view }: ChatNow): 'newer' | 'older' | null {
      if (view !== 'messages' || lookIn(session) !== undefined) return null
      return session.hasNewer ? 'newer' : 'older'
    },
    hearKeyboard(heard: BotKeyboard | null) {
      meet(heard)
      judge(body.now())
      change({ keyboardsHeard: state.get().keyboardsHeard + 1 })
    },
    toggleKeyboard() {
      const shown = bots.keyboardIn(body.now())
      haptics.select()
      if (shown) change({ keyboardChoice: { id: shown.id, open: !bots.isKeyboardOpen(shown) } })
    },
    pressKey(message: BotKeyboard, key: KeyboardKey) {
      haptics.tap()
      if (message.replyMarkup?.one_time_keyboard) {
        change({ keyboardChoice: { id: message.id, open: false } })
        backToField()
      }
      send(keyText(key), body.now().conversation?.kind === 'group' ? message.id : null)
    },

    toggleMenu() {
      change({ menuOpen: !state.get().menuOpen })
    },
    pickCommand(command: ChatCommand) {
      haptics.tap()
      const isGroup = body.now().conversation?.kind === 'group'
      change({ menuOpen: false })
      emptyComposer(body)
      backToField()
      send(commandText(command, state.get().commands, isGroup))
    },
    start() {
      haptics.tap()
      backToField()
      send('/start')
    },

    async chooseInline({ id }: InlineResult) {
      const { inline } = state.get()
      if (inline?.phase !== 'ready') return
      const { bots, common } = body.text()
      haptics.tap()
      emptyComposer(body)
      change({ inline: null })
      backToField()
      await attempt(() => body.api().botInlineChoose(inline.queryId, id, body.id), {
        title: common.error,
        otherwise: bots.inlineFailed,
      })
    },
    /** Puts a question to a bot into the field; what was being written comes back afterwards. */
    askInField(handle: string, query: string) {
      const composer = body.composer.current
      const { canCompose, editing } = body.now()
      if (!composer || !canCompose || editing) return
      const typed = composer.getText()
      if (typed.trim() && botTailOf(typed)?.kind !== 'inline') putAside = typed
      haptics.tap()
      const question = `@${handle} ${query}`
      writeDraft(body.chatKey, question)
      composer.setText(question)
      composer.takeCaret()
    },
    /** The composer's text, whenever it changes. */
    noteText(text: string) {
      if (text || !putAside || body.now().editing) return
      // A key that is still held would go on deleting.
      if (window.event instanceof InputEvent) window.addEventListener('keyup', bots.takeBack, { once: true })
      // Whoever empties the field also empties its draft, right after this.
      else queueMicrotask(bots.takeBack)
    },
    takeBack() {
      if (!putAside) return
      const typed = body.composer.current?.getText() ?? ''
      const text = [putAside, botTailOf(typed) ? '' : typed].filter(Boolean).join('\n')
      putAside = ''
      writeDraft(body.chatKey, text)
      body.composer.current?.setText(text)
    },

    /** Escape. */
    closePanel() {
      const { menuOpen, tail, inline } = state.get()
      if (menuOpen) return change({ menuOpen: false })
      if (tail?.kind === 'command') return change({ tail: null })
      if (!inline) return bots.toggleKeyboard()
      stopAsking()
      change({ inline: null })
    },
  }
  return bots
}

export type ChatBots = ReturnType<typeof createChatBots>

export const chatBotsOf = perChat(createChatBots)
