/*
 * Holds the state of a game's chat for both layouts and returns the header button and the chat as
 * nodes to place. Incoming lines reach `hear`, which counts and shows them only when the chat is
 * out of sight; `show` opens the sheet and resets both.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { later } from '@/lib/timers'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { GameChat } from '../chat/GameChat'
import css from './ChatSheet.module.css'

const PEEK_MS = 6000
const MOST_COUNTED = 9

type Peek = { line: string }

/**
 * The chat of a game: beside a wide one; under a narrow one a sheet, with its button for the header and what looks in.
 * What is typed there outlives a change of the window's width.
 */
export function useGameChat(
  conversationId: string | undefined,
  wide: boolean,
): Record<'button' | 'chat', ReactNode> {
  const { games } = useI18n().text
  const [open, setOpen] = useState(false)
  const [unread, setUnread] = useState(0)
  const [peek, setPeek] = useState<Peek | null>(null)
  // Each new line replaces the effect, so the time runs from the latest message.
  useEffect(() => (peek ? later(PEEK_MS, () => setPeek(null)) : undefined), [peek])
  if (!conversationId) return { button: null, chat: null }

  const show = () => {
    haptics.select()
    setOpen(true)
    setUnread(0)
    setPeek(null)
  }
  const hear = (line: string) => {
    // A wide game has its chat always in view, so nothing there is unread.
    if (wide || open) return
    setUnread(count => count + 1)
    setPeek({ line })
  }
  // `GameChat` keeps the same place in the tree for both variants, and React therefore keeps its
  // state when `wide` changes. Rendering it in two separate branches could lose the draft. `open`
  // is kept as well: a sheet left open is open again when the window narrows.
  return {
    button: !wide && (
      <Pressable className={css.button} accessibilityLabel={games.chatOpen} onPress={show}>
        <Icon name="chatbubbles-outline" size={20} />
        {unread > 0 && (
          <span className={css.badge}>{unread > MOST_COUNTED ? `${MOST_COUNTED}+` : unread}</span>
        )}
      </Pressable>
    ),
    chat: (
      <>
        {peek && !open && !wide && (
          <Pressable className={css.peek} accessibilityLabel={games.chatOpen} onPress={show}>
            <Icon name="chatbubble-outline" size={18} />
            <span className={css.line}>{peek.line}</span>
          </Pressable>
        )}
        <GameChat
          conversationId={conversationId}
          variant={wide ? 'side' : 'sheet'}
          open={wide || open}
          onClose={wide ? undefined : () => setOpen(false)}
          onIncoming={hear}
        />
      </>
    ),
  }
}
