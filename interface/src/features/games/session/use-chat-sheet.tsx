/*
 * Gives a game's header a chat button with an unread count, and a sheet holding the chat itself.
 * `GameChat` stays mounted while closed and reports incoming lines to `hear`, which counts them
 * and shows the latest for a while. Opening by the button or by that line goes through `show`,
 * which clears both.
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

/**
 * An object rather than a bare string: each message makes a new one, so even the same words twice
 * restart the six seconds.
 */
type Peek = { line: string }

/** The chat under a narrow game: its button for the header, and the sheet with what looks in. */
export function useChatSheet(conversationId: string | undefined): { button: ReactNode; sheet: ReactNode } {
  const { games } = useI18n().text
  const [open, setOpen] = useState(false)
  const [unread, setUnread] = useState(0)
  const [peek, setPeek] = useState<Peek | null>(null)
  useEffect(() => (peek ? later(PEEK_MS, () => setPeek(null)) : undefined), [peek])
  // Must stay below the hooks, which have to run in the same order on every render.
  if (!conversationId) return { button: null, sheet: null }

  const show = () => {
    haptics.select()
    setOpen(true)
    setUnread(0)
    setPeek(null)
  }
  const hear = (line: string) => {
    // With the sheet open the line is already in view, so it is neither counted nor shown.
    if (open) return
    setUnread(count => count + 1)
    setPeek({ line })
  }
  return {
    button: (
      <Pressable className={css.button} accessibilityLabel={games.chatOpen} onPress={show}>
        <Icon name="chatbubbles-outline" size={20} />
        {unread > 0 && (
          <span className={css.badge}>{unread > MOST_COUNTED ? `${MOST_COUNTED}+` : unread}</span>
        )}
      </Pressable>
    ),
    sheet: (
      <>
        {peek && !open && (
          <Pressable className={css.peek} accessibilityLabel={games.chatOpen} onPress={show}>
            <Icon name="chatbubble-outline" size={18} />
            <span className={css.line}>{peek.line}</span>
          </Pressable>
        )}
        <GameChat
          conversationId={conversationId}
          variant="sheet"
          open={open}
          onClose={() => setOpen(false)}
          onIncoming={hear}
        />
      </>
    ),
  }
}
