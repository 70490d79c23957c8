/** How the main process hands the system's languages to the page's bridge script. */
export const LANGUAGES = '--velmo-languages='

/**
 * Tells the page by an attribute of its root element. In `navigator.languages` the host's own language comes first,
 * and it speaks fewer than Velmo.
 */
export function tellLanguages(args: readonly string[]) {
  const languages = args.find(arg => arg.startsWith(LANGUAGES))?.slice(LANGUAGES.length)
  if (!languages) return
  const tell = () => {
    document.documentElement?.setAttribute('data-system-languages', languages)
    return document.documentElement !== null
  }
  if (tell()) return
  // This runs before the page has its first element.
  const watcher = new MutationObserver(() => tell() && watcher.disconnect())
  watcher.observe(document, { childList: true })
}
