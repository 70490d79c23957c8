import { useEffect, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { type DialogRequest, setDialogHost } from '@/lib/dialogs'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { ActionSheet, type SheetAction } from './ActionSheet'

type Dialog = { id: number; request: DialogRequest; open: boolean }

const closed = (dialog: Dialog): Dialog => ({ ...dialog, open: false })

/** Shows what `notice`, `askConfirm` and `choose` ask. */
export function DialogHost() {
  const { text } = useStartI18n()
  // The dialog in front, and the one before it, which may still be fading.
  const [dialogs, setDialogs] = useState<readonly Dialog[]>([])
  useEffect(() => {
    let id = 0
    setDialogHost(request =>
      setDialogs(all => [...all.slice(-1).map(closed), { id: ++id, request, open: true }]),
    )
    // A question about what belongs to the last account has no answer any more.
    const stop = onAccountLeft(() =>
      setDialogs(all => all.map(dialog => (dialog.request.choices.length ? closed(dialog) : dialog))),
    )
    return () => {
      stop()
      setDialogHost(null)
    }
  }, [])

  return dialogs.map(({ id, request, open }) => {
    const { title, copy, choices, onClose } = request
    const actions: SheetAction[] = choices.length
      ? choices.map((choice, i) => ({ ...choice, key: String(i) }))
      : [{ key: 'done', label: text.common.done, onPress: onClose }]
    return (
      <ActionSheet
        key={id}
        visible={open}
        title={title}
        copy={copy}
        actions={actions}
        onClose={picked => {
          setDialogs(all => all.map(dialog => (dialog.id === id ? closed(dialog) : dialog)))
          if (!picked) onClose?.()
        }}
      />
    )
  })
}
