let asked = false

/** The browser may otherwise delete what the page stores when it needs the space. Some ask the person first. */
export function keepHere() {
  if (asked) return
  asked = true
  void navigator.storage?.persist?.().catch(() => {})
}
