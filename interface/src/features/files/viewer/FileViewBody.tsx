import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { Screen } from '@/ui/kit/Screen'
import { fileOf } from '../handed'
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
  const texts = useI18n().text.fileView
  const given = textOf(useParams().key)
  // Others may be handed in meanwhile until this one is forgotten.
  const [file] = useState(() => fileOf(paneKey ?? given))
  const { state, retry, fail } = useShownFile(file)
  const { entry, open, close } = useEntry()
  const save = useSave(file)

  const saving = { label: texts.save, onPress: save }
  const button = file && (
    <IconButton icon="download-outline" tone="plain" accessibilityLabel={texts.save} onPress={save} />
  )
  const shown = state.at === 'shown' ? state.shown : null
  const fills = shown?.kind === 'image' || shown?.kind === 'pdf'

  return (
    <div className={css.viewer}>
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
            <FileContent shown={state.shown} name={file.name} onFail={fail} />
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
