/*
 * Shows the start screen of an owner's documents: shelves while the search is blank, and the
 * matches once something is typed. The documents are sorted once here and handed down, so the
 * shelves and the search share one order. Naming a folder is state of the screen: the button, the
 * last row and the folder menu merely report what is to be named, and one prompt at the end either
 * renames that folder or adds a new one.
 */
import { useMemo, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { router } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { SearchField } from '@/ui/kit/SearchField'
import { TabStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { sortDocs, useDocSearch } from '../docs/find'
import { beginDoc, KINDS, OFFERED } from '../docs/kinds'
import {
  addFolder,
  removeFolder,
  renameFolder,
  type SpaceDocMeta,
  type SpaceFolder,
  useSpaceSnapshot,
} from '../docs/store'
import { NamePrompt } from '../NamePrompt'
import { useSpaceOwner } from '../owner'
import { DocRow } from './DocRow'
import { DocRows } from './DocRows'
import css from './SpaceHome.module.css'

/**
 * Counts unpinned documents alone; the pinned ones have a group of their own without a limit.
 */
const MOST_RECENT = 6

/** The folder that is being named: a new one, one that is there, or none. */
type Naming = SpaceFolder | 'new' | null

export function SpaceHome() {
  const { space } = useI18n().text
  const owner = useSpaceOwner()
  const { docs } = useSpaceSnapshot(owner)
  // Sorted again only when the documents change, and not with each letter of the search.
  const sorted = useMemo(() => sortDocs(docs), [docs])
  const [query, setQuery] = useState('')
  const found = useDocSearch(sorted, query)
  // Decides whether the prompt is visible, while the state below decides what it says. Closing
  // sets this one to null and leaves the other as it was.
  const [naming, name] = useState<Naming>(null)
  // What it says stays while it fades out.
  const [named, setNamed] = useState<Naming>(null)
  // Setting state while rendering makes React render again at once, before the prompt could show
  // the former name. The comparison ends the loop, and null is never copied, so the title and the
  // name outlast the closing.
  if (naming && naming !== named) setNamed(naming)
  // Null means that a new folder is being made: the prompt then starts without a name and its
  // answer goes to addFolder. With a folder here, the answer goes to renameFolder under its id.
  const folder = named === 'new' ? null : named
  return (
    <Screen
      title={space.title}
      right={
        <IconButton
          icon="folder-outline"
          tone="ghost"
          accessibilityLabel={space.newFolder}
          onPress={() => name('new')}
        />
      }
      top={<SearchField value={query} onChangeText={setQuery} placeholder={space.search} />}
    >
      {!query.trim() ? (
        <Shelves owner={owner} docs={sorted} onName={name} />
      ) : found.length ? (
        <DocRows owner={owner} docs={found} />
      ) : (
        <EmptyState icon="search" title={space.nothingFound} />
      )}
      <NamePrompt
        visible={naming !== null}
        title={folder ? space.rename : space.newFolder}
        initial={folder?.name}
        placeholder={space.folderName}
        onDone={text => (folder ? renameFolder(owner, folder.id, text) : addFolder(owner, text))}
        onClose={() => name(null)}
      />
    </Screen>
  )
}

type ShelvesProps = {
  owner: string
  docs: readonly SpaceDocMeta[]
  onName: (folder: Naming) => void
}

function Shelves({ owner, docs, onName }: ShelvesProps) {
  const { text } = useI18n()
  const { space } = text
  const pinned = docs.filter(doc => doc.pinned)
  // Pinned documents are left out so that none stands in both groups. The filter comes before the
  // cut: with 4 pinned and 9 others, six of the others are shown, whereas cutting first could
  // leave fewer. The order is that of the sorted list passed in.
  const recent = docs.filter(doc => !doc.pinned).slice(0, MOST_RECENT)
  return (
    <>
      <TabStop className={css.cards}>
        {OFFERED.toReversed().map(kind => (
          <Pressable key={kind} className={css.card} onPress={() => beginDoc(owner, kind, text)}>
            <span className={css.sign} style={{ background: KINDS[kind].tint }}>
              <Icon name={KINDS[kind].beginIcon} size={22} />
            </span>
            <Txt variant="bodyStrong">{KINDS[kind].begin(text)}</Txt>
          </Pressable>
        ))}
      </TabStop>
      {!docs.length && (
        <div className={css.empty}>
          <Txt variant="bodyStrong">{space.emptyTitle}</Txt>
          <Txt variant="callout" tone="muted">
            {space.emptyCopy}
          </Txt>
        </div>
      )}
      {pinned.length > 0 && (
        <ListGroup header={space.pinned}>
          {pinned.map(doc => (
            <DocRow key={doc.id} doc={doc} owner={owner} />
          ))}
        </ListGroup>
      )}
      {recent.length > 0 && (
        <ListGroup header={pinned.length > 0 && space.recent}>
          {recent.map(doc => (
            <DocRow key={doc.id} doc={doc} owner={owner} />
          ))}
        </ListGroup>
      )}
      <Places owner={owner} docs={docs} onName={onName} />
    </>
  )
}

/** The folders, and the ways to all documents of a kind. */
function Places({ owner, docs, onName }: ShelvesProps) {
  const { text } = useI18n()
  // Folders are read from the snapshot here, while the documents come from the parent, as the
  // shelves need nothing of the folders.
  const { folders } = useSpaceSnapshot(owner)
  const openMenu = useFolderMenu(owner, onName)
  // Goes through all documents for each row. The rows overlap: a note in a folder counts once for
  // the folder and once for its kind, so the numbers don't add up to a total.
  const count = (isMeant: (doc: SpaceDocMeta) => boolean) => docs.filter(isMeant).length
  return (
    <ListGroup>
      {folders.map(folder => (
        <ListRow
          key={folder.id}
          icon="folder"
          tint={TILE_COLOR.blue}
          title={folder.name}
          value={count(doc => doc.folderId === folder.id)}
          onPress={() => router.push({ pathname: '/space-list', params: { folder: folder.id } })}
          onLongPress={() => openMenu(folder)}
        />
      ))}
      {OFFERED.map(kind => (
        <ListRow
          key={kind}
          icon={KINDS[kind].icon}
          tint={KINDS[kind].tint}
          title={KINDS[kind].all(text)}
          value={count(doc => doc.kind === kind)}
          onPress={() => router.push({ pathname: '/space-list', params: { kind } })}
        />
      ))}
      <ListRow
        icon="add"
        tint={TILE_COLOR.gray}
        title={text.space.newFolder}
        chevron={false}
        onPress={() => onName('new')}
      />
    </ListGroup>
  )
}

/**
 * Gives a function that opens the menu of a folder. Renaming is handed back to the screen, which
 * owns the prompt; deleting is settled here with a question of its own.
 */
function useFolderMenu(owner: string, onRename: (folder: SpaceFolder) => void) {
  const { text, fill } = useI18n()
  const { space, common } = text

  function askDelete({ id, name }: SpaceFolder) {
    // Runs on the confirming choice, so cancelling leaves the folder alone.
    const onPress = () => removeFolder(owner, id)
    const question = fill(space.deleteQuestion, { title: name })
    const choice = { label: space.delete, danger: true, onPress }
    askConfirm(question, space.deleteFolderCopy, choice, common.cancel)
  }

  return (folder: SpaceFolder) => {
    haptics.tap()
    const choices = [
      { label: space.rename, onPress: () => onRename(folder) },
      { label: space.deleteFolder, danger: true, onPress: () => askDelete(folder) },
    ]
    choose(folder.name, '', choices, common.cancel)
  }
}
