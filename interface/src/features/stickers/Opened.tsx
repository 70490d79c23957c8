/*
 * Mounts the reaction picker, the peek at stickers and the pack sheet of a chat. The last two
 * follow stores in which null means closed. A peek can lead on to a pack, and a sticker without a
 * pack leads on to the panel as an offer; the sheet before is closed first in both cases.
 */
import { useState } from 'react'
import { type Store, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { PackSheet, StickerPeek } from './entry'
import { openPackOf, packIn, peekIn } from './packs'
import { openPanel, sendSticker } from './panel'
import { Reacting } from './Reacting'

/** What a store holds, and whether it ever held something: the sheet's module loads then. */
function useOpened<T>(store: Store<T | null>) {
  const value = useStore(store)
  const [opened, setOpened] = useState(false)
  // Set while rendering, so the sheet is mounted together with its first value. It never turns
  // back to false: a closed sheet stays mounted and gets null.
  if (value !== null && !opened) setOpened(true)
  return { value, opened, close: () => store.set(null) }
}

/** The sheets of stickers in a chat. */
export function Opened() {
  const body = useBody()
  const pack = useOpened(packIn(body))
  const peek = useOpened(peekIn(body))
  return (
    <>
      <Reacting />
      {peek.opened && (
        <StickerPeek
          stickers={peek.value?.stickers ?? null}
          body={peek.value?.body ?? ''}
          onClose={peek.close}
          onOpenPack={id => {
            peek.close()
            openPackOf(body, id)
          }}
        />
      )}
      {pack.opened && (
        <PackSheet
          stickerId={pack.value}
          onSend={id => void sendSticker(body, id)}
          onLoose={sticker => {
            pack.close()
            openPanel(body, { type: 'offer', sticker })
          }}
          onClose={pack.close}
        />
      )}
    </>
  )
}
