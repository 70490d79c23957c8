/*
 * Draws a file or voice message as a row with icon, name and size, and acts on a press. What a
 * press does depends on whether the file is local: if not, it is fetched, and a further press then
 * opens it.
 */
import { datedName, openFile } from '@/features/files/entry'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import type { SecretMessage } from '../engine/records'
import { fetchFile, viewUrl } from '../secret'
import { useSecretTexts } from '../texts'
import css from './SecretBubble.module.css'
import { isMissing, sizeText } from './shown'

/**
 * A fetch ends the press without opening anything. Nothing happens either without a file or when
 * viewUrl gives no address.
 */
async function open(message: SecretMessage) {
  if (!message.file) return
  if (!message.file.local) return fetchFile(message)
  const address = await viewUrl(message)
  if (address) openFile(address, message.file.name || datedName(new Date(message.at)))
}

/** A file or a recording: a press saves it, or fetches it first. */
export function SecretFile({ message, onMenu }: { message: SecretMessage; onMenu: () => void }) {
  const texts = useSecretTexts()
  const { file } = message
  // Changes only the icon and the caption; open() goes by `file.local`.
  const missing = isMissing(message)
  return (
    <Pressable className={css.file} onPress={() => void open(message).catch(() => {})} onMenu={onMenu}>
      <Icon name={file?.local ? 'document' : missing ? 'refresh' : 'cloud-download'} size={28} />
      <span className={css.fileTexts}>
        <Txt variant="bodyStrong" numberOfLines={1}>
          {file?.name || texts.file}
        </Txt>
        <Txt variant="caption" tone="muted">
          {missing ? texts.downloadFailed : file ? sizeText(file.size) : ''}
        </Txt>
      </span>
    </Pressable>
  )
}
