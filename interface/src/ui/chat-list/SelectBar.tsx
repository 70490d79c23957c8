/*
 * Shows the buttons that mark the selected chats as read, archive them or remove them. The work is
 * done by useSelectionActs; here it is decided which buttons can be pressed, what they say, and
 * how long the bar outlasts the selection.
 */
import { useEffect, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { later } from '@/lib/timers'
import { Glass } from '@/ui/backdrop/Glass'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import css from './SelectBar.module.css'
import type { Selection } from './useSelection'
import { useSelectionActs } from './useSelectionActs'

const LEAVING_MS = 200

type ButtonProps = {
  icon: IconName
  label: string
  danger?: boolean
  disabled: boolean
  onPress: () => void
}

const Button = ({ icon, label, danger, disabled, onPress }: ButtonProps) => (
  <Pressable
    className={`${css.button} ${danger ? css.danger : ''}`}
    disabled={disabled}
    onPress={() => onPress()}
  >
    <Icon name={icon} size={22} />
    {label}
  </Pressable>
)

/** What can be done with the selected chats; it rises from the lower edge while there is a selection. */
export function SelectBar({ selection, archive }: { selection: Selection; archive: boolean }) {
  const { chatSelect } = useStartI18n().text
  const { chosen } = selection
  const acts = useSelectionActs(selection, archive)
  const { busy } = acts
  // Archiving and removing need at least one chat. Reading only has to wait while something is
  // going on, since with nothing chosen it stands for all chats.
  const none = busy || !chosen.length
  const [there, setThere] = useState(selection.on)
  // Set while rendering, so the bar is there in the same pass in which the selection starts,
  // without an empty picture before it.
  if (selection.on && !there) setThere(true)
  // After the end the bar stays for LEAVING_MS, inert, and then renders nothing. What `later`
  // returns serves as the cleanup, so a selection that starts again within that time isn't hidden
  // by the old timer.
  useEffect(() => (selection.on ? undefined : later(LEAVING_MS, () => setThere(false))), [selection.on])
  if (!there) return null
  return (
    <div className={css.place} inert={!selection.on}>
      <Glass strong className={css.bar} contentClassName={css.buttons}>
        <Button
          icon="mail-open-outline"
          label={chosen.length ? chatSelect.read : chatSelect.readAll}
          disabled={busy}
          onPress={acts.read}
        />
        <Button
          icon="archive-outline"
          label={archive ? chatSelect.unarchive : chatSelect.archive}
          disabled={none}
          onPress={acts.archive}
        />
        <Button icon="trash-outline" label={chatSelect.remove} danger disabled={none} onPress={acts.remove} />
      </Glass>
    </div>
  )
}
