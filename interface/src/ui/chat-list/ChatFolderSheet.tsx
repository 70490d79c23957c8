/*
 * Lets the user create or edit a chat folder in a sheet. `Editor` holds the whole draft in local
 * state: a name, a list of kinds and a list of single chats. Nothing reaches the caller until the
 * form is saved through `onSave` or a deletion is confirmed. The chat list is filtered by the
 * search and puts the chosen chats first, in an order that is frozen between searches.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { LONGEST } from '@/lib/messenger/lengths'
import type { ConversationKind, ConversationRow } from '@/lib/messenger/records/conversation'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { ChatAvatar } from '@/ui/chat/ChatAvatar'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { FormSheet, SheetForm, useFormSheet } from '@/ui/kit/FormSheet'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { LongGroup } from '@/ui/kit/LongGroup'
import { avatarInset, TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { SearchField } from '@/ui/kit/SearchField'
import { Txt } from '@/ui/kit/Txt'
import { useSheetRowTextStyle } from '@/ui/kit/text-direction'
import { useFirstOrder } from '@/ui/kit/useFirstOrder'
import css from './ChatFolderSheet.module.css'

type Props = {
  visible: boolean
  /** None: a new one. */
  folder?: ChatFolder | null
  /** A chat that a new folder starts with. */
  preselect?: string | null
  conversations: readonly ConversationRow[]
  /**
   * Gets an `id` when an existing folder was edited and none when a new one is to be made.
   */
  onSave: (folder: FolderToSave) => Promise<unknown>
  onDelete: (folderId: string) => Promise<unknown>
  onClose: () => void
}

/** Makes or changes a folder: its name, the kinds of chats it holds, and single chats. */
export function ChatFolderSheet({ visible, onClose, ...rest }: Props) {
  return (
    <FormSheet visible={visible} onClose={onClose}>
      <Editor {...rest} />
    </FormSheet>
  )
}

/**
 * `label` is a key into the `folders` texts, so the row's title follows the language.
 */
const kinds: {
  kind: ConversationKind
  icon: IconName
  tint: string
  label: 'allDms' | 'allGroups' | 'allChannels'
}[] = [
  { kind: 'dm', icon: 'person', tint: TILE_COLOR.blue, label: 'allDms' },
  { kind: 'group', icon: 'people', tint: TILE_COLOR.green, label: 'allGroups' },
  { kind: 'channel', icon: 'megaphone', tint: TILE_COLOR.orange, label: 'allChannels' },
]

/**
 * Returns a new list in both cases, which React needs to notice the change. An item added again
 * goes to the end: flipping "a" twice in [a, b] gives [b, a].
 */
const flip = <T,>(list: readonly T[], item: T) =>
  list.includes(item) ? list.filter(other => other !== item) : [...list, item]

/** `by-kind`: the folder shows it anyway. */
type Choice = 'chosen' | 'by-kind' | 'off'

/**
 * A filled mark means the chat itself was picked, an outlined one that its kind brings it in. Both
 * are announced as checked.
 */
const marks: Record<Choice, IconName> = {
  chosen: 'checkmark-circle',
  'by-kind': 'checkmark-circle-outline',
  off: 'ellipse-outline',
}

function ChatChoice({ chat, on, onPress }: { chat: ConversationRow; on: Choice; onPress: () => void }) {
  const titleOf = useChatTitle()
  return (
    <Pressable
      className={css.chat}
      accessibilityRole="checkbox"
      aria-checked={on !== 'off'}
      onPress={() => onPress()}
    >
      <ChatAvatar chat={chat} size={40} />
      <Txt className={css.name} numberOfLines={1} style={useSheetRowTextStyle()}>
        {titleOf(chat)}
      </Txt>
      <Icon className={on === 'chosen' ? css.brand : css.faint} name={marks[on]} size={24} />
    </Pressable>
  )
}

/**
 * Single chats and kinds are kept apart. Pressing a chat marked `by-kind` adds it to `chosen` as
 * well, so it stays in the folder if its kind is switched off later.
 */
