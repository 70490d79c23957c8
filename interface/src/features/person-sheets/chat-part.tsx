import { canDo } from '@/lib/messenger/not-ready'
import { createStore, useStore } from '@/lib/store'
import { goBack } from '@/router/back'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { type ChatPart, perChat } from '@/ui/chat/parts'
import { isInFront } from '@/ui/chat/writing'
import { askToBlock } from './blocking'
import { NoteSheet, RenameSheet, type Reported, ReportSheet } from './entry'

const sheetOf = perChat(() => createStore<'note' | 'rename' | Reported | null>(null))

/** The other one of a direct chat. */
const peerOf = ({ conversation }: Pick<ReturnType<ChatBody['now']>, 'conversation'>) =>
  (conversation?.kind === 'dm' && conversation.peerId) || null

/** Unless the person has gone elsewhere by themselves meanwhile. */
function leave(body: ChatBody) {
  if (!isInFront(body)) return
  const { onClose } = body.pane()
  if (body.embedded) onClose?.()
  else goBack()
}

function Sheets() {
  const body = useBody()
  const sheet = sheetOf(body)
  const open = useStore(sheet)
  const peerId = body.use(peerOf)
  const { title = '', originalTitle = title } = body.use(now => now.conversation) ?? {}
  const onClose = () => sheet.set(null)
  return (
    <>
      {peerId && (
        <>
          <NoteSheet personId={peerId} name={title} visible={open === 'note'} onClose={onClose} />
          <RenameSheet
            personId={peerId}
            original={originalTitle}
            visible={open === 'rename'}
            onClose={onClose}
          />
        </>
      )}
      <ReportSheet reported={typeof open === 'object' ? open : null} onClose={onClose} />
    </>
  )
}

export const part: ChatPart = {
  chatRows(body) {
    const api = body.api()
    const personId = peerOf(body.now())
    const show = sheetOf(body).set
    return {
      on: {
        rename: () => show('rename'),
        note: () => show('note'),
        report: () => show({ personId, conversationId: body.id }),
        ...(personId &&
          canDo(api, 'blockPerson') && {
            block: () => askToBlock(api, personId, body.text(), () => leave(body)),
          }),
      },
    }
  },
  messageRows: (_, body) => ({
    onReport: ({ id, senderId }) =>
      sheetOf(body).set({ personId: senderId || null, conversationId: body.id, messageId: id }),
  }),
  Over: Sheets,
}
