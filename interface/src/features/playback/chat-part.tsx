import { useEffect, useRef } from 'react'
import { haptics } from '@/lib/haptics'
import type { MessageView } from '@/lib/messenger/records/message'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { useBody } from '@/ui/chat/chat-body'
import { latestOf } from '@/ui/chat/message-now'
import type { ChatPart } from '@/ui/chat/parts'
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

/** Tells the player what this chat knows of the message that plays. */
function Follow() {
  const body = useBody()
  const focused = useFocused()
  const place = placeKey({ conversationId: body.id, where: body.topic })
  useEffect(() => (focused ? lookAt(place) : undefined), [focused, place])

  const playing = useStore(playback, ({ current }) =>
    current && placeKey(current) === place ? current.id : null,
  )
  const messages = body.use(({ session }) => session.messages)
  const seen = useRef<MessageView>(undefined)
  useEffect(() => {
    const message = messages.find(({ id }) => id === playing)
    if (message) {
      seen.current = message
      follow(itemsFrom(message.id, body))
    } else if (playing && seen.current?.id === playing && !latestOf(body, seen.current)) stop()
  }, [body, playing, messages])
  return null
}

export const part: ChatPart = {
  actions: body => ({
    onPlay(id) {
      const items = itemsFrom(id, body)
      if (!items[0]) return
      haptics.tap()
      toggle(items[0], items)
    },
  }),
  kinds: { voice: VoiceBubble, music: MusicBubble, videoNote: NoteBubble },
  Strip: { playback: { View: Bar } },
  Over: Follow,
}
