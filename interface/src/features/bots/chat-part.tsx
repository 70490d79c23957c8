/*
 * Joins the bot features to a chat: additions to the composer, the start card, one panel over the
 * composer, presses on buttons and the busy mark in a bubble. They meet in the state of
 * chatBotsOf(body). Follow draws nothing but fills that state with what the bots offer; the
 * composer hook and the panel read it and hand their events back to the same object. Follow also
 * ties attending, waiting and the saving of drafts to the focus and the life of the chat, mostly
 * through the cleanups of its effects.
 */
import { useEffect, useMemo } from 'react'
import { miniAppUrl, openMiniApp } from '@/features/mini-app/entry'
import { commitDrafts } from '@/lib/drafts/texts'
import { haptics } from '@/lib/haptics'
import { useComposerInsets } from '@/lib/layout'
import { isDraft } from '@/lib/messenger/ids'
import { botPlaceholder, pendingForceReply } from '@/lib/messenger/reply-markup'
import { useStore } from '@/lib/store'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { useFocused } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart } from '@/ui/chat/parts'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { replyTo } from '@/ui/chat/writing'
import type { ComposerProps } from '@/ui/composer/composer-props'
import { BotCommandList } from './chat/BotCommandList'
import { BotInlineResults } from './chat/BotInlineResults'
import { BotKeyboardPanel } from './chat/BotKeyboardPanel'
import { BotStartCard } from './chat/BotStartCard'
import { chatBotsOf, commandsToPick, commandText } from './chat/chat-bots'
import { pressButton } from './chat/press-button'
import { botCommandsOf, botInfoOf, botsForgotten } from './known'
import { useMyBots } from './manage/my-bots'

/** The bot that one talks to. */
const useBotPeer = (body: ChatBody) =>
  body.use(({ conversation }) =>
    conversation?.kind === 'dm' && conversation.peerIsBot ? (conversation.peerId ?? null) : null,
  )

function useKeyboard(body: ChatBody) {
  const bots = chatBotsOf(body)
  const message = body.use(bots.keyboardIn)
  // The results of these three are not used. They are subscriptions: isKeyboardOpen is a plain
  // call, so without them nothing would draw anew when a keyboard is spent, toggled or heard of.
  body.use(bots.isKeyboardSpent)
  useStore(bots.state, now => now.keyboardChoice)
  useStore(bots.state, now => now.keyboardsHeard)
  return { message, open: message !== null && bots.isKeyboardOpen(message) }
}

/** What the bots of the chat add to its composer. */
function useComposer(body: ChatBody, before: ComposerProps): Partial<ComposerProps> {
  const bots = chatBotsOf(body)
  const peer = useBotPeer(body)
  const info = useStore(bots.state, now => now.info)
  const hasCommands = useStore(bots.state, now => now.commands.length > 0)
  const keyboard = useKeyboard(body)
  // While newer messages are not loaded, the loaded ones can't tell whether a bot still waits for
  // a reply, so asked is null.
  const { editing, asked, handle, title } = body.use(now => ({
    editing: now.editing !== null,
    asked: now.canCompose && !now.session.hasNewer ? pendingForceReply(now.session.messages) : null,
    handle: now.conversation?.peerKivId?.toLowerCase(),
    title: now.conversation?.title,
  }))
  // True while the text names this very bot and nothing follows the name yet. Handles are compared
  // in lower case.
  const asksPeer = useStore(
    bots.state,
    ({ tail }) => tail?.kind === 'inline' && !tail.query && tail.handle === handle,
  )
  // An empty placeholder must become undefined too, since ?? below would keep ''. The order is
  // this hint, then that of an open keyboard or an asked reply, then what the composer had before.
  const hint = (asksPeer && info?.inline && info.inlinePlaceholder) || undefined
  const url = miniAppUrl(info?.menuButton?.url)
  // During an edit the three bot buttons are left out of the object altogether, not set to
  // undefined.
  return {
    onBotTail: bots.setTail,
    onText(text) {
      // This handler stands in for the earlier one, so it has to pass the text on.
      before.onText?.(text)
      bots.noteText(text)
    },
    placeholder: hint ?? botPlaceholder(keyboard.open ? keyboard.message : null, asked) ?? before.placeholder,
    ...(!editing && {
      onBotCommands: hasCommands ? bots.toggleMenu : undefined,
      botKeyboard: keyboard.message ? { open: keyboard.open, onToggle: bots.toggleKeyboard } : undefined,
      botApp:
        peer && info?.menuButton && url
          ? {
              label: info.menuButton.text,
              onOpen() {
                haptics.tap()
                openMiniApp({
                  botId: peer,
                  title: title || info.menuButton!.text,
                  url,
                  conversationId: body.id,
                })
              },
            }
          : undefined,
    }),
  }
}

/** One panel at a time, over the composer. */
function Panel() {
  const body = useBody()
  const bots = chatBotsOf(body)
  const now = useStore(bots.state)
  const keyboard = useKeyboard(body)
  const isGroup = body.use(({ conversation }) => conversation?.kind === 'group')
  const found = useMemo(() => commandsToPick(now), [now])
  const { composerEdge: edge } = useComposerInsets(body.embedded)
  const shows = found.length > 0 || now.inline !== null || keyboard.open
  // What open returns is the cleanup, so the panel is signed off when it has nothing more to show
  // or goes away. closePanel lets the chat close it from outside.
  useEffect(() => (shows ? body.open('bots', bots.closePanel) : undefined), [body, bots, shows])
  // Commands come before inline results, and both before the keyboard, which shows again once they
  // are gone.
  if (found.length)
    return (
      <BotCommandList
        items={found}
        edge={edge}
        label={command => commandText(command, now.commands, isGroup)}
        onPick={bots.pickCommand}
      />
    )
  if (now.inline)
    return (
      <BotInlineResults state={now.inline} edge={edge} onPick={result => void bots.chooseInline(result)} />
    )
  const { message } = keyboard
  if (!keyboard.open || !message) return null
  return <BotKeyboardPanel message={message} edge={edge} onPress={key => bots.pressKey(message, key)} />
}

