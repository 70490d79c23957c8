import { useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { useCloseOnLock } from '@/lib/lock/lock'
import { initialsOf } from '@/lib/media-kinds/people'
import { useAuth } from '@/providers/auth/auth'
import { useCloseOnBack, useEscapeSteps } from '@/router/back'
import { router } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { signalChats } from './ask-chats'
import css from './ProfileMenu.module.css'

function addStory() {
  router.showTab('(tabs)/chats')
  signalChats('story')
}

type Item = { icon: IconName; label: string; run: () => void }

function useItems(): Item[] {
  const { text } = useStartI18n()
  return [
    {
      icon: 'person-circle-outline',
      label: text.tabs.settings,
      run: () => router.showTab('(tabs)/settings'),
    },
    {
      icon: 'color-palette-outline',
      label: text.appearance.title,
      run: () => router.push('/appearance'),
    },
    { icon: 'laptop-outline', label: text.privacy.devices, run: () => router.push('/devices') },
    { icon: 'add-circle-outline', label: text.stories.add, run: addStory },
  ]
}

function Menu({ onClose }: { onClose: () => void }) {
  const { common } = useStartI18n().text
  useCloseOnLock(true, onClose)
  useCloseOnBack(true, onClose)
  useEscapeSteps(
    [
      () => {
        onClose()
        return true
      },
    ],
    true,
  )
  return (
    <>
      <Pressable
        className={css.outside}
        accessibilityLabel={common.close}
        focusable={false}
        onPress={onClose}
      />
      <TabStop
        className={css.menu}
        role="menu"
        takesFocus
        // The focus then goes on from the button.
        onKeyDown={event => event.key === 'Tab' && onClose()}
      >
        {useItems().map(({ icon, label, run }) => (
          <Pressable
            key={icon}
            className={css.item}
            accessibilityRole="menuitem"
            onPress={() => {
              onClose()
              run()
            }}
          >
            <Icon name={icon} size={19} color="var(--brand)" />
            {label}
          </Pressable>
        ))}
      </TabStop>
    </>
  )
}

/** The person's picture: opens their menu, and its plus adds a story. */
export function ProfileMenu() {
  const { text } = useStartI18n()
  const { profile } = useAuth()
  const [open, setOpen] = useState(false)
  const button = useRef<HTMLElement>(null)
  const name = profile?.displayName ?? ''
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
      {open && <Menu onClose={close} />}
    </>
  )
}
