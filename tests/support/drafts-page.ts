import { loadAlbumDraft, writeAlbumDraft } from '@/lib/drafts/albums'
import { draftOf } from '@/lib/drafts/mark'
import { writeDraft } from '@/lib/drafts/texts'

const page = { draftOf, writeDraft, loadAlbumDraft, writeAlbumDraft }
Object.assign(window, { drafts: page })

export type DraftsPage = Window & { drafts: typeof page }
