/*
 * Joins the shown tabs and the person's folders into one strip and handles what is chosen, held or
 * added there. The choice and the hidden tabs live in two stores outside, chosenTab and
 * hiddenTabs: the handlers write to them, while what is drawn comes in through `view`. Holding a
 * tab opens a dialog, holding a folder an action sheet, whose folder is kept in `held`. Taking
 * away the tab or folder that is chosen puts the choice back to 'all'.
 */
import { useState } from 'react'
import { useStartI18n } from '@/i18n/start'
import { askConfirm, choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { ChatFolder } from '@/lib/messenger/areas/folders'
import { countUnreadByTab, countUnreadInFolder, type ShownTab } from '@/lib/messenger/chat-filter'
import {
  chosenTab,
  folderKey,
  hiddenTabs,
  type OptionalTab,
  type TabKey,
  type tabsOf,
} from '@/lib/messenger/chat-tabs'
import type { ConversationRow } from '@/lib/messenger/records/conversation'
import { later } from '@/lib/timers'
import { useChatFolders } from '@/providers/messenger/folders'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { useAttempt } from '@/ui/kit/useAttempt'
import { NEXT_SHEET_MS } from './metrics'
import { type StripTab, TabStrip } from './TabStrip'

type Props = {
  items: readonly ConversationRow[]
  view: ReturnType<typeof tabsOf>
  /** None: a new folder. */
  onEditFolder: (folder?: ChatFolder) => void
}

/** The tabs and folders of the chat list, with what a long press on each offers. */
export function ListTabs({ items, view, onEditFolder }: Props) {
  const { text, fill } = useStartI18n()
  const { chats, folders: words, common } = text
  // `folders` may have no value. Then the strip has the tabs alone, and no button to add anything.
  const { list: folders, remove } = useChatFolders()
  const { attempt } = useAttempt()
  const [held, setHeld] = useState<ChatFolder>()
  const labels = { all: chats.tabAll, chats: chats.tabChats, channels: chats.tabChannels }
  const unread = countUnreadByTab(items)

  const pick = (key: TabKey) => {
    haptics.select()
    chosenTab.set(key)
  }
  const hide = (tab: OptionalTab) => () => {
    haptics.tap()
    hiddenTabs.set([...hiddenTabs.get(), tab])
    // A hidden tab must not stay chosen. Hiding 'channels' while it is highlighted moves the
    // choice to 'all'; hiding it while 'chats' is highlighted leaves the choice as it is.
    if (view.highlighted === tab) chosenTab.set('all')
  }
  const holdTab = (tab: OptionalTab) => () => {
    const label = fill(chats.hideTab, { tab: labels[tab] })
    choose(labels[tab], '', [{ label, danger: true, onPress: hide(tab) }], common.cancel)
  }
  const bringBack = (tab: OptionalTab) => () => {
    haptics.select()
    hiddenTabs.set(hiddenTabs.get().filter(each => each !== tab))
  }
  const add = () => {
    // With no tab missing there is nothing to choose from, so the button goes straight to a new
    // folder. With one missing, the dialog has two entries: the new folder and that tab.
    if (!view.missing.length) return onEditFolder()
    const back = view.missing.map(tab => ({
      label: fill(chats.showTab, { tab: labels[tab] }),
      onPress: bringBack(tab),
    }))
    choose(
      words.newFolder,
      '',
      [{ label: words.newFolder, onPress: () => onEditFolder() }, ...back],
      common.cancel,
    )
  }

  async function removeNow({ id }: ChatFolder) {
    // The choice is read after the wait, not before: the person may have gone to another tab
    // meanwhile, and that one must stay. If the attempt fails, nothing moves.
    if ((await attempt(() => remove(id))) && chosenTab.get() === folderKey(id)) chosenTab.set('all')
  }
  const askRemoval = (folder: ChatFolder) => {
    const confirm = { label: words.remove, danger: true, onPress: () => void removeNow(folder) }
    askConfirm(fill(words.removeConfirm, { name: folder.title }), words.removeCopy, confirm, common.cancel)
  }
  // Both entries of the folder's sheet lead to something else that opens, so it is put off by
  // NEXT_SHEET_MS. `run` has the folder from the render in which it was pressed, so it still knows
  // it after `held` has been cleared.
  const next = (run: () => void) => () => void later(NEXT_SHEET_MS, run)

  // 'all' gets no hold action: it can't be hidden, and the other handlers rely on it as the place
  // to fall back to.
  const tabOf = (tab: ShownTab): StripTab<TabKey> => ({
    key: tab,
    label: labels[tab],
    count: unread[tab],
    onHold: tab === 'all' ? undefined : holdTab(tab),
  })
  const folderTab = (folder: ChatFolder): StripTab<TabKey> => ({
    key: folderKey(folder.id),
    label: folder.title,
    count: countUnreadInFolder(items, folder),
    onHold: () => setHeld(folder),
  })
  return (
    <>
      <TabStrip
        tabs={[...view.tabs.map(tabOf), ...(folders ?? []).map(folderTab)]}
        chosen={view.highlighted}
        onChoose={pick}
        add={folders ? { label: words.newTitle, onPress: add } : undefined}
      />
      <ActionSheet
        visible={held !== undefined}
        title={held?.title}
        actions={
          held
            ? [
                {
                  key: 'edit',
                  label: words.edit,
                  icon: 'create-outline',
                  onPress: next(() => onEditFolder(held)),
                },
                {
                  key: 'remove',
                  label: words.remove,
                  icon: 'trash-outline',
                  danger: true,
                  onPress: next(() => askRemoval(held)),
                },
              ]
            : []
        }
        onClose={() => setHeld(undefined)}
      />
    </>
  )
}
