import { saveFile } from '@/features/files/entry'
import { armShare, keepShared, LONGEST_MESSAGE, type SharedItem } from '@/lib/hand-off/shared'
import { splitText } from '@/lib/text/split-text'
import { router } from '@/router/router'
import { safeFileName } from './files'
import { type Blocks, isList, type NoteBlock } from './note/blocks'
import { chatOf, isPicture } from './note/marks'

// What leaves the space: into a chat, or as a file.

type Write = (block: NoteBlock, number: number, before?: NoteBlock) => string | null

/** `write` gets the number of an item in its numbered list, and what stands before it. */
function linesOf(blocks: Blocks, write: Write): string {
  let number = 0
  const lines = blocks.map((block, at) => {
    number = block.type === 'number' ? number + 1 : 0
    return write(block, number, blocks[at - 1])
  })
  return lines.filter(line => line !== null).join('\n')
}

const boldLine = (line: string) => (line.trim() ? `**${line}**` : line)

/** The note as a message has it, without its pictures. */
export const noteAsMessage = (blocks: Blocks): string =>
  linesOf(blocks, ({ type, text, done }, number) => {
    const isHead = type === 'title' || type === 'heading'
    const words = isPicture(type) ? '' : chatOf(text.trim(), !isHead)
    if (!words) return null
    if (isHead) return words.split('\n').map(boldLine).join('\n')
    if (type === 'bullet') return `• ${words}`
    if (type === 'number') return `${number}. ${words}`
    return type === 'check' ? `${done ? '☑' : '☐'} ${words}` : words
  })

/** Markdown joins a plain line to what stands right above it. */
const needsGap = ({ type, text }: NoteBlock, before?: NoteBlock) =>
  type === 'text' &&
  text.trim() !== '' &&
  before !== undefined &&
  (isList(before.type) || (before.type === 'text' && before.text.trim() !== ''))

/** A plain line may have been broken by Shift and Enter. */
const unbroken = (block: NoteBlock): NoteBlock[] =>
  block.type === 'text' ? block.text.split('\n').map(text => ({ ...block, text })) : [block]

export const noteAsMarkdown = (blocks: Blocks): string =>
  linesOf(blocks.flatMap(unbroken), (block, number, before) => {
    const { type, text, done } = block
    const signs = {
      title: '# ',
      heading: '## ',
      text: needsGap(block, before) ? '\n' : '',
      bullet: '- ',
      number: `${number}. `,
      check: `- [${done ? 'x' : ' '}] `,
      image: '',
      drawing: '',
    }
    return isPicture(type) ? '' : signs[type] + text
  })

/** Into the chat where it was begun; without one the person picks. */
export function sendToChat(items: readonly SharedItem[], chat?: string) {
  keepShared(items)
  if (chat) router.dismissTo({ pathname: '/chat/[id]', params: { id: chat, share: armShare() } })
  else router.push({ pathname: '/share', params: { again: '1' } })
}

export const sendNoteToChat = (blocks: Blocks, chat?: string) =>
  sendToChat(
    splitText(noteAsMessage(blocks), LONGEST_MESSAGE).map(text => ({ kind: 'text', text })),
    chat,
  )

export async function download(name: string, data: Blob) {
  const url = URL.createObjectURL(data)
  try {
    await saveFile({ url, name })
  } finally {
    URL.revokeObjectURL(url)
  }
}

export const downloadNote = (title: string, blocks: Blocks) =>
  download(`${safeFileName(title, 'note')}.md`, new Blob([noteAsMarkdown(blocks)], { type: 'text/markdown' }))
