/*
 * Ties the player to an open chat: it supplies the bubbles, a strip for what plays, and a follower
 * that draws nothing. A press turns the chat's messages into a queue and hands it to the player.
 * From then on the follower renews that queue as messages change, and stops the player once the
 * playing message is gone.
 */
import { useEffect, useRef } from 'react'
import { haptics } from '@/lib/haptics'
import { isDraft } from '@/lib/messenger/ids'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'
import { chatPart } from '@/ui/chat/parts'
import { PlaybackBar } from './entry'
import { itemsFrom } from './items'
import { MusicBubble } from './MusicBubble'
import { NoteBubble } from './NoteBubble'
import { follow, lookAt, placeKey, stop, toggle } from './player'
import { playback } from './playing'
import { VoiceBubble } from './VoiceBubble'

function Bar() {
  const body = useBody()
  const { onOpenTrack } = body.pane()
  return (
    <PlaybackBar
      here={{ conversationId: body.id, where: body.topic }}
      onHere={body.showMessage}
      onOpenTrack={body.embedded ? onOpenTrack : undefined}
    />
  )
}

/** Nobody hears what is deleted in a chat that isn't open. */
async function stopIfGone(body: ChatBody, id: string) {
  if (isDraft(id)) return
  // A failed request gives null, which doesn't count as gone; only an empty answer does.
  const found = await body
    .api()
    .messagesByIds(body.id, [id])
    .catch(() => null)
  // Something else may have begun to play during the wait.
  if (found?.length === 0 && playback.get().current?.id === id) stop()
}

/** Tells the player what this chat knows of the message that plays. */
function Follow() {
  const body = useBody()
  const focused = useFocused()
  const place = placeKey({ conversationId: body.id, where: body.topic })
  // `lookAt` returns its own undoing, which the effect passes on as clean-up when the focus or the
  // place changes.
  useEffect(() => (focused ? lookAt(place) : undefined), [focused, place])

  const playing = useStore(playback, ({ current }) =>
    current && placeKey(current) === place ? current.id : null,
  )
  const messages = body.use(({ session }) => session.messages)
  const seen = useRef<MessageView>(undefined)
  // The id last asked about, so that further changes to the messages don't repeat the request.
  const asked = useRef<string>(undefined)
  useEffect(() => {
    const message = messages.find(({ id }) => id === playing)
    if (message) {
      seen.current = message
      follow(itemsFrom(message.id, body))
    } else if (!playing) return
    else if (seen.current?.id === playing) {
      // It was in the list before and is missing now, so the message last seen is enough to
      // decide, without a request.
      if (!latestOf(body, seen.current)) stop()
    } else if (asked.current !== playing) {
      asked.current = playing
      void stopIfGone(body, playing)
    }
  }, [body, playing, messages])
  return null
}

export const part = chatPart({
  actions: body => ({
    onPlay(id) {
      const items = itemsFrom(id, body)
      // Empty when the message is gone or holds nothing to play; otherwise the first item is the
      // pressed message itself.
      if (!items[0]) return
      haptics.tap()
      toggle(items[0], items)
    },
  }),
  kinds: { voice: VoiceBubble, music: MusicBubble, videoNote: NoteBubble },
  Strip: { playback: { View: Bar } },
  Over: Follow,
})
