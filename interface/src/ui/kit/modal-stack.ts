import { createContext, type RefObject, useContext } from 'react'
import { isComposing } from '@/lib/keys'
import { createStore, useStore } from '@/lib/store'
import { catchBack } from '@/router/router'

/** Each open modal and how to close it, the top one last. */
const stack: { node: HTMLElement; close: () => void }[] = []

/** The element of the modal on top; null: none is open. Whatever lies outside it can't be reached. */
export const topModal = createStore<HTMLElement | null>(null)

/** How many are open. */
export const countModals = () => stack.length

/** The modal in which a view stands; null: the page. */
export const ModalContext = createContext<RefObject<HTMLElement | null> | null>(null)

/** Whether no modal lies over the view that asks. */
export function useUncovered(): boolean {
  const own = useContext(ModalContext)
  return useStore(topModal, top => top === (own?.current ?? null))
}

function onKeyDown(event: KeyboardEvent) {
  // A field inside may have used the key, or an input method may need it.
  if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return
  event.preventDefault()
  // Held down it would close one modal after another.
  if (!event.repeat) stack.at(-1)?.close()
}

/** Gives Escape and Back to a modal until it steps down. */
export function standOnTop(node: HTMLElement, close: () => void): () => void {
  if (!stack.length) window.addEventListener('keydown', onKeyDown)
  const mine = { node, close }
  stack.push(mine)
  topModal.set(node)
  const stopBack = catchBack(() => {
    close()
    return true
  })
  return () => {
    stopBack()
    stack.splice(stack.indexOf(mine), 1)
    topModal.set(stack.at(-1)?.node ?? null)
    if (!stack.length) window.removeEventListener('keydown', onKeyDown)
  }
}

let places = 0
/** Later ones stand above earlier ones. */
export const newPlace = () => ++places

const returning = new Map<number, () => void>()

/** Modals that rested together open again in their old order, whatever the order in which they ask. */
export function comeBack(place: number, open: () => void): () => void {
  if (!returning.size)
    queueMicrotask(() => {
      const inOrder = [...returning].sort(([a], [b]) => a - b)
      returning.clear()
      for (const [, openNext] of inOrder) openNext()
    })
  returning.set(place, open)
  return () => void returning.delete(place)
}

/** A new one opens at once, unless others are just coming back: it belongs above them. */
export function openAbove(place: number, open: () => void): () => void {
  if (returning.size) return comeBack(place, open)
  open()
  return () => {}
}

/** The modal, or null for the page, in which the last single click or the first click of several fell. */
let clicked: Element | null = null

/** The second click of a double click must press nothing in what the first one has opened or uncovered. */
function keepToLayer(event: MouseEvent) {
  const layer = event.target instanceof Element ? event.target.closest('dialog') : null
  if (event.detail < 2) clicked = layer
  else if (layer !== clicked) {
    event.preventDefault()
    event.stopPropagation()
  }
}
globalThis.window?.addEventListener('click', keepToLayer, true)
