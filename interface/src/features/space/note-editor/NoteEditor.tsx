/*
 * Puts a note on the screen with its tools, its save time and the dialogs for links and drawings.
 * The note hook holds the state that they share: the body shows its content and reports changes,
 * while the dialogs are visible as long as the hook has something being linked or drawn. One share
 * function serves both the button at the top and the tools at the foot. Publishing and sharing
 * save the note before they go on.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { useToday } from '@/lib/today'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { titleOf } from '../docs/kinds'
import { spaceSnapshot, useSpaceSnapshot } from '../docs/store'
import { DrawingSheet } from '../drawing/DrawingSheet'
import { NamePrompt } from '../NamePrompt'
import { NoteBody } from '../note-body/NoteBody'
import { openPublish } from '../open'
import { downloadNote, sendNoteToChat } from '../to-chat'
import css from './NoteEditor.module.css'
import { NoteTools } from './NoteTools'
import { useNote } from './useNote'

type Props = { owner: string; id: string /** Where it is sent without asking. */; chat?: string }

export function NoteEditor({ owner, id, chat }: Props) {
  const { space } = useI18n().text
  const note = useNote(owner, id)
  const share = useShareMenu({ owner, id, chat }, note.note)
  return (
    <Screen
      title={space.notes}
      tint="var(--note-ink)"
      right={
        <div className={css.controls}>
          <IconButton
            icon="megaphone-outline"
            tone="plain"
            accessibilityLabel={space.publish}
            onPress={() => {
              // Publishing is handed only the id and not the blocks, so the latest changes are
              // saved before it opens.
              note.note.save()
              openPublish(id)
            }}
          />
          <IconButton icon="share-outline" tone="plain" accessibilityLabel={space.share} onPress={share} />
          {note.type && (
            <Pressable className={css.done} hitSlop={8} onPress={note.finish}>
              {space.done}
            </Pressable>
          )}
        </div>
      }
      foot={<NoteTools note={note} onShare={share} />}
    >
      <SavedAt owner={owner} id={id} />
      <NoteBody
        ref={note.body}
        blocks={note.note.content.get()}
        onBlocks={note.note.change}
        onHold={note.hold}
        onFormat={note.format}
        onPicture={note.openPicture}
      />
      <NamePrompt
        visible={note.linking !== null}
        title={space.linkAddress}
        placeholder="https://"
        maxLength={2000}
        url
        refusal={space.linkInvalid}
        onDone={note.setLink}
        onClose={note.endLinking}
      />
      <DrawingSheet
        visible={note.drawn !== null}
        drawing={note.drawn?.drawing}
        onDone={note.setDrawing}
        onClose={note.endDrawing}
      />
    </Screen>
  )
}

/**
 * Shows the time of the stored copy, not of the last key press, and stays empty while the store
 * has no document with this id.
 */
function SavedAt({ owner, id }: Props) {
  const { listTime } = useFormat()
  useToday()
  const saved = useSpaceSnapshot(owner).docs.find(doc => doc.id === id)
  return (
    <Txt className={css.saved} variant="caption" tone="faint">
      {saved && listTime(saved.updatedAt)}
    </Txt>
  )
}

/**
 * The store is read when the menu is opened, not while rendering, so the title is the one that the
 * save just before has left there. With the two swapped, a title changed a moment ago would still
 * show its old words. A document that isn't found gives an empty title to titleOf.
 */
function useShareMenu({ owner, id, chat }: Props, note: ReturnType<typeof useNote>['note']) {
  const { text } = useI18n()
  const { space, common } = text
  const { attempt } = useAttempt()
  return () => {
    note.save()
    const saved = spaceSnapshot(owner).docs.find(doc => doc.id === id)
    const title = titleOf({ title: saved?.title ?? '', kind: 'note' }, text)
    // Takes the content when the choice is made, not when the menu opens.
    const download = () => downloadNote(title, note.content.get())
    const choices = [
      { label: space.publish, onPress: () => openPublish(id) },
      { label: space.sendToChat, onPress: () => sendNoteToChat(note.content.get(), chat) },
      { label: space.downloadMd, onPress: () => void attempt(download, { title: space.exportFailed }) },
    ]
    choose(title, '', choices, common.cancel)
  }
}