function Start() {
  const body = useBody()
  const bots = chatBotsOf(body)
  const titleOf = useChatTitle()
  const info = useStore(bots.state, now => now.info)
  const { conversation, canCompose } = body.use(now => ({
    conversation: now.conversation,
    canCompose: now.canCompose,
  }))
  // Hooks have to run on each draw, so this can't stand any higher.
  if (!conversation) return null
  const { initials, avatarColor, avatarUrl } = conversation
  return (
    <BotStartCard
      title={titleOf(conversation) || body.text().chat.fallbackTitle}
      avatar={{ label: initials, color: avatarColor, url: avatarUrl }}
      info={info}
      canStart={canCompose}
      onStart={bots.start}
    />
  )
}

/** Learns what the chat's bots offer, and answers where one asks to be answered. */
function Follow() {
  const body = useBody()
  const bots = chatBotsOf(body)
  const api = useMessenger()
  const focused = useFocused()
  const forgotten = useStore(botsForgotten)
  const peer = useBotPeer(body)
  const isGroup = body.use(({ conversation }) => conversation?.kind === 'group')
  const admins = body.use(({ conversation }) => conversation?.adminsCount)
  // biome-ignore lint/correctness/useExhaustiveDependencies: of another peer nothing is known yet
  useEffect(() => bots.change({ info: null, commands: [] }), [api, bots, peer, isGroup])
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was forgotten is asked anew
  useEffect(() => {
    // An answer that arrives after the chat's peer or the api has changed is dropped, or it would
    // fill the state just emptied above. A new count of admins or a forgotten bot asks again
    // without emptying, so the old commands stay until the new ones come.
    let wanted = true
    if (peer) void botInfoOf(api, peer).then(info => wanted && bots.change({ info }))
    // A group has no single bot to ask about, only commands; a direct chat with a person asks for
    // neither.
    if (peer || isGroup)
      void botCommandsOf(api, body.id, admins).then(commands => wanted && bots.change({ commands }))
    return () => {
      wanted = false
    }
  }, [api, body, bots, peer, isGroup, admins, forgotten])

  // A bot as peer is enough, even before its commands are known. Without bots beyond stays null
  // and no keyboard is asked for.
  const hasBots = useStore(bots.state, ({ commands }) => commands.length > 0) || peer !== null
  const beyond = body.use(now => (hasBots ? bots.keyboardBeyond(now) : null))
  // Back at the newest messages it may be another one.
  useEffect(
    () => (beyond ? whenAnswered(api.botKeyboardIn(body.id, body.topicId), bots.hearKeyboard) : undefined),
    [api, body, bots, beyond],
  )

  const ownBot = useMyBots(peer !== null).value?.some(({ id }) => id === peer) ?? false
  // Put into the state because chatRows below reads it there, outside of any hook.
  useEffect(() => bots.change({ ownBot }), [bots, ownBot])

  const writes = body.use(({ canCompose, editing }) => canCompose && !editing)
  const attends = focused && writes
  useEffect(() => (attends ? bots.attend() : undefined), [bots, attends])
  // stopWaiting is returned, not called: it runs when the focus is lost or the chat goes away.
  useEffect(() => (focused ? bots.stopWaiting : undefined), [bots, focused])
  useEffect(() => {
    // Runs when the page is hidden for good and also when the chat is left. takeBack comes first,
    // so that the drafts are committed as it leaves them.
    const leave = () => {
      bots.takeBack()
      commitDrafts()
    }
    window.addEventListener('pagehide', leave)
    return () => {
      window.removeEventListener('pagehide', leave)
      leave()
    }
  }, [bots])

  const asked = body.use(({ session }) => (session.hasNewer ? null : pendingForceReply(session.messages)))
  useEffect(() => {
    // A reply is begun only for a question that is new, and only while one can write here;
    // otherwise an old question would take over the composer on each opening.
    if (!asked || !attends || !bots.isNew(asked.id)) return
    replyTo(body, asked)
  }, [body, bots, asked, attends])
  return null
}

const writesHere = ({ selection, editing, layers }: ReturnType<ChatBody['now']>) =>
  selection === null && editing === null && !layers.has('mentions')

export const part = chatPart({
  actions: body => ({
    onBotButton: (id, row, column) => void pressButton(body, id, row, column),
  }),
  allowed: { onBotButton: ({ message }) => !message.mine && !isDraft(message.id) },
  chatRows: body => ({ ownBot: chatBotsOf(body).state.get().ownBot }),
  useBubble(row, body) {
    // Gives the key only to the bubble whose button was pressed; for the others the value stays
    // null, so they need not draw again.
    const botBusy = useStore(chatBotsOf(body).state, ({ busy }) =>
      busy?.messageId === row.message.id ? busy.key : null,
    )
    return { botBusy }
  },
  useComposer,
  Middle: { bot: { View: Start } },
  Bar: { bots: { when: writesHere, View: Panel } },
  Over: Follow,
})
