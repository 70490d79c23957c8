/*
 * Finds the preview card of a link, from the row the database already holds where that will do,
 * and otherwise from the `link-preview` function. A stored row counts only if it carries the
 * current parser's mark, and one marked as failed is believed for a day. Both ways end in
 * `cardOf`, so a caller can't tell them apart, and null stands for no card.
 */
import type { BackendClient } from '@/lib/backend/client'
import { PREVIEW_PARSER } from '@/lib/link-cards/link-cards'
import { isRemote } from '@/lib/media/photos'
import type { LinkPreview, MessagesApi } from '@/lib/messenger/areas/messages'
import { previewable } from '@/lib/messenger/link-previews'
import { serverNow } from '@/lib/server-time'
import { flags } from '@/providers/messenger/remote/core/flags'
import type { Row } from '@/providers/messenger/remote/core/live'
import { invokeNearDatabase } from '@/providers/messenger/remote/core/near-database'
import { missingFunction } from '@/providers/messenger/remote/core/refusals'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { only } from './records'

/**
 * Measured from the row's `fetched_at`: a failure 23 hours old still answers null, one 25 hours
 * old is tried again.
 */
const ASK_AGAIN_MS = 24 * 60 * 60 * 1000

/** A backend that copies pictures names only the copy, so that nobody outside learns who reads a link. */
const pictureOf = (db: BackendClient, named: string) =>
  isRemote(named) ? named : db.storage.from('link-pictures').getPublicUrl(named).data.publicUrl

const cardOf = (db: BackendClient, row: Row): LinkPreview => ({
  url: row.url ?? '',
  title: row.title ?? undefined,
  description: row.description ?? undefined,
  imageUrl: row.image_url ? pictureOf(db, row.image_url) : undefined,
  siteName: row.site_name ?? undefined,
  embedUrl: row.embed_url ?? undefined,
})

export function linkPreviews({ db }: Remote): Pick<MessagesApi, 'linkPreview'> {
  // A missing function clears the shared flag, so later links go straight to the table. Any other
  // error leaves the flag as it is, but this link is looked up in the table all the same.
  async function stored(url: string): Promise<Row | undefined> {
    if (flags.storedPreviews) {
      const { data, error } = await db.rpc('link_preview_cached', { p_url: url })
      if (!error) return only(data)
      if (missingFunction(error) || error.code === '42883') flags.storedPreviews = false
    }
    const { data } = await db.from('link_previews').select('*').eq('url', url).maybeSingle()
    return data ?? undefined
  }

  async function made(url: string): Promise<LinkPreview | null> {
    // A refusal and an answer without a preview both end as null, so the caller never sees an
    // error from here.
    const { data, error } = await invokeNearDatabase(db, 'link-preview', { body: { url } })
    return !error && data?.preview ? cardOf(db, data.preview) : null
  }

  return {
    async linkPreview(link) {
      const url = link.trim()
      if (!/^https?:\/\//i.test(url) || !previewable(url)) return null
      const row = await stored(url)
      // No row, a row without a url and a row of another parser are treated alike: the card is
      // made anew, even if the old row was marked as failed.
      if (!row?.url || row.parser !== PREVIEW_PARSER) return made(url)
      if (!row.failed) return cardOf(db, row)
      return serverNow() - Date.parse(row.fetched_at) < ASK_AGAIN_MS ? null : made(url)
    },
  }
}
