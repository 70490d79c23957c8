/*
 * Brings places into the chat: a row to attach one, a card for messages that hold one, and the
 * sheet that sends it. The row and the sheet meet in a store for each chat: the row sets it to
 * true, `Sharing` draws from it, and sending or closing sets it back.
 */
import { useState } from 'react'
import { haptics } from '@/lib/haptics'
import { locationBody, parseLocation } from '@/lib/location'
import { createStore, useStore } from '@/lib/store'
import { type ChatBody, useBody } from '@/ui/chat/chat-body'
import { chatPart, perChat } from '@/ui/chat/parts'
import { lazySheet } from '@/ui/kit/lazy-view'
import type { BodyProps } from '@/ui/message/kinds'
import { LocationCard } from './LocationCard'
import { locationAvailable, type Place } from './position'

const LocationSheet = lazySheet(async () => (await import('./LocationSheet')).LocationSheet)

/**
 * The same chat has to get the same store here, or the row would open a sheet that nobody draws.
 */
const sharingIn = perChat(() => createStore(false))

function sendPlace(body: ChatBody, place: Place) {
  sharingIn(body).set(false)
  const { replyTo } = body.takeReply()
  haptics.tap()
  body.scrollToNewest()
  void body.now().session.send(locationBody(place), replyTo)
}

function Sharing() {
  const body = useBody()
  const sharing = sharingIn(body)
  const visible = useStore(sharing)
  const [met, meet] = useState(false)
  // Set while rendering, so React renders again at once; `!met` keeps that from looping. Once met,
  // the sheet stays mounted and is closed by `visible` alone.
  if (visible && !met) meet(true)
  return (
    met && (
      <LocationSheet
        visible={visible}
        onSend={place => sendPlace(body, place)}
        onClose={() => sharing.set(false)}
      />
    )
  )
}

function Card({ message, sizes, filled }: BodyProps) {
  const place = parseLocation(message.body)
  // A body that doesn't parse draws nothing. Content 300 wide gives 260, and 240 gives 224.
  return place && <LocationCard place={place} width={Math.min(260, sizes.content - 16)} mine={filled} />
}

export const part = chatPart({
  attachRows: body =>
    locationAvailable() && body.now().canCompose ? { location: () => sharingIn(body).set(true) } : {},
  kinds: { location: Card },
  Over: Sharing,
})
