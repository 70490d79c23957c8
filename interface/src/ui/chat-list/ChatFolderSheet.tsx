import { type CSSProperties, useState } from 'react'
import { Virtualizer } from 'virtua'
import { useI18n } from '@/i18n/i18n'
import { titleBarInset } from '@/lib/desktop/desktop'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import type { ChatFolder, FolderToSave } from '@/lib/messenger/areas/folders'
import { isSavedChat } from '@/lib/messenger/chat-title'
import type { ConversationKind, ConversationRow } from '@/lib/messenger/records/conversation'
import { useChatTitle } from '@/ui/chat/useChatTitle'
import { AppModal } from '@/ui/kit/AppModal'
import { Avatar } from '@/ui/kit/Avatar'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup, ListHeader } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { SearchField } from '@/ui/kit/SearchField'
import { Txt } from '@/ui/kit/Txt'
import { useSheetRowTextStyle } from '@/ui/kit/text-direction'
import css from './ChatFolderSheet.module.css'

const LONGEST_NAME = 32

type Props = {
  visible: boolean
  /** None: a new one. */
  folder?: ChatFolder | null
  /** A chat that a new folder starts with. */
  preselect?: string | null
  conversations: readonly ConversationRow[]
  onSave: (folder: FolderToSave) => Promise<unknown>
  onDelete: (folderId: string) => Promise<unknown>
  onClose: () => void
}

/** Makes or changes a folder: its name, the kinds of chats it holds, and single chats. */
export function ChatFolderSheet({ visible, onClose, ...rest }: Props) {
  return (
    <AppModal visible={visible} animationType="slide" lock="keep" onRequestClose={onClose}>
      {visible && <Editor key={`${rest.folder?.id}|${rest.preselect}`} {...rest} onClose={onClose} />}
    </AppModal>
  )
}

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

const flip = <T,>(list: readonly T[], item: T) =>
  list.includes(item) ? list.filter(other => other !== item) : [...list, item]

/** `by-kind`: the folder shows it anyway. */
type Choice = 'chosen' | 'by-kind' | 'off'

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
      <Avatar
        size={40}
        label={chat.initials}
        color={chat.avatarColor}
        url={chat.avatarUrl}
        group={chat.kind === 'group'}
        channel={chat.kind === 'channel'}
        saved={isSavedChat(chat)}
      />
      <Txt className={css.name} numberOfLines={1} style={useSheetRowTextStyle()}>
        {titleOf(chat)}
      </Txt>
      <Icon className={on === 'chosen' ? css.brand : css.faint} name={marks[on]} size={24} />
    </Pressable>
  )
}

function Editor({ folder, preselect, conversations, onSave, onDelete, onClose }: Omit<Props, 'visible'>) {
  const { text, fill } = useI18n()
  const { folders, common } = text
  const titleOf = useChatTitle()
  const [name, setName] = useState(folder?.title ?? '')
  const [chosenKinds, setKinds] = useState<readonly ConversationKind[]>(folder?.kinds ?? [])
  const [chosen, setChosen] = useState<readonly string[]>(
    folder?.conversationIds ?? (preselect ? [preselect] : []),
  )
  const [query, setQuery] = useState('')
  const [busy, setBusy] = useState(false)

  // Ticking a chat leaves it where it stands; the next search puts it on top.
  const [first, setFirst] = useState({ query, conversations, ids: new Set(chosen) })
  if (first.query !== query || first.conversations !== conversations)
    setFirst({ query, conversations, ids: new Set(chosen) })

  const words = query.trim().toLowerCase()
  const found = conversations.filter(chat => titleOf(chat).toLowerCase().includes(words))
  const sorted = [
    ...found.filter(({ id }) => first.ids.has(id)),
    ...found.filter(({ id }) => !first.ids.has(id)),
  ]

  const title = name.trim()
  const empty = !chosenKinds.length && !chosen.length

  async function attempt(change: () => Promise<unknown>) {
    setBusy(true)
    try {
      await change()
      onClose()
    } catch (error) {
      notice(errorText(error, common.retry))
    }
    setBusy(false)
  }
  function save() {
    if (busy || !title) return
    if (empty) return notice(folders.needSomething)
    const draft = { title, kinds: [...chosenKinds], conversationIds: [...chosen] }
    void attempt(() => onSave(folder ? { id: folder.id, ...draft } : draft))
  }
  function remove({ id, title }: ChatFolder) {
    const confirm = {
      label: folders.remove,
      danger: true,
      onPress: () => void attempt(() => onDelete(id)),
    }
    askConfirm(fill(folders.removeConfirm, { name: title }), folders.removeCopy, confirm, common.cancel)
  }

  return (
    <>
      <header
        className={css.bar}
        style={
          { marginTop: `calc(env(safe-area-inset-top, 0px) + ${titleBarInset() + 8}px)` } as CSSProperties
        }
      >
        <Pressable className={css.act} hitSlop={8} onPress={onClose}>
          {common.cancel}
        </Pressable>
        <Txt className={css.title} variant="headline" role="heading" aria-level={1} numberOfLines={1}>
          {folder ? folders.editTitle : folders.newTitle}
        </Txt>
        <Pressable className={css.act} hitSlop={8} disabled={busy || !title || empty} onPress={save}>
          {folders.save}
        </Pressable>
      </header>
      <div className={css.scroll}>
        {/* The first item has the fields, which must keep what is typed and the focus. */}
        <Virtualizer keepMounted={[0]}>
          <div key="fields" className={css.fields}>
            <ListGroup>
              <ListField
                value={name}
                onChangeText={setName}
                maxLength={LONGEST_NAME}
                placeholder={folders.namePlaceholder}
                accessibilityLabel={folders.name}
                onSubmitEditing={save}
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
                  checked={chosenKinds.includes(kind)}
                  checkStyle="circle"
                  onPress={() => setKinds(flip(chosenKinds, kind))}
                />
              ))}
            </ListGroup>
            <ListHeader>{folders.chats}</ListHeader>
            <SearchField flat value={query} onChangeText={setQuery} placeholder={folders.search} />
          </div>
          {sorted.map(chat => (
            <ChatChoice
              key={chat.id}
              chat={chat}
              on={chosen.includes(chat.id) ? 'chosen' : chosenKinds.includes(chat.kind) ? 'by-kind' : 'off'}
              onPress={() => setChosen(flip(chosen, chat.id))}
            />
          ))}
          {folder && (
            <div key="remove" className={css.fields}>
              <ListGroup>
                <ListRow
                  icon="trash"
                  tint={TILE_COLOR.red}
                  title={folders.remove}
                  danger
                  onPress={() => remove(folder)}
                />
              </ListGroup>
            </div>
          )}
        </Virtualizer>
      </div>
    </>
  )
}
