import { useCallback, useEffect, useRef, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { type DialogRequest, setDialogHost } from '@/lib/dialogs'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { FocusContext, useFocused } from '@/router/router'
import { ActionSheet, type SheetAction } from './ActionSheet'

type Dialog = { id: number; request: DialogRequest; open: boolean }

const closed = (dialog: Dialog): Dialog => ({ ...dialog, open: false })

/** Shows what `notice`, `askConfirm` and `choose` ask. */
export function DialogHost() {
  const { text } = useStartI18n()
  const focused = useFocused()
  // The dialog in front, and the one before it, which may still be fading.
  const [dialogs, setDialogs] = useState<readonly Dialog[]>([])
  const front = useRef<DialogRequest>(null)
  const close = useCallback((request: DialogRequest) => {
    if (front.current === request) front.current = null
    setDialogs(all => all.map(dialog => (dialog.request === request ? closed(dialog) : dialog)))
  }, [])
  useEffect(() => {
    let opened = 0
    setDialogHost(request => {
      const id = ++opened
      const before = front.current
      front.current = request
      setDialogs(all => [...all.slice(-1).map(closed), { id, request, open: true }])
      before?.onReplaced?.()
      return () => close(request)
    })
    // A question about what belongs to the last account has no answer any more.
    const stop = onAccountLeft(() =>
      setDialogs(all => all.map(dialog => (dialog.request.choices.length ? closed(dialog) : dialog))),
    )
    return () => {
      stop()
      setDialogHost(null)
    }
  }, [close])

  return dialogs.map(({ id, request, open }) => {
    const { title, copy, choices, onClose, ofCall = false } = request
    const actions: SheetAction[] = choices.length
      ? choices.map((choice, i) => ({ ...choice, key: String(i) }))
      : [{ key: 'done', label: text.common.done, onPress: onClose }]
    return (
      <FocusContext key={id} value={focused || ofCall}>
        <ActionSheet
          visible={open}
          title={title}
          copy={copy}
          actions={actions}
          // What follows a dialog may lead back from its screen: beneath a call it waits, or it would leave the call.
          lock={ofCall ? 'above' : focused ? 'close' : 'keep'}
          onClose={picked => {
            close(request)
            if (!picked) onClose?.()
          }}
        />
      </FocusContext>
    )
  })
}
