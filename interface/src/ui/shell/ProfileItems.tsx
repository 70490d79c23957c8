/*
 * Shows the profile menu's entries over an outside area that closes them when pressed. The parent
 * owns the open state: a lock, Back, Escape, Tab, a press outside or a chosen entry all end in its
 * `onClose`. Three entries navigate through the router, while adding a story is left to the
 * parent's `onStory`.
 */
import { useStartI18n } from '@/i18n/start'
import { useCloseOnLock } from '@/lib/lock/lock'
import { useCloseOnBack, useEscapeSteps } from '@/router/back'
import { router } from '@/router/router'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import css from './ProfileItems.module.css'

export type ProfileItemsProps = { onClose: () => void; onStory: () => void }

/**
 * The icon also serves as the React key in the list, so no two items may share one.
 */
type Item = { icon: IconName; label: string; run: () => void }

/**
 * A hook, since it reads the texts: it has to run on every render of the menu, never behind a
 * condition.
 */
function useItems(onStory: () => void): Item[] {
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
    { icon: 'add-circle-outline', label: text.stories.add, run: onStory },
  ]
}

export function ProfileItems({ onClose, onStory }: ProfileItemsProps) {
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
        {useItems(onStory).map(({ icon, label, run }) => (
          <Pressable
            key={icon}
            className={css.item}
            accessibilityRole="menuitem"
            onPress={() => {
              // Closing comes first because the parent's `onClose` moves the focus back to its
              // button; after `run` that could take the focus from whatever has just opened.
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
