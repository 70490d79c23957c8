import { lazyView } from '@/ui/kit/lazy-view'

// A person's own notes and sheets, kept in the page's storage under the name of whoever they belong to: they stay when
// an account is left. Lists read `docs/store`, which knows both kinds; `docs/kinds` says how each looks and which are
// offered. A note is edited by the browser itself in `note-body`, whose rules for more than one line are the plain
// functions of `note/edits`.

export const SpaceHome = lazyView(async () => (await import('./lists/SpaceHome')).SpaceHome)
export const SpaceList = lazyView(async () => (await import('./lists/SpaceList')).SpaceList)
export const NoteScreen = lazyView(async () => (await import('./note-editor/NoteScreen')).NoteScreen)
export const PublishScreen = lazyView(async () => (await import('./publish/PublishScreen')).PublishScreen)
