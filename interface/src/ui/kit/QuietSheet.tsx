import { type ComponentProps, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { isComposing } from '@/lib/keys'
import { useCloseOnLock } from '@/lib/lock/lock'
import { useStore } from '@/lib/store'
import { catchBack, useFocused } from '@/router/router'
import { ActionCard, type ActionSheet } from './ActionSheet'
import { topModal } from './modal-stack'
import styles from './QuietSheet.module.css'
import { useSheetPick } from './sheet'

type Props = Pick<
  ComponentProps<typeof ActionSheet>,
  'title' | 'wholeTitle' | 'copy' | 'actions' | 'onClose'
> & {
  /** The person turns to it by Tab: from now on it has the keys. */
  onTurn: () => void
}

/** Where it hides nothing of the field that has the keys. */
function isFieldHigh() {
  const field = document.activeElement?.getBoundingClientRect()
  return field !== undefined && field.top + field.height / 2 < window.innerHeight / 2
}

/** An action sheet that opened by itself while somebody types: the field keeps the keys. */
export function QuietSheet({ onClose, onTurn, ...card }: Props) {
  // A modal makes all else dead.
  const home = useStore(topModal) ?? document.body
  const focused = useFocused()
  return focused && createPortal(<Layer {...card} onClose={onClose} onTurn={onTurn} />, home)
}

function Layer({ onClose, onTurn, ...card }: Props) {
  const { pick } = useSheetPick(onClose)
  const layer = useRef<HTMLDivElement>(null)
  const [low] = useState(isFieldHigh)
  const close = useEffectEvent(() => onClose(false))
  const turn = useEffectEvent(onTurn)
  useCloseOnLock(true, () => onClose(false))
  useLayoutEffect(() => layer.current!.showPopover?.(), [])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { key } = event
      if (isComposing(event) || event.ctrlKey || event.altKey || event.metaKey) return
      if (key !== 'Escape' && key !== 'Tab') return
      event.preventDefault()
      event.stopPropagation()
      if (key === 'Tab') turn()
      else if (!event.repeat) close()
    }
    window.addEventListener('keydown', onKey, true)
    const stopBack = catchBack(() => {
      close()
      return true
    })
    return () => {
      window.removeEventListener('keydown', onKey, true)
      stopBack()
    }
  }, [])
  return (
    <div
      ref={layer}
      popover="manual"
      className={`${styles.layer} ${low ? styles.low : ''}`}
      role="alertdialog"
      aria-label={card.title || card.copy}
      // The caret stays in the field.
      onMouseDown={event => event.preventDefault()}
    >
      <ActionCard {...card} pick={pick} />
    </div>
  )
}
