/*
 * Joins the field of a chat with what belongs to it: the reply bar, suggested mentions and the
 * sheets for sending. Hooks on the shared body supply submitting, mentions and the send menu;
 * their results become the composer's props, which the chat's parts may still change before the
 * field is drawn.
 */
import { useEffect } from 'react'
import { useComposerInsets } from '@/lib/layout'
import { router } from '@/router/router'
import { Composer } from '@/ui/composer/Composer'
import type { ComposerProps } from '@/ui/composer/composer-props'
import type { ChatBody } from './chat-body'
import { MentionChips } from './MentionChips'
import { ReplyBar } from './ReplyBar'
import { Slots } from './slots'
import { useCaret } from './useCaret'
import { useMentionSuggest } from './useMentionSuggest'
import { useSendMenu } from './useSendMenu'
import { useSubmit } from './useSubmit'
import { keepFor, useComposerText } from './writing'

/** With the controls of the features. */
const useParts = (body: ChatBody, own: ComposerProps): ComposerProps =>
  body.parts.reduce(
    // biome-ignore lint/correctness/useHookAtTopLevel: a chat keeps its parts
    (before, part) => (part.useComposer ? { ...before, ...part.useComposer(body, before) } : before),
    own,
  )

type Props = {
  body: ChatBody
  /** Something else stands in the field's place. */
  covered: boolean
}

/** Where one writes, and what stands over it. */
export function ChatComposer({ body, covered }: Props) {
  const editing = body.use(now => now.editing !== null)
  const { composerPad, composerEdge: edge } = useComposerInsets(body.embedded)
  const { submit, saving } = useSubmit(body)
  const { setMention, mentionFound, mentionShown, insertMention } = useMentionSuggest(body)
  const sendMenu = useSendMenu(body, submit)
  useComposerText(body)
  useCaret({
    composer: body.composer,
    onText: () => body.close('menu'),
    onPage: pages => body.list.current?.page(pages),
  })
  // The chips are a layer of the body, which gets setMention(null) as the way to close them. What
  // body.open returns serves as the effect's cleanup and runs once the chips go.
  useEffect(
    () => (mentionShown ? body.open('mentions', () => setMention(null)) : undefined),
    [body, mentionShown, setMention],
  )
  // These props are only the start: each part sees what the ones before it made of them, and where
  // two set the same prop, the later one wins. While a message is edited there is no send menu,
  // and keepFor is called on text.
  const composer = useParts(body, {
    chatId: body.chatKey,
    pad: composerPad,
    edge,
    editing,
    sending: saving,
    onSubmit: submit,
    onText: editing ? () => keepFor(body.chatKey) : undefined,
    onMention: setMention,
    // The session is looked up when somebody types, not when this renders, so it is the current
    // one.
    onTyping: () => body.now().session.notifyTyping(),
    onSendMenu: editing ? undefined : sendMenu.openMenu,
    scheduledCount: sendMenu.count,
    onScheduled: () => router.push({ pathname: '/scheduled/[id]', params: { id: body.id } }),
  })
  // Only the field hides when covered; the bars and sheets around it don't depend on that.
  return (
    <>
      <Slots place="Bar" names={['queue', 'sayHi', 'album', 'clipboard']} />
      <ReplyBar body={body} edge={edge} />
      {mentionShown && <MentionChips members={mentionFound} edge={edge} onPick={insertMention} />}
      <Slots place="Bar" names={['bots', 'stickers']} />
      <div hidden={covered}>
        <Composer ref={body.composer} {...composer} />
      </div>
      {sendMenu.sheets}
    </>
  )
}
