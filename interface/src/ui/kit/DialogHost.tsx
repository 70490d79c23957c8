import { useEffect, useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { type DialogRequest, setDialogHost } from '@/lib/dialogs'
import { isEditable } from '@/lib/keys'
import { onAccountLeft } from '@/lib/messenger/account-scope'
import { createStore, useStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { isTyping } from '@/lib/typing'
import { FocusContext, useFocused } from '@/router/router'
import { ActionSheet, type SheetAction } from './ActionSheet'
import { lazyView } from './lazy-view'

// Whoever types has its file already, with that of their field.
const QuietSheet = lazyView(() => import('./QuietSheet').then(({ QuietSheet }) => QuietSheet))

/** `quiet`: it came while somebody typed, who hasn't turned to it yet. */
type Dialog = { id: number; request: DialogRequest; open: boolean; quiet: boolean }

/** What was picked in one may open another, which goes first. */
const BETWEEN_MS = 300

const closed = (dialog: Dialog): Dialog => ({ ...dialog, open: false })

const sayTheSame = (a: DialogRequest, b: DialogRequest) =>
  a.title === b.title && a.copy === b.copy && !a.choices.length && !b.choices.length

/** One dialog at a time. Another one takes its place, but nobody's place that nobody has read. */
function createDialogs() {
  // The dialog in front, and the one before it, which may still be fading.
  const shown = createStore<readonly Dialog[]>([])
  let waiting: DialogRequest[] = []
  let opened = 0
  const front = () => shown.get().findLast(({ open }) => open)

  function show(request: DialogRequest, quiet: boolean) {
    const dialog = { id: ++opened, request, open: true, quiet }
    shown.set([...shown.get().slice(-1).map(closed), dialog])
  }
  function showNext() {
    const next = front() ? undefined : waiting.shift()
    if (next) show(next, isEditable(document.activeElement))
  }
  function close(request: DialogRequest) {
    waiting = waiting.filter(other => other !== request)
    shown.set(shown.get().map(dialog => (dialog.request === request ? closed(dialog) : dialog)))
    if (waiting.length) later(BETWEEN_MS, showNext)
  }
  return {
    shown,
    close,
    open(request: DialogRequest) {
      const before = front()
      const typing = isTyping() && !request.ofCall
      if (before?.quiet && [before.request, ...waiting].some(other => sayTheSame(other, request)))
        request.onReplaced?.()
      else if (before?.quiet && typing) waiting.push(request)
      else {
        if (before?.quiet) waiting.unshift(before.request)
        show(request, typing)
        if (!before?.quiet) before?.request.onReplaced?.()
      }
      return () => close(request)
    },
    /** The person turns to it. */
    wake(id: number) {
      shown.set(shown.get().map(dialog => (dialog.id === id ? { ...dialog, quiet: false } : dialog)))
    },
    /** A question about what belongs to the last account has no answer any more. */
    dropQuestions() {
      for (const request of [...waiting, ...shown.get().map(dialog => dialog.request)])
        if (request.choices.length) close(request)
    },
  }
}

/** Shows what `notice`, `askConfirm` and `choose` ask. */
export function DialogHost() {
  const { text } = useStartI18n()
  const focused = useFocused()
  const [all] = useState(createDialogs)
  const dialogs = useStore(all.shown)
  useEffect(() => {
    setDialogHost(all.open)
    const stop = onAccountLeft(all.dropQuestions)
    return () => {
      stop()
      setDialogHost(null)
    }
  }, [all])

  return dialogs.map(({ id, request, open, quiet }) => {
    const { title, copy, choices, onClose, ofCall = false } = request
    const actions: SheetAction[] = choices.length
      ? choices.map((choice, i) => ({ ...choice, key: String(i) }))
      : [{ key: 'done', label: text.common.done, onPress: onClose }]
    const sheet = {
      title,
      // A refusal comes without a copy, and has the remedy at its end.
      wholeTitle: !choices.length && !copy,
      copy,
      actions,
      onClose(picked: boolean) {
        all.close(request)
        if (!picked) onClose?.()
      },
    }
    if (quiet) return open && <QuietSheet key={id} {...sheet} onTurn={() => all.wake(id)} />
    return (
      <FocusContext key={id} value={focused || ofCall}>
        <ActionSheet
          {...sheet}
          visible={open}
          // What follows a dialog may lead back from its screen: beneath a call it waits, or it would leave the call.
          lock={ofCall ? 'above' : focused ? 'close' : 'keep'}
        />
      </FocusContext>
    )
  })
}
