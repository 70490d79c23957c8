import { lateCode } from '@/lib/late-code'
import { lazyScreen } from '@/ui/kit/lazy-view'
import type { ChatFile } from './from-chat'

// A person's own notes and sheets, kept in the page's storage under the name of whoever they belong to: they stay
// when an account is left. Lists read `docs/store`, which knows both kinds; `docs/kinds` says how each looks and
// which are offered. A note is edited by the browser itself in `note-body`, whose rules for more than one line are
// the plain functions of `note/edits`. `sheet` has the formulas, files and changes of sheets, `sheet-editor` the
// grid. `shownText` writes a cell for people and `readTyped` reads what they type; what is stored, in formulas and files
// has the numbers of `formatNumber`.

export const SpaceHome = lazyScreen(async () => (await import('./lists/SpaceHome')).SpaceHome)
export const SpaceList = lazyScreen(async () => (await import('./lists/SpaceList')).SpaceList)
export const NoteScreen = lazyScreen(async () => (await import('./note-editor/NoteScreen')).NoteScreen)
export const SheetScreen = lazyScreen(async () => (await import('./sheet-editor/SheetScreen')).SheetScreen)
export const PublishScreen = lazyScreen(async () => (await import('./publish/PublishScreen')).PublishScreen)

/** What opens as a sheet. */
export const isSpreadsheet = (name: string, mime: string) =>
  /\.(xlsx|xlsm|csv)$/i.test(name) ||
  mime === 'text/csv' ||
  mime === 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

const fromChat = lateCode(() => import('./from-chat'))
export const openChatSheet = async (file: ChatFile) => (await fromChat()).openChatSheet(file)
