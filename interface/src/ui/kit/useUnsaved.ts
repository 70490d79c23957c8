import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { askBeforeClosing } from '@/lib/page-guard'
import { useLeaveGuard } from '@/router/router'

/**
 * While there is unsaved work, whatever would close the screen or the page asks first. What closes by other ways calls
 * the answer.
 */
export function useUnsaved(changed: boolean) {
  const { common, auth } = useI18n().text
  const ask = (leave: () => void) =>
    askConfirm(
      common.leaveUnsaved,
      '',
      { label: auth.recoveryLeaveDo, danger: true, onPress: leave },
      common.cancel,
    )
  useLeaveGuard(changed ? ask : null)
  useEffect(() => (changed ? askBeforeClosing() : undefined), [changed])
  return (leave: () => void) => (changed ? ask(leave) : leave())
}
