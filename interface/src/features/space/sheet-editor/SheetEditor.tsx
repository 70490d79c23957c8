/*
 * Puts together the screen of one sheet: header, toolbar, edit bar, grid, statistics and page
 * tabs. They share the one editor that useSheet gives for the owner and id, so what one part
 * changes the others can read from its stores. Publishing and sharing both commit the draft before
 * they read the content, so text still being typed goes along.
 */
import type { CSSProperties, MouseEvent } from 'react'
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import { isEditable } from '@/lib/keys'
import { useBottomEdge } from '@/lib/layout'
import { useStore } from '@/lib/store'
import { useToday } from '@/lib/today'
import { goBack } from '@/router/back'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { useAttempt } from '@/ui/kit/useAttempt'
import { KINDS, titleOf } from '../docs/kinds'
import { NamePrompt } from '../NamePrompt'
import { openPublish } from '../open'
import { downloadCsv, downloadXlsx, sendSheetToChat } from '../sheet-files'
import { EditBar } from './EditBar'
import type { SheetEditing } from './editor'
import { Grid } from './Grid'
import { PageTabs } from './PageTabs'
import css from './SheetEditor.module.css'
import { Statistics } from './Statistics'
import { Toolbar } from './Toolbar'
import { useFullScreen } from './useFullScreen'
import { useSheet } from './useSheet'
import { useSheetKeys } from './useSheetKeys'

type Props = { owner: string; id: string /** Where it is sent without asking. */; chat?: string }

/** The field keeps the focus whatever else is pressed, and without it the grid does. */
const keepFocus = (event: MouseEvent) => {
  // Preventing the default of a mouse press stops the browser from moving the focus. A press in
  // something editable goes through, or the caret couldn't be placed there.
  if (!isEditable(event.target)) event.preventDefault()
}

export function SheetEditor({ owner, id, chat }: Props) {
  const { text } = useI18n()
  const { sheet, editor } = useSheet(owner, id)
  useSheetKeys(editor)
  // All that is computed is drawn again.
  useToday()
  const title = titleOf({ title: useStore(editor.content, now => now.title), kind: 'sheet' }, text)
  const edge = useBottomEdge()
  const publish = () => {
    // The commit comes before the save, so that the draft is in its cell when the sheet is saved.
    // The page to publish is read last, at the press and not at the last render.
    editor.commit()
    sheet.save()
    openPublish(id, editor.content.get().at)
  }
  const share = useShareMenu(editor, title, publish, chat)
  return (
    <main
      className={css.screen}
      aria-label={title}
      style={{ '--sheet': KINDS.sheet.tint, '--edge': `${edge}px` } as CSSProperties}
    >
      <Backdrop />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus */}
      <div className={css.page} onMouseDown={keepFocus}>
        <Header editor={editor} title={title} onPublish={publish} onShare={share} />
        <Toolbar editor={editor} />
        <EditBar editor={editor} />
        <Grid editor={editor} />
        <Statistics editor={editor} />
        <PageTabs editor={editor} />
      </div>
    </main>
  )
}

type HeaderProps = { editor: SheetEditing; title: string; onPublish: () => void; onShare: () => void }

function Header({ editor, title, onPublish, onShare }: HeaderProps) {
  const { space, invite } = useI18n().text
  // Where the hook gives nothing, the header has no button for the full screen.
  const full = useFullScreen()
  // The title as stored, not as shown. When it is empty the heading gets the untitled style, and
  // the prompt opens with an empty field and its placeholder instead of offering the shown text as
  // a name.
  const named = useStore(editor.content, now => now.title)
  const [naming, name] = useState(false)
  return (
    <header className={css.header}>
      <IconButton
        icon="chevron-back"
        tone="plain"
        style={{ color: 'var(--text)' }}
        accessibilityLabel={invite.back}
        onPress={() => goBack()}
      />
      <h1 className={css.heading}>
        <Pressable className={`${css.title} ${named ? '' : css.untitled}`} onPress={() => name(true)}>
          {title}
        </Pressable>
      </h1>
      {full && (
        <IconButton
          icon={full.on ? 'contract-outline' : 'expand-outline'}
          tone="plain"
          accessibilityLabel={full.on ? space.exitFullScreen : space.fullScreen}
          onPress={full.toggle}
        />
      )}
      <IconButton
        icon="megaphone-outline"
        tone="plain"
        accessibilityLabel={space.publish}
        onPress={onPublish}
      />
      <IconButton icon="share-outline" tone="plain" accessibilityLabel={space.share} onPress={onShare} />
      <NamePrompt
        visible={naming}
        title={space.sheetTitle}
        initial={named}
        placeholder={space.untitledSheet}
        maxLength={200}
        onDone={editor.rename}
        onClose={() => name(false)}
      />
    </header>
  )
}

/**
 * Gives the handler of the share button. It runs at the press, so the content it reads is newer
 * than the render, and only the heading of the menu comes from the title passed in.
 */
function useShareMenu(editor: SheetEditing, title: string, publish: () => void, chat?: string) {
  const { space, common } = useI18n().text
  const { attempt } = useAttempt()
  return () => {
    editor.commit()
    // Read after the commit and then kept: sending and downloading use the pages as they were when
    // the menu was opened, while publishing commits and reads again.
    const { pages, at, title: named } = editor.content.get()
    // Makes a menu action of a download. Nobody awaits it, so its promise goes through attempt,
    // along with the title to use for a failure.
    const save = (write: () => Promise<void>) => () => void attempt(write, { title: space.exportFailed })
    // The CSV download also takes the index of the page in front, as such a file holds a single
    // table; the XLSX one takes the pages alone.
    const choices = [
      { label: space.publish, onPress: publish },
      { label: space.sendToChat, onPress: () => sendSheetToChat(named, pages, chat) },
      { label: space.downloadXlsx, onPress: save(() => downloadXlsx(named, pages)) },
      { label: space.downloadCsv, onPress: save(() => downloadCsv(named, pages, at)) },
    ]
    choose(title, space.lossNote, choices, common.cancel)
  }
}
