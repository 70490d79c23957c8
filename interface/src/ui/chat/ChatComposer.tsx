import { useEffect } from 'react'
import { useComposerInsets } from '@/lib/layout'
import { router } from '@/router/router'
import { Composer } from '@/ui/composer/Composer'
import type { ChatBody } from './chat-body'
import { MentionChips } from './MentionChips'
import { ReplyBar } from './ReplyBar'
import { useCaret } from './useCaret'
import { useMentionSuggest } from './useMentionSuggest'
import { useSendLater } from './useSendLater'
import { useSubmit } from './useSubmit'
import { useComposerText } from './writing'

/** The foot of a chat: where one writes, and what stands over it. */
export function ChatComposer({ body }: { body: ChatBody }) {
  const editing = body.use(now => now.editing !== null)
  const { composerPad, composerEdge: edge } = useComposerInsets(body.embedded)
  const { submit, saving } = useSubmit(body)
  const { setMention, mentionFound, mentionShown, insertMention } = useMentionSuggest(body)
  const sendLater = useSendLater(body)
  useComposerText(body)
  useCaret(body)
  useEffect(
    () => (mentionShown ? body.open('mentions', () => setMention(null)) : undefined),
    [body, mentionShown, setMention],
  )
  return (
    <>
      <ReplyBar body={body} edge={edge} />
      {mentionShown && <MentionChips members={mentionFound} edge={edge} onPick={insertMention} />}
      <Composer
        ref={body.composer}
        chatId={body.chatKey}
        pad={composerPad}
        edge={edge}
        editing={editing}
        sending={saving}
        onSubmit={submit}
        onMention={setMention}
        onTyping={() => body.now().session.notifyTyping()}
        onSendMenu={editing ? undefined : sendLater.openMenu}
        scheduledCount={sendLater.count}
        onScheduled={() => router.push({ pathname: '/scheduled/[id]', params: { id: body.id } })}
      />
      {sendLater.sheets}
    </>
  )
}
