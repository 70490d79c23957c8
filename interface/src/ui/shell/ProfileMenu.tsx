/*
 * Shows the person's avatar and name as a button that toggles a menu, with a small plus beside it
 * for a new story. The menu's code is imported separately and warmed up shortly after mounting, so
 * that the first opening needn't wait for it. The plus and the menu's story entry share
 * `addStory`.
 */
import { useEffect, useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { initialsOf } from '@/lib/media-kinds/people'
import { later } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { router } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import { Icon } from '@/ui/kit/Icon'
import { lazySheet } from '@/ui/kit/lazy-view'
import { Pressable } from '@/ui/kit/Pressable'
import { signalChats } from './ask-chats'
import type { ProfileItemsProps } from './ProfileItems'
import css from './ProfileMenu.module.css'

/**
 * The tab has to come to the front before the signal, since `signalChats` expects the chats to be
 * listening soon: it first sends after 60 ms, then retries every 80 ms, at most 25 times.
 */
function addStory() {
  router.showTab('(tabs)/chats')
  signalChats('story')
}

const Items = lazySheet<ProfileItemsProps>(
  async () => (await import('./ProfileItems')).ProfileItems,
  ({ onClose }) => onClose,
)

/** The chats have painted by then. */
const WARM_MS = 200

/** The person's picture: opens their menu, and its plus adds a story. */
export function ProfileMenu() {
  const { text } = useStartI18n()
  const { profile } = useAuth()
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLElement>(null)
  // `later` returns its own cancel function, so unmounting within the 200 ms drops the warm-up.
  useEffect(() => later(WARM_MS, Items.warm), [])
  // Empty until a profile is there; the button's label then falls back to the settings title and
  // the initials to those of `?`.
  const name = profile?.displayName ?? ''
  // Without the focus call, keyboard users would lose their place when the focused menu leaves the
  // page.
  const close = () => {
    setOpen(false)
    button.current?.focus()
  }
  return (
    <>
      <div className={css.profile}>
        <Pressable
          ref={button}
          className={css.button}
          accessibilityLabel={name || text.tabs.settings}
          aria-haspopup="menu"
          aria-expanded={open}
          onPress={() => setOpen(!open)}
        >
          <Avatar
            label={initialsOf(name || '?')}
            color={profile?.avatarColor || 'var(--brand)'}
            url={profile?.avatarUrl}
            size={34}
          />
          <span className={css.name}>{name}</span>
        </Pressable>
        <Pressable className={css.plus} accessibilityLabel={text.stories.add} onPress={addStory}>
          <Icon name="add" size={12} />
        </Pressable>
      </div>
      {open && <Items onClose={close} onStory={addStory} />}
    </>
  )
}
