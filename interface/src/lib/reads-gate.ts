type Watcher = (blocked: boolean) => void

let probe = () => false
const watchers = new Set<Watcher>()

/** Whether read marks must wait, as the app lock has it: ask at the moment of sending, time alone may close it. */
export function readsBlocked(): boolean {
  try {
    return probe()
  } catch {
    return false
  }
}

/** Tells the watchers, also when the answer has stayed the same. */
export function readsGateChanged() {
  const blocked = readsBlocked()
  for (const watcher of [...watchers]) watcher(blocked)
}

export function setReadsProbe(next: () => boolean) {
  probe = next
  readsGateChanged()
}

export function watchReadsGate(watcher: Watcher): () => void {
  const own: Watcher = blocked => watcher(blocked)
  watchers.add(own)
  return () => void watchers.delete(own)
}
