import { saveFile } from '@/features/files/entry'
import { armShare, keepShared, LONGEST_MESSAGE, type SharedItem } from '@/lib/hand-off/shared'
import { router } from '@/router/router'
import { safeFileName } from './files'
import type { Blocks, NoteBlock } from './note/blocks'
import { chatOf, isPicture } from './note/marks'
import { splitText } from './split-text'

// What leaves the space: into a chat, or as a file.

/** `write` gets the number of an item in its numbered list. */
function linesOf(blocks: Blocks, write: (block: NoteBlock, number: number) => string | null): string {
  let number = 0
  const lines = blocks.map(block => {
    number = block.type === 'number' ? number + 1 : 0
    return write(block, number)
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

export const noteAsMarkdown = (blocks: Blocks): string =>
  linesOf(blocks, ({ type, text, done }, number) => {
    const signs = {
      title: '# ',
      heading: '## ',
      text: '',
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