function Editor({ folder, preselect, conversations, onSave, onDelete }: Omit<Props, 'visible' | 'onClose'>) {
  const { text, fill } = useI18n()
  const { folders, common } = text
  const titleOf = useChatTitle()
  const { finish } = useFormSheet()
  // The folder seeds the state on mounting alone; a `folder` prop that changes while the editor is
  // mounted does not reset the fields.
  const [name, setName] = useState(folder?.title ?? '')
  const [kindsChosen, setKinds] = useState<readonly ConversationKind[]>(folder?.kinds ?? [])
  // `preselect` counts just for a new folder. With `??`, an existing folder that has no single
  // chats keeps its empty list.
  const [chosen, setChosen] = useState<readonly string[]>(
    folder?.conversationIds ?? (preselect ? [preselect] : []),
  )
  const [query, setQuery] = useState('')

  // Ticking a chat leaves it where it stands; the next search puts it on top.
  const [first, setFirst] = useState({ query, ids: new Set(chosen) })
  // Setting state during render makes React start over before it shows anything, so the list never
  // appears with the old order for a new query. The stored query then matches and the condition is
  // false.
  if (first.query !== query) setFirst({ query, ids: new Set(chosen) })

  const chats = useFirstOrder(conversations)
  const words = searchForm(query.trim())
  const found = chats.filter(chat => hasWords(titleOf(chat), words))
  // Both passes keep the order of `chats`, so chosen chats come first without being reordered
  // among themselves. They read `first.ids` and not `chosen`; otherwise a row would jump away
  // under the finger when ticked.
  const sorted = [
    ...found.filter(({ id }) => first.ids.has(id)),
    ...found.filter(({ id }) => !first.ids.has(id)),
  ]

  const title = name.trim()
  // A folder needs a kind or a chat besides its name. With a name but neither of these, saving is
  // disabled and submitting the name field shows a notice that says so.
  const empty = !kindsChosen.length && !chosen.length
  // The form's contents as one comparable string. Sorting makes the order of ticking irrelevant:
  // unticking a chat and ticking it again moves it to the end of `chosen`, yet gives the same
  // string. `toSorted` copies, so the state is left alone.
  const work = JSON.stringify([name, kindsChosen.toSorted(), chosen.toSorted()])
  // `useState` keeps its first argument, so this stays the string of the first render and serves
  // as the baseline for `changed`.
  const [untouched] = useState(work)
  const draft = { title, kinds: [...kindsChosen], conversationIds: [...chosen] }

  // `title` here is the folder's saved name and hides the outer `title`, so the question names the
  // folder as it is stored, not as it is being typed.
  function remove({ id, title }: ChatFolder) {
    // The deletion runs from the confirm button, and through the sheet's `finish` instead of
    // straight from the press.
    const confirm = { label: folders.remove, danger: true, onPress: () => finish(() => onDelete(id)) }
    askConfirm(fill(folders.removeConfirm, { name: title }), folders.removeCopy, confirm, common.cancel)
  }

  return (
    <SheetForm
      title={folder ? folders.editTitle : folders.newTitle}
      saveLabel={folders.save}
      canSave={title !== '' && !empty}
      changed={work !== untouched}
      onSave={() => onSave(folder ? { id: folder.id, ...draft } : draft)}
    >
      <ListGroup>
        <ListField
          value={name}
          onChangeText={setName}
          maxLength={LONGEST.folder}
          placeholder={folders.namePlaceholder}
          accessibilityLabel={folders.name}
          onSubmitEditing={title && empty ? () => notice(folders.needSomething) : undefined}
        />
      </ListGroup>
      <ListGroup header={folders.include}>
        {kinds.map(({ kind, label, icon, tint }) => (
          <ListRow
            key={kind}
            icon={icon}
            tint={tint}
            title={folders[label]}
            accessibilityRole="checkbox"
            checked={kindsChosen.includes(kind)}
            checkStyle="circle"
            onPress={() => setKinds(flip(kindsChosen, kind))}
          />
        ))}
      </ListGroup>
      <ListHeader>{folders.chats}</ListHeader>
      <SearchField flat value={query} onChangeText={setQuery} placeholder={folders.search} />
      <LongGroup rows={sorted} inset={avatarInset(40)}>
        {chat => (
          <ChatChoice
            chat={chat}
            on={chosen.includes(chat.id) ? 'chosen' : kindsChosen.includes(chat.kind) ? 'by-kind' : 'off'}
            onPress={() => setChosen(flip(chosen, chat.id))}
          />
        )}
      </LongGroup>
      {folder && (
        <ListGroup>
          <ListRow
            icon="trash"
            tint={TILE_COLOR.red}
            title={folders.remove}
            danger
            onPress={() => remove(folder)}
          />
        </ListGroup>
      )}
    </SheetForm>
  )
}
