/*
 * Connects the link player to the chat. onPlayLink puts a player's address and its page into a
 * store kept per chat, and Player, drawn over that chat, shows what the store holds. Closing it or
 * hiding the desktop window empties the store.
 */
import { useEffect, useState } from 'react'
import { watchDesktopWindow } from '@/lib/desktop/desktop'
import { createStore, useStore } from '@/lib/store'
import { useBody } from '@/ui/chat/chat-body'
import { chatPart, perChat } from '@/ui/chat/parts'
import { LinkPlayer } from './LinkPlayer'

/** The film or song that plays. */
const playingIn = perChat(() => createStore<{ embed: string; page: string } | null>(null))

function Player() {
  const player = playingIn(useBody())
  const playing = useStore(player)
  const [wanted, setWanted] = useState(false)
  // Never goes back to false: the player is first mounted when a link is played and then stays, so
  // its modal can fade out.
  if (playing && !wanted) setWanted(true)
  useEffect(() => watchDesktopWindow(state => state === 'hidden' && player.set(null)), [player])
  return (
    wanted && (
      <LinkPlayer url={playing?.embed ?? null} page={playing?.page ?? ''} onClose={() => player.set(null)} />
    )
  )
}

export const part = chatPart({
  actions: body => ({ onPlayLink: (_id, embed, page) => playingIn(body).set({ embed, page }) }),
  Over: Player,
})
