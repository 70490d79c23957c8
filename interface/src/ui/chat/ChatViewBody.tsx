/*
 * Draws one chat from a single body object, made by `useChatBody`, that carries its state and
 * actions. The body's `view` decides between a page for a missing chat and the usual header,
 * middle and foot, and then what fills the middle. Sizes travel the other way: header and foot are
 * measured and told to the body, whose `space` the history reads to lay itself out under both.
 * Taps on the middle and the Escape key go back into the same body, where they close layers or
 * undo what was begun.
 */
import { memo, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { historyTapActs } from '@/lib/history-tap'
import { fetchAhead } from '@/lib/late-code'
import { isSavedChat } from '@/lib/messenger/chat-title'
import { isReadOnly } from '@/lib/messenger/rights'
import { later } from '@/lib/timers'
import { useEscapeSteps } from '@/router/back'
import { EmptyState } from '@/ui/kit/EmptyState'
import { NavHeader } from '@/ui/kit/NavHeader'
import { Spinner } from '@/ui/kit/Spinner'
import { GuardedTexts } from '@/ui/text/guarded'
import { Arrivals } from './Arrivals'
import css from './Chat.module.css'
import { ChatBackground } from './ChatBackground'
import { ChatFoot } from './ChatFoot'
import { ChatHeader } from './ChatHeader'
import { BodyContext, type ChatNow, type Held, type Layer, useBody } from './chat-body'
import type { OwnBody } from './create-body'
import { History } from './History'
import { JoinWall } from './JoinWall'
import { useSlots } from './slots'
import { type BodyProps, useChatBody } from './useChatBody'
import { useChatTitle } from './useChatTitle'
import { useHistoryTap } from './useHistoryTap'

/** By so much less than the header's height the messages pass under it. */
const HEADER_OVERLAP = 30
/**
 * Taken off the header's height along with the overlap before the body is told how much room to
 * keep at the top.
 */
const HEADER_MARGIN = 8

/** The chat has drawn by then what comes with its messages. */
const STANDS_MS = 1500

/** One chat at one place in it. */
export function ChatViewBody(props: BodyProps) {
  // The one body of this mounted view: it is handed down as a prop and through context, so parts
  // using either see the same state.
  const body = useChatBody(props)
  const missing = body.use(now => now.view === 'missing')
  // True for failed and missing chats as well, and changes only when loading begins or ends, so
  // moving between other views doesn't start the wait again.
  const stands = body.use(now => now.view !== 'loading')
  // What it offers, for whoever loses the line. The desktop window has its files at hand.
  useEffect(() => (stands && !isDesktopApp() ? later(STANDS_MS, fetchAhead) : undefined), [stands])
  return (
    <BodyContext value={body}>
      <GuardedTexts value={body.use(now => now.guarded)}>
        {missing ? <Missing {...props} /> : <Chat {...props} body={body} />}
      </GuardedTexts>
    </BodyContext>
  )
}

/**
 * Without a navigation header in a pane, the close button is the way out, and it is there only if
 * the owner passed `onClose`.
 */
function Missing({ embedded, onClose }: BodyProps) {
  const { about, chat } = useI18n().text
  return (
    <main className={css.chat}>
      <ChatBackground />
      {!embedded && <NavHeader />}
      <div className={css.centre}>
        <EmptyState
          icon="chatbubbles-outline"
          title={about.missing}
          copy={about.missingCopy}
          action={embedded && onClose ? { label: chat.closeChat, onPress: onClose } : undefined}
        />
      </div>
    </main>
  )
}

/**
 * The refs of header and foot must sit on elements that are always drawn here, because
 * `useMeasured` reads them as soon as the chat mounts.
 */
function Chat(props: BodyProps & { body: OwnBody }) {
  const { body, focus, onOpenIdentity, onClose } = props
  const screen = useRef<HTMLElement>(null)
  const head = useRef<HTMLDivElement>(null)
  const foot = useRef<HTMLDivElement>(null)
  useEscape(props, screen)
  // A header 96 high gives a `top` of 96 - 8 - 30 = 58; one of 38 or less gives 0, never a
  // negative room. `ceiling` is the header's lower edge in the window, not rounded.
  useMeasured(head, ({ height, bottom }) =>
    body.measure({ top: Math.max(0, Math.round(height) - HEADER_MARGIN - HEADER_OVERLAP), ceiling: bottom }),
  )
  useMeasured(foot, ({ height }) => body.measure({ bottom: Math.round(height) }))
  // Layers are read when the tap comes, not when this was drawn, so the answer fits a sticker
  // panel opened since.
  const tap = useHistoryTap(startedAt => {
    const panelShown = body.now().layers.has('stickers')
    const acts = historyTapActs({ web: true, keyboardShown: false, panelShown, keptAt: 0, startedAt })
    if (acts.panel) body.close('stickers')
  })
  return (
    <main ref={screen} className={css.chat}>
      <ChatBackground />
      <div ref={head} className={css.over}>
        <ChatHeader body={body} focus={focus} onOpenIdentity={onOpenIdentity} onClose={onClose} />
      </div>
      <div className={css.middle} {...tap}>
        <Middle body={body} />
      </div>
      <div ref={foot} className={css.over}>
        <ChatFoot />
      </div>
      <Over />
      <Arrivals body={body} />
    </main>
  )
}

/**
 * Takes no props, so a new render of the chat alone doesn't redraw the parts' overlays. The index
 * serves as key, which holds as long as the parts keep their order.
 */
const Over = memo(function Over() {
  return useBody().parts.map(({ Over }, n) => Over && <Over key={n} />)
})

/**
 * A slot named like the view goes before the built-in cases. So 'bot' falls back to the empty
 * state when no slot has that name, while 'topics' without a slot draws nothing.
 */
const Middle = memo(function Middle({ body }: { body: OwnBody }) {
  const view = body.use(now => now.view)
  const own = useSlots('Middle', ['topics', 'bot']).find(({ name }) => name === view)
  if (own) return <own.View />
  switch (view) {
    case 'messages':
      return <Messages body={body} />
    case 'loading':
      return (
        <div className={`${css.centre} ${css.soon}`}>
          <Spinner size={28} />
        </div>
      )
    case 'failed':
      return <Failed body={body} />
    case 'join':
      return <JoinWall />
    case 'empty':
    case 'bot':
      return <Empty body={body} />
    default:
      return null
  }
})

/**
 * Each part may wrap the history, and later parts end up outside: parts A and B give B around A
 * around the list. A change in these wrappers would mount the history anew and lose its local
 * state.
 */
function Messages({ body }: { body: OwnBody }) {
  let all = <History body={body} />
  for (const { Around } of body.parts) if (Around) all = <Around>{all}</Around>
  return all
}

/**
 * The session is looked up at the press, so the retry reaches the one that is current by then.
 */
function Failed({ body }: { body: OwnBody }) {
  const { crash } = useI18n().text
  return (
    <div className={css.centre}>
      <EmptyState
        icon="cloud-offline-outline"
        title={crash.paneTitle}
        action={{ label: crash.again, onPress: () => body.now().session.reloadMessages() }}
      />
    </div>
  )
}

/**
 * A conversation that is still null is treated as a direct chat, with the fallback title in place
 * of a name. A read-only chat shows nothing unless it is a channel, which has its own words for
 * being empty.
 */
function Empty({ body }: { body: OwnBody }) {
  const { text, fill } = useI18n()
  const { chat } = text
  const titleOf = useChatTitle()
  const conversation = body.use(now => now.conversation)
  // Nobody would read a first message.
  if (conversation && conversation.kind !== 'channel' && isReadOnly(conversation)) return null
  const saved = conversation !== null && isSavedChat(conversation)
  const copies = {
    group: chat.emptyCopyGroup,
    channel: chat.emptyCopyChannel,
    dm: fill(chat.emptyCopy, { name: conversation ? titleOf(conversation) : chat.fallbackTitle }),
  }
  return (
    <div className={css.centre}>
      {saved ? (
        <EmptyState icon="bookmark-outline" title={chat.saved} copy={chat.savedCopy} />
      ) : (
        <EmptyState
          icon="sparkles-outline"
          title={chat.emptyTitle}
          copy={copies[conversation?.kind ?? 'dm']}
        />
      )}
    </div>
  )
}

/** Tells an element's size before the first picture and after each change. */
function useMeasured(part: RefObject<HTMLElement | null>, tell: (box: DOMRect) => void) {
  // Holds the newest callback, so callers can pass a fresh function with each render without the
  // observer being set up again.
  const latest = useRef(tell)
  latest.current = tell
  // A layout effect runs before the browser paints, so the body knows the sizes before the first
  // picture; a plain effect could let the messages jump.
  useLayoutEffect(() => {
    const element = part.current!
    const measure = () => latest.current(element.getBoundingClientRect())
    measure()
    // The observer also reports once when it starts, so `tell` hears the first size twice and has
    // to bear repeats.
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [part])
}

/**
 * Tried in this order, so with both a menu and the search open, one Escape closes the menu and the
 * next one the search. Stickers are left out because they come after the selection.
 */
const BEFORE_SELECTION: readonly Layer[] = [
  'viewOnce',
  'photos',
  'album',
  'actions',
  'menu',
  'mentions',
  'bots',
  'search',
]

/** Escape also closes these where the chat is a screen of its own. */
const OPEN_ALONE: readonly Layer[] = ['menu', 'bots', 'search', 'stickers']

/** Escape closes what was opened last, and in the end the pane. */
function useEscape(
  { body, covered, onPlace, onClose }: BodyProps & { body: OwnBody },
  screen: RefObject<HTMLElement | null>,
) {
  // On a screen of its own the chat takes Escape only for these layers or a selection; an edit or
  // a reply alone doesn't claim the key.
  const asked = body.use(
    ({ layers, selection }) => OPEN_ALONE.some(layer => layers.has(layer)) || selection !== null,
  )
  // Makes a step that clears state if there is any. It looks at the moment of the press and
  // answers whether it did something; false leaves the key to the next step.
  const undo = (isHeld: (now: ChatNow) => boolean, change: Partial<Held>) => () => {
    const held = isHeld(body.now())
    if (held) body.set(change)
    return held
  }
  // The order is the rule here: the first step that answers true uses up the press. Recording
  // stands first and changes nothing, which keeps the steps after it from running.
  const steps = [
    // A recording isn't lost by a key.
    () => body.now().layers.has('recording'),
    ...BEFORE_SELECTION.map(layer => () => body.close(layer)),
    undo(now => now.selection !== null, { selection: null }),
    () => body.close('stickers'),
    undo(now => now.editing !== null, { editing: null }),
    undo(now => now.reply !== null, { reply: null, quote: null }),
    () => {
      // An empty place means the chat without topic or focus. If nobody takes `onPlace`, the
      // answer is false and the press goes on to closing.
      if (body.topic) onPlace?.({})
      return Boolean(body.topic && onPlace)
    },
    () => {
      onClose?.()
      return true
    },
  ]
  // A pane that can be closed listens all the time, a full screen only when asked, and a covered
  // chat not at all.
  useEscapeSteps(steps, !covered && (Boolean(body.embedded && onClose) || asked), screen)
}
