import { refreshFileUrl } from '@/lib/backend/files'
import { pressLink } from '@/lib/links/press-link'
import { request } from '@/lib/net/request'
import { later } from '@/lib/timers'

/** An address, and the name to keep its file under. */
type SaveItem = { url: string; name: string }

const LONGEST_MS = 60 * 60 * 1000
/** Until then the browser may still be writing the file. */
const WRITTEN_MS = 60_000

const isWeb = (url: string) => /^https?:/i.test(url)

/** The storage names a file as its link asks. */
function named({ url, name }: SaveItem) {
  if (!url.includes('/storage/v1/object/sign/')) return url
  const link = new URL(url)
  link.searchParams.set('download', name)
  return link.href
}

/** Leaves a file to the browser or the desktop shell. In a tab of its own: it could take the app's place. */
export function openFile(url: string, name = '') {
  pressLink({
    href: url,
    download: name,
    rel: 'noopener noreferrer',
    ...(isWeb(url) && { target: '_blank' }),
  })
}

/**
 * Its bytes, past the browser's cache: what was shown as a picture may not be read from there. Null: a page may not
 * read them, or nobody has answered.
 */
async function fetchFile(url: string): Promise<Response | null> {
  const ask = (url: string) => request(url, { cache: 'no-store', timeout: LONGEST_MS }).catch(() => null)
  let answer = await ask(url)
  // Its link has run out, in an app that was open all week.
  const fresh = answer && !answer.ok && isWeb(url) && (await refreshFileUrl(url).catch(() => null))
  if (fresh) answer = await ask(fresh)
  if (answer && !answer.ok) throw new Error(`HTTP ${answer.status}`)
  if (!answer && !isWeb(url)) throw new Error('copy_gone')
  // Its address would open as the browser's own page about that.
  if (!answer && !navigator.onLine) throw new TypeError('Failed to fetch')
  return answer
}

/**
 * A link that has run out opens a page about that, which nobody would take for a failure. False: nobody can say whether
 * there is a file.
 */
export async function checkLink(url: string): Promise<boolean> {
  const answer = await fetchFile(url)
  await answer?.body?.cancel()
  return answer !== null
}

export function saveBlob(blob: Blob, name: string) {
  const address = URL.createObjectURL(blob)
  pressLink({ href: address, download: name })
  later(WRITTEN_MS, () => URL.revokeObjectURL(address))
}

/** Fails when there is no such file any more. False: its address was opened, and nobody can say what came of that. */
export async function saveFile(item: SaveItem): Promise<boolean> {
  const answer = await fetchFile(item.url)
  if (answer) saveBlob(await answer.blob(), item.name)
  else openFile(named(item), item.name)
  return answer !== null
}

/** Bytes that a page may read, behind an address that the caller revokes unless it is the given one. */
export async function readableCopy(url: string): Promise<string> {
  // The page's own addresses are copied as well: that of a photo on its way is given back once it has arrived.
  if (/^data:/i.test(url)) return url
  const answer = await fetchFile(url)
  if (!answer) throw new Error('failed to fetch')
  return URL.createObjectURL(await answer.blob())
}
