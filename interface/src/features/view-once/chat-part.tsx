/*
 * Joins view-once messages and the privacy settings to the chat: a tile, the action that opens it,
 * two chat rows and a layer over the chat. A press on a tile leads to lookOnce, which fills the
 * store that Looking reads. Looking hands that look to the viewer and sends the viewer's events
 * back to the functions that change the store.
 */
import { useEffect, useLayoutEffect } from 'react'
import { isDraft } from '@/lib/messenger/ids'
import { useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { Guard } from '@/ui/chat/Guard'
import { chatPart } from '@/ui/chat/parts'
import type { MediaProps } from '@/ui/message/kinds'
import { chooseAutoDelete, toggleProtection } from './chat-privacy'
import { closeAgain, failToShow, lookAway, lookIn, lookOnce, shows } from './looking'
import { ViewOnceTile } from './ViewOnceTile'
import { ViewOnceViewer } from './ViewOnceViewer'

/**
 * For a content width of 300 the tile is 220 wide, for 240 it is 200.
 */
const Tile = ({ first, message, sizes, onOpenViewOnce }: MediaProps) => (
  <ViewOnceTile
    kind={first.kind === 'video' ? 'video' : 'image'}
    mine={message.mine}
    width={Math.min(220, sizes.content - 40)}
    onOpen={onOpenViewOnce}
  />
)

function Looking() {
  const body = useBody()
  const look = useStore(lookIn(body))
  const isOpen = look !== null
  // Before the next picture of the window: by then it is guarded.
  useLayoutEffect(() => (isOpen ? body.open('viewOnce', () => lookAway(body)) : undefined), [body, isOpen])
  useEffect(() => {
    const leave = () => lookAway(body)
    // A reload unmounts nothing.
    window.addEventListener('pagehide', leave)
    // Leaving the chat ends the look as well. If pagehide came first, lookAway finds no look and
    // does nothing more.
    return () => {
      window.removeEventListener('pagehide', leave)
      leave()
    }
  }, [body])
  // The effect doesn't use the list itself: a new list is the sign to run closeAgain once more.
  const messages = body.use(({ session }) => session.messages)
  // biome-ignore lint/correctness/useExhaustiveDependencies: they may have come back
  useLayoutEffect(() => closeAgain(body), [body, messages])
  return (
    <ViewOnceViewer
      look={look}
      onShown={() => shows(body)}
      onFailed={() => failToShow(body)}
      onClose={() => lookAway(body)}
    />
  )
}

const Over = () => (
  <>
    <Looking />
    <Guard />
  </>
)

export const part = chatPart({
  actions: body => ({ onOpenViewOnce: id => void lookOnce(body, id) }),
  allowed: {
    onOpenViewOnce: ({ id, message }) => Boolean(message.viewOnce) && !message.mine && !isDraft(id),
  },
  kinds: { viewOnce: Tile },
  chatRows: body => ({
    on: { autoDelete: () => chooseAutoDelete(body), protection: () => toggleProtection(body) },
  }),
  Over,
})
