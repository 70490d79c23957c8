import { createSetting } from '@/lib/storage/setting'
import type { ChatFolder } from './areas/folders'
import type { ShownTab } from './chat-filter'

/** Tabs that a person may take away. */
export type OptionalTab = Exclude<ShownTab, 'all'>
export type TabKey = ShownTab | `folder:${string}`

const OPTIONAL: readonly OptionalTab[] = ['chats', 'channels']
const FOLDER = 'folder:'

export const folderKey = (folderId: string): TabKey => `${FOLDER}${folderId}`

const isTabKey = (text: string): text is TabKey =>
  text === 'chats' || text === 'channels' || text.startsWith(FOLDER)

/** What the person chose. It stays, also while there is no such tab. */
export const chosenTab = createSetting<TabKey>('velmo.chats.tab', text =>
  text !== null && isTabKey(text) ? text : 'all',
)

function parseHidden(text: string | null): readonly OptionalTab[] {
  try {
    const stored: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(stored) ? OPTIONAL.filter(tab => stored.includes(tab)) : []
  } catch {
    return []
  }
}

export const hiddenTabs = createSetting('velmo.chats.hidden-tabs', parseHidden, JSON.stringify, {
  shared: true,
})

type Tabs = {
  chosen: TabKey
  hidden: readonly OptionalTab[]
  /** Null until they are known. */
  folders: readonly ChatFolder[] | null
  /** The person follows a channel. */
  channels: boolean
}

/** Which tabs there are, and what is shown of the one that the person chose: "all" until it exists. */
export function tabsOf({ chosen, hidden, folders, channels }: Tabs) {
  const tabs: ShownTab[] = channels ? ['all', ...OPTIONAL.filter(tab => !hidden.includes(tab))] : ['all']
  const folder = folders?.find(({ id }) => folderKey(id) === chosen) ?? null
  const shownTab = tabs.find(tab => tab === chosen) ?? 'all'
  return {
    tabs,
    folder,
    shownTab,
    highlighted: folder ? chosen : shownTab,
    /** Without anything to choose between there is no strip of tabs. */
    strip: channels || Boolean(folders?.length),
    /** What can be brought back. */
    missing: channels ? hidden : [],
  }
}
