/** For what must be given back, as a camera: until the answer is called, and at once when it opens only after that. */
export function whileOpened<T extends object>(
  opening: Promise<T>,
  giveBack: (opened: T) => void,
  use: (opened: T) => void,
  fail: (error: Error) => void,
): () => void {
  let over = false
  let open: T | undefined
  opening
    .then(opened => {
      if (over) return giveBack(opened)
      open = opened
      use(opened)
    })
    .catch(error => over || fail(error))
  return () => {
    over = true
    if (open) giveBack(open)
  }
}
