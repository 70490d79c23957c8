import { newId } from '../docs/new-id'
import { type DrawingStroke, soundStrokes } from '../drawing/strokes'

/** The type of the line that follows when one breaks a line. */
export const NEXT_TYPE = {
  title: 'text',
  heading: 'text',
  text: 'text',
  bullet: 'bullet',
  number: 'number',
  check: 'check',
  image: 'text',
  drawing: 'text',
} as const

export type BlockType = keyof typeof NEXT_TYPE

/** A line of a note, or a picture between two lines. */
export type NoteBlock = {
  id: string
  type: BlockType
  /** With its marks; empty for pictures. */
  text: string
  /** Of a check: ticked off. */
  done?: boolean
  /** Of a photo: its bytes as a `data:` address. */
  uri?: string
  /** Of a picture: its width by its height. */
  ratio?: number
  strokes?: readonly DrawingStroke[]
}

export type Blocks = readonly NoteBlock[]

export const isList = (type: BlockType) => type === 'bullet' || type === 'number' || type === 'check'

export const emptyNote = (): Blocks => [{ id: newId(), type: 'title', text: '' }]

/** What was stored, as far as it makes a note: each line is known by its id. */
export function soundBlocks(stored: Blocks): Blocks {
  const ids = new Set<string>()
  const sound = stored
    .filter(block => {
      const { id, type, text } = block ?? {}
      if (typeof id !== 'string' || typeof text !== 'string' || !Object.hasOwn(NEXT_TYPE, type)) return false
      return !ids.has(id) && ids.add(id)
    })
    .map(block => (block.strokes ? { ...block, strokes: soundStrokes(block.strokes) } : block))
  if (!sound.length) return emptyNote()
  // Somewhere one has to be able to write.
  const hasText = sound.some(({ type }) => type !== 'image' && type !== 'drawing')
  return hasText ? sound : [...sound, { id: newId(), type: 'text', text: '' }]
}
