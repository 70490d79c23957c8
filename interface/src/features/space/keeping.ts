import { createStore } from '@/lib/store'
import { later } from '@/lib/timers'
import { isHomeless, onBodyElsewhere, readDoc, type SpaceDoc } from './docs/bodies'
import { saveDoc, spaceSnapshot } from './docs/store'

const PAUSE_MS = 500
/** Whoever types without a pause is saved as often. */
const LONGEST_MS = 1000

/** How an editor has a document in mind. */
type Form<Content, View> = {
  read: (doc: SpaceDoc | null, title: string) => Content
  write: (content: Content) => { doc: SpaceDoc; title?: string }
  /** Takes in what another tab has saved, or the next change here would undo it. */
  follow?: (content: Content, doc: SpaceDoc, view: View | null) => Content
}

function createOpened<Content, View>(
  owner: string,
  id: string,
  { read, write, follow }: Form<Content, View>,
  close: () => void,
) {
  const title = spaceSnapshot(owner).docs.find(doc => doc.id === id)?.title ?? ''
  const content = createStore(read(readDoc(owner, id), title))
  let changedAt: number | null = null
  let stopWaiting = () => {}
  let full = isHomeless(owner, id)
  let holders = 0
  let stopHearing = () => {}

  function hear() {
    const doc = changedAt === null ? readDoc(owner, id) : null
    if (doc && follow) content.set(follow(content.get(), doc, opened.view))
  }

  const opened = {
    /** Where it is shown now. */
    view: null as View | null,
    /** Told once when there is no room left, and not with every word. */
    onFull: () => {},
    content,
    isFull: () => full,
    save() {
      stopWaiting()
      if (changedAt === null) return
      changedAt = null
      const before = full
      const { doc, title } = write(content.get())
      full = !saveDoc(owner, id, doc, { title })
      if (full && !before) opened.onFull()
    },
    change(next: Content) {
      content.set(next)
      changedAt ??= Date.now()
      stopWaiting()
      stopWaiting = later(Math.max(0, Math.min(PAUSE_MS, changedAt + LONGEST_MS - Date.now())), opened.save)
    },
    /** Until the answer is called, whoever opens the document gets this one. */
    hold() {
      if (holders++ === 0) stopHearing = onBodyElsewhere(owner, id, hear)
      return () => {
        opened.save()
        if (--holders > 0) return
        stopHearing()
        close()
      }
    },
  }
  return opened
}

export type Opened<Content, View> = ReturnType<typeof createOpened<Content, View>>

/**
 * Keeps documents of a kind for as long as something may still change them; each belongs to whoever opened it. A screen
 * that is on its way out and the next one of the same document share it, or the last words would be missing there.
 */
export function keeperOf<Content, View>(form: Form<Content, View>) {
  const open = new Map<string, Opened<Content, View>>()
  return (owner: string, id: string): Opened<Content, View> => {
    const key = `${owner} ${id}`
    const found = open.get(key)
    if (found) return found
    const opened = createOpened<Content, View>(owner, id, form, () => {
      if (open.get(key) === opened) open.delete(key)
    })
    open.set(key, opened)
    return opened
  }
}
