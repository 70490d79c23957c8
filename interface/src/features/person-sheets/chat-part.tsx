/*
 * Gives a chat its rows for renaming, noting, reporting and blocking, and shows the sheets behind
 * them. The rows write what is open into a store kept per chat, and `Sheets`, laid over the chat,
 * reads it and clears it on close. Blocking bypasses that store: it asks through `askToBlock` and
 * then leaves the chat. A block made elsewhere is heard through `blockings` and acted on once the
 * chat is in front again.
 */
import { useEffect, useRef } from 'react'
import { canDo } from '@/lib/messenger/not-ready'
import { createStore, useStore } from '@/lib/store'
import { goBack } from '@/router/back'
import { useFocused } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart, perChat } from '@/ui/chat/parts'
import { isInFront } from '@/ui/chat/writing'
import { askToBlock, blockings } from './blocking'
import { NoteSheet, RenameSheet, type Reported, ReportSheet } from './entry'

/**
 * A string names a sheet about the peer, while an object is itself the subject of a report.
 * `typeof` tells them apart, and since `typeof null` is 'object' too, a closed store passes null
 * on to the report sheet.
 */
const sheetOf = perChat(() => createStore<'note' | 'rename' | Reported | null>(null))

/** The other one of a direct chat. */
const peerOf = ({ conversation }: Pick<ReturnType<ChatBody['now']>, 'conversation'>) =>
  (conversation?.kind === 'dm' && conversation.peerId) || null

function leave(body: ChatBody) {
  if (body.embedded) body.pane().onClose?.()
  else goBack()
}

/** When they are blocked in their profile, the chat beneath closes with it. */
function useBlockedAbove(body: ChatBody) {
  const inFront = useFocused()
  const peerId = body.use(peerOf)
  // A ref, because the event comes while another screen may be in front, and nothing has to be
  // drawn for it.
  const closes = useRef(false)
  useEffect(
    () =>
      blockings.on(({ personId, blocked }) => {
        // The last event wins: blocked and then unblocked before coming back leaves the chat open.
        if (personId === peerId) closes.current = blocked
      }),
    [peerId],
  )
  useEffect(() => {
    if (!inFront || !closes.current) return
    // Cleared before leaving, so that one block closes the chat once and not at each later return.
    closes.current = false
    leave(body)
  }, [body, inFront])
}

function Sheets() {
  const body = useBody()
  const sheet = sheetOf(body)
  const open = useStore(sheet)
  const peerId = body.use(peerOf)
  const { title = '', originalTitle = title } = body.use(now => now.conversation) ?? {}
  const onClose = () => sheet.set(null)
  useBlockedAbove(body)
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

export const part = chatPart({
  chatRows(body) {
    const api = body.api()
    const personId = peerOf(body.now())
    const show = sheetOf(body).set
    return {
      on: {
        // Offered without regard to a peer here, but `Sheets` renders the rename and note sheets
        // just for a direct chat.
        rename: () => show('rename'),
        note: () => show('note'),
        // Outside a direct chat `personId` is null, so the report names the chat alone.
        report: () => show({ personId, conversationId: body.id }),
        ...(personId &&
          canDo(api, 'blockPerson') && {
            // Unless the person has gone elsewhere by themselves meanwhile.
            block: () => askToBlock(api, personId, body.text(), () => isInFront(body) && leave(body)),
          }),
      },
    }
  },
  messageRows: (_, body) => ({
    onReport: ({ id, senderId }) =>
      sheetOf(body).set({ personId: senderId || null, conversationId: body.id, messageId: id }),
  }),
  Over: Sheets,
})
