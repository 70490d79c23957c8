/*
 * Turns a message into a short line of text, chosen by its kind.
 */
import { cutText } from '@/lib/text/cut'
import type { SecretMessage } from './records'

const MARKS: Partial<Record<SecretMessage['kind'], string>> = { photo: '🖼', voice: '🎤', screenshot: '📸' }

/** A message in one line. */
export function preview({ kind, text, file }: SecretMessage): string {
  if (kind === 'file') return file?.name ? `📎 ${file.name}` : '📎'
  // A mark wins over the text: a photo sent with words shows only 🖼.
  return MARKS[kind] ?? text ?? ''
}

const LINE = 120
export const lineOf = (message: SecretMessage | undefined) => message && cutText(preview(message), 0, LINE)
