/*
 * Puts the draft functions on `window.drafts`, where a test can call them inside the page;
 * `DraftsPage` types that window.
 */
import { loadAlbumDraft, writeAlbumDraft } from '@/lib/drafts/album-photos'
import { draftOf } from '@/lib/drafts/mark'
import { forgetDrafts, writeDraft } from '@/lib/drafts/texts'

const page = { draftOf, writeDraft, forgetDrafts, loadAlbumDraft, writeAlbumDraft }
Object.assign(window, { drafts: page })

export type DraftsPage = Window & { drafts: typeof page }
