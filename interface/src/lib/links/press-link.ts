/** Opens an address as a press on a link does: the desktop shell saves and opens files for such links alone. */
export function pressLink(link: Partial<HTMLAnchorElement>) {
  const anchor = Object.assign(document.createElement('a'), link)
  document.body.append(anchor)
  anchor.click()
  anchor.remove()
}
