/*
 * Offers the settings of a lock that is already on: change the code, choose the delay after which
 * it locks, or switch it off. The delay in the row and the selected option both come from
 * useAppLock, and a choice goes straight to setAutoLock, so the only local state is whether the
 * sheet is open. Changing the code is left to the parent, and switching off asks first.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { AUTO_LOCK_OPTIONS, type AutoLock } from '@/lib/lock/config'
import { resetAppLock, setAutoLock, useAppLock } from '@/lib/lock/lock'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'

/**
 * Gives back a function, since the row and each option of the sheet need the same wording for
 * different delays.
 */
function useDelayLabel() {
  const { text, fill } = useI18n()
  const { autoLockNow, autoLockMinutes, autoLockHours } = text.passcode
  return (seconds: AutoLock) => {
    // Zero locks at once. Below 3600 seconds the label counts minutes, from there on hours: 300
    // becomes 5 minutes and 3600 becomes 1 hour. Nothing is rounded, so 5400 would read as 1.5
    // hours.
    if (!seconds) return autoLockNow
    return seconds < 3600
      ? fill(autoLockMinutes, { n: seconds / 60 })
      : fill(autoLockHours, { n: seconds / 3600 })
  }
}

export function LockOptions({ onChangeCode }: { onChangeCode: () => void }) {
  const { passcode, common } = useI18n().text
  const { autoLock } = useAppLock()
  const [choosing, setChoosing] = useState(false)
  const delayLabel = useDelayLabel()
  const askOff = () =>
    askConfirm(
      passcode.disableAsk,
      passcode.disableCopy,
      { label: passcode.disable, danger: true, onPress: resetAppLock },
      common.cancel,
    )
  return (
    <>
      <ListGroup footer={passcode.webLead}>
        <ListRow
          icon="keypad-outline"
          tint={TILE_COLOR.blue}
          title={passcode.change}
          onPress={onChangeCode}
        />
        <ListRow
          icon="time-outline"
          tint={TILE_COLOR.orange}
          title={passcode.autoLock}
          value={delayLabel(autoLock)}
          onPress={() => setChoosing(true)}
        />
      </ListGroup>
      <ListGroup>
        <ListRow
          icon="lock-open-outline"
          tint={TILE_COLOR.red}
          title={passcode.disable}
          danger
          chevron={false}
          onPress={askOff}
        />
      </ListGroup>
      <ActionSheet
        visible={choosing}
        title={passcode.autoLock}
        copy={passcode.autoLockLead}
        actions={AUTO_LOCK_OPTIONS.map(seconds => ({
          key: String(seconds),
          label: delayLabel(seconds),
          selected: seconds === autoLock,
          onPress: () => setAutoLock(seconds),
        }))}
        onClose={() => setChoosing(false)}
      />
    </>
  )
}
