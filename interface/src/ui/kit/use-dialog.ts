import { useLayoutEffect, useRef, useState } from 'react'
import { comeBack, newPlace, openAbove, standOnTop } from './modal-stack'
import { focusLatestStop } from './TabStop'

type Wish = { visible: boolean; resting: boolean; close: () => void }

/**
 * Opens and closes a modal's element. `opening` counts the times that it opened anew; coming back from a rest is
 * not one, and the focus is where it was.
 */
export function useDialog({ visible, resting, close }: Wish) {
  const dialog = useRef<HTMLDialogElement>(null)
  const [opening, setOpening] = useState(0)
  const place = useRef(0)
  const focus = useRef<HTMLElement>(null)
  const closeLatest = useRef(close)

  useLayoutEffect(() => {
    closeLatest.current = close
  })
  useLayoutEffect(() => {
    if (!visible) place.current = 0
  }, [visible])
  useLayoutEffect(() => {
    if (!visible || resting) return
    const node = dialog.current!
    let stepDown = () => {}
    const open = () => {
      node.showModal()
      const last = focus.current
      ;(last?.isConnected ? last : node).focus()
      stepDown = standOnTop(node, () => closeLatest.current())
    }
    let stay = () => {}
    if (place.current) stay = comeBack(place.current, open)
    else {
      place.current = newPlace()
      focus.current = null
      stay = openAbove(place.current, () => {
        open()
        setOpening(n => n + 1)
      })
    }
    return () => {
      stay()
      stepDown()
      const { activeElement } = document
      if (node.contains(activeElement)) focus.current = activeElement as HTMLElement
      // Closed before it fades: the page has its focus and its clicks back at once.
      node.close()
      focusLatestStop()
    }
  }, [visible, resting])

  return { dialog, opening }
}
