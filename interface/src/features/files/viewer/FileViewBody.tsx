/*
 * Shows a handed file on a screen of its own, with one entry of an archive on a second screen
 * above it. The key, from the pane or the route, leads to the file; one that came from a chat is
 * wrapped in that chat's context, so that its protection and the fate of its message are followed.
 * The viewer then draws by the state of loading: progress, a failure with its ways out, the list
 * of an archive, or the content.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import type { MessageView } from '@/lib/messenger/records/message'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { BodyContext, useBody } from '@/ui/chat/chat-body'
import { Guard } from '@/ui/chat/Guard'
import { useCloseWhenGone } from '@/ui/chat/useCloseWhenGone'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { Screen } from '@/ui/kit/Screen'
import { fileOf, type HandedFile } from '../handed'
import { ArchiveList } from './ArchiveList'
import { Arriving } from './Arriving'
import { FileContent } from './FileContent'
import { useEntry } from './useEntry'
import { useSave } from './useSave'
import { useShownFile } from './useShownFile'
import css from './viewer.module.css'

type Props = {
  /** Of the handed file; without it the address has the key. */
  paneKey?: string
  onClose?: () => void
}

/** A file from a chat: a picture, a document, an archive with what it holds, or a text. */
export function FileViewBody({ paneKey, onClose }: Props) {
  // The key counts at the first drawing alone. A later change of it leaves the file as it is, so
  // another file needs a new mount.
  const given = textOf(useParams().key)
  // Others may be handed in meanwhile until this one is forgotten.
  const [file] = useState(() => fileOf(paneKey ?? given))
  // A file without a chat has no message to follow and no protection to keep. An unknown key ends
  // here too, with null, and shows as a failure to load.
  if (!file?.from) return <Viewer file={file} onClose={onClose} />
  return (
    <BodyContext value={file.from.body}>
      <FromChat file={file} message={file.from.message} onClose={onClose} />
    </BodyContext>
  )
}

type ViewerProps = Pick<Props, 'onClose'> & {
  file: HandedFile | null
  /** Nothing of it may be saved or copied: its chat is protected. */
  locked?: boolean
}

/** Goes with its message, and keeps what a protected chat keeps. */
function FromChat({ message, ...rest }: ViewerProps & { message: MessageView }) {
  // Stays true once set: a message that has gone doesn't bring its file back.
  const [gone, setGone] = useState(false)
  useCloseWhenGone([message], () => setGone(true))
  const locked = useBody().use(now => now.guarded)
  // The other key makes React drop the old viewer with its state, an open entry included, instead
  // of passing null to the one that still holds the content.
  if (gone) return <Viewer key="gone" {...rest} file={null} />
  return (
    <>
      <Viewer {...rest} locked={locked} />
      <Guard />
    </>
  )
}

function Viewer({ file, locked = false, onClose }: ViewerProps) {
  const texts = useI18n().text.fileView
  const { state, retry, fail } = useShownFile(file)
  const { entry, open, close } = useEntry()
  // Bound to the handed file. The button over an open entry is the same one, so it saves the
  // archive and not the entry.
  const save = useSave(file)

  // Undefined takes away the button in the bar and the offer to save after a failure alike.
  const saving = locked ? undefined : { label: texts.save, onPress: save }
  const button = file && saving && (
    <IconButton icon="download-outline" tone="plain" accessibilityLabel={saving.label} onPress={save} />
  )
  const shown = state.at === 'shown' ? state.shown : null
  // Pictures and PDFs get the wide screen; texts and lists keep the normal width.
  const fills = shown?.kind === 'image' || shown?.kind === 'pdf'

  // The lower screen stays mounted under an open entry, so the list is still there on return, but
  // `inert` keeps focus and presses out of it. Closing goes one step at a time: first the entry,
  // then the viewer.
  return (
    <div className={`${css.viewer} ${locked ? css.locked : ''}`}>
      <div className={css.under} inert={entry !== null}>
        <Screen
          title={file?.name ?? ''}
          wide={fills}
          right={button}
          // Escape asks the older screen first.
          onClose={onClose && (() => (entry ? close() : onClose()))}
        >
          {!file ? (
            <EmptyState icon="document-outline" title={texts.loadFailed} />
          ) : state.at === 'loading' ? (
            <Arriving percent={state.percent} />
          ) : state.at === 'failed' ? (
            <EmptyState
              icon="document-outline"
              title={state.why}
              action={state.retry ? { label: texts.retry, onPress: retry } : saving}
              secondary={state.retry ? saving : undefined}
            />
          ) : state.shown.kind === 'zip' ? (
            <ArchiveList archive={state.shown} onOpen={open} />
          ) : (
            <FileContent shown={state.shown} name={file.name} locked={locked} onFail={fail} />
          )}
        </Screen>
      </div>
      {entry && (
        <div className={css.over}>
          <Screen
            title={entry.name.split('/').at(-1)!}
            wide={entry.shown.kind === 'image'}
            right={button}
            onClose={close}
          >
            <FileContent
              shown={entry.shown}
              name={entry.name}
              onFail={why => {
                // Only the entry is given up. Calling `fail` here would report the whole archive
                // as failed, though its list is still of use.
                close()
                notice(entry.name, why)
              }}
            />
          </Screen>
        </div>
      )}
    </div>
  )
}
