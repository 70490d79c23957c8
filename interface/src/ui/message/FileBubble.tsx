import { useId } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { fileTint } from '@/lib/media-kinds/file-tint'
import { extOf } from '@/lib/media-kinds/media-kinds'
import type { Attachment } from '@/lib/messenger/records/message'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import css from './FileBubble.module.css'

/** What stays of a long name behind its middle: the extension and a little more. */
const NAME_END = 8

/** One line; where it doesn't fit, its middle is left out. */
export function FileName({ name }: { name: string }) {
  // Some systems let a name hold line breaks.
  const letters = [...name.replace(/\s+/g, ' ')]
  return (
    <span className={css.name}>
      <span>{letters.slice(0, -NAME_END).join('')}</span>
      <span>{letters.slice(-NAME_END).join('')}</span>
    </span>
  )
}

function extensionOf({ name = '', url }: Attachment) {
  const extension = extOf(name)
  return extension === 'bin' ? extOf(url.split(/[?#]/, 1)[0]!) : extension
}

/** The line under a file's name: its size, or how far it is on its way. */
export function useFileStatus(file: Attachment, progress = 1, downloading?: number) {
  const { text, fill } = useI18n()
  const { bytes } = useFormat()
  const { chat } = text
  const extension = extensionOf(file)
  const uploading = progress < 1
  const percent = Math.round(100 * (uploading ? progress : (downloading ?? 0)))

  let line = `${bytes(file.size ?? 0)} · ${extension.toUpperCase()}`
  if (uploading) line = fill(chat.uploading, { percent })
  else if (downloading) line = fill(chat.downloading, { percent })
  else if (downloading === 0) line = chat.downloadingStart
  return { line, extension, uploading, busy: uploading || downloading !== undefined }
}

type Props = {
  file: Attachment
  /** In one's own filled bubble. */
  mine?: boolean
  width: number
  /** The part that has been sent; below 1 it is still on its way. */
  progress?: number
  /** The part that has been fetched; absent when nobody fetches it. */
  downloading?: number
  onOpen?: () => void
  onCancel?: () => void
}

export function FileBubble({ file, mine, width, progress, downloading, onOpen, onCancel }: Props) {
  const { chat, chats } = useI18n().text
  const { line, extension, uploading, busy } = useFileStatus(file, progress, downloading)
  const status = useId()

  return (
    <div className={css.file} style={{ width }}>
      <Pressable
        className={css.open}
        accessibilityLabel={file.name || chats.previewFile}
        aria-describedby={status}
        onPress={() => {
          if (!busy) onOpen?.()
        }}
      >
        <span
          className={css.tile}
          style={{ background: mine ? undefined : fileTint(extension, 'var(--brand)') }}
        >
          {busy ? <Spinner /> : <Icon name="document" size={20} />}
        </span>
        <span className={css.words}>
          <FileName name={file.name || chats.previewFile} />
          <Txt id={status} variant="caption" tone="muted" numberOfLines={1}>
            {line}
          </Txt>
        </span>
      </Pressable>
      {uploading && onCancel && (
        <Pressable
          className={css.cancel}
          accessibilityLabel={chat.cancelUpload}
          hitSlop={6}
          onPress={onCancel}
        >
          <Icon name="close" size={20} />
        </Pressable>
      )}
    </div>
  )
}
