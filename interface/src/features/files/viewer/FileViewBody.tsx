import { useEffect, useState } from 'react'
import { fill } from '@/i18n/fill'
import { useI18n } from '@/i18n/i18n'
import { liveFileUrl } from '@/lib/backend/files'
import { isDesktopApp } from '@/lib/desktop/desktop'
import { notice } from '@/lib/dialogs'
import { type Readable, useStore } from '@/lib/store'
import { stripBidi } from '@/lib/text/safety'
import { useCloseOnBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { EmptyState } from '@/ui/kit/EmptyState'
import { IconButton } from '@/ui/kit/IconButton'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { focusLatestStop } from '@/ui/kit/TabStop'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { fileOf, type HandedFile } from '../handed'
import { checkLink, openFile, saveBlob } from '../saving'
import { unlessDangerous } from '../warning'
import { ArchiveList } from './ArchiveList'
import { downloadedBytes } from './downloads'
import { FileContent } from './FileContent'
import { closedBy, freeShown, openEntry, type ShownArchive, type ShownFile } from './shown-file'
import { useShownFile } from './useShownFile'
import css from './viewer.module.css'
import type { ZipIndexEntry } from './zip-entries'

/** The desktop shell saves by itself, from the address. */
async function saveShownFile({ url, name, mime }: HandedFile) {
  const bytes = isDesktopApp() ? undefined : downloadedBytes(url)
  if (bytes) return saveBlob(new Blob([bytes], { type: mime || 'application/octet-stream' }), name)
  const link = (await liveFileUrl(url).catch(() => null)) ?? url
  await checkLink(link)
  openFile(link, name)
}

const noPercent: Readable<number> = { get: () => 0, subscribe: () => () => {} }

function Arriving({ percent = noPercent }: { percent?: Readable<number> }) {
  const { loading } = useI18n().text.fileView
  const now = useStore(percent)
  return (
    <div className={css.arriving}>
      <Loading />
      {now > 0 && (
        <Txt variant="callout" tone="muted">
          {fill(loading, { percent: now })}
        </Txt>
      )}
    </div>
  )
}

type Entry = { name: string; shown: Exclude<ShownFile, ShownArchive> }

/** An entry of an archive, over its list. */
function useEntry() {
  const texts = useI18n().text.fileView
  const { attempt } = useAttempt()
  const [entry, setEntry] = useState<Entry | null>(null)
  useEffect(() => {
    if (!entry) return
    return () => {
      freeShown(entry.shown)
      focusLatestStop()
    }
  }, [entry])
  const close = () => setEntry(null)
  useCloseOnBack(entry !== null, close)

  function open({ data }: ShownArchive, listed: ZipIndexEntry) {
    const name = stripBidi(listed.name)
    const closed = closedBy(listed)
    if (closed === 'encrypted') return notice(texts.encrypted, texts.encryptedCopy)
    if (closed) return notice(name, texts[closed])
    const show = () => {
      setEntry({ name, shown: openEntry(data, listed.name) })
      // Page keys scroll the entry only once nothing beneath it has the focus.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    }
    void attempt(show, { title: name, otherwise: texts.loadFailed })
  }
  return { entry, open, close }
}

type Props = {
  /** Of the handed file; without it the address has the key. */
  paneKey?: string
  onClose?: () => void
}

/** A file from a chat: a picture, a document, an archive with what it holds, or a text. */
export function FileViewBody({ paneKey, onClose }: Props) {
  const { text } = useI18n()
  const texts = text.fileView
  const given = textOf(useParams().key)
  // Others may be handed in meanwhile until this one is forgotten.
  const [file] = useState(() => fileOf(paneKey ?? given))
  const { state, retry, fail } = useShownFile(file)
  const { entry, open, close } = useEntry()
  const { attempt } = useAttempt()

  function save() {
    if (!file) return
    const work = () =>
      saveShownFile(file).catch(error => {
        if (!/cancel/i.test(String(error))) throw error
      })
    const failure = { title: text.chat.fileOpenFailed, otherwise: text.common.retry, mark: 'save' }
    unlessDangerous(file.name, text, () => void attempt(work, failure))
  }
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
            <ArchiveList
              entries={state.shown.entries}
              onOpen={each => open(state.shown as ShownArchive, each)}
            />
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
