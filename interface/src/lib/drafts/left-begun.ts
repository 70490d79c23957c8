import { isPlain } from '@/lib/messenger/untrusted'
import { takeBegun } from './begun'
import { settledDraft } from './texts'

type Post = { id: string; body: string }
type Stored = Record<string, unknown>

/** What the words in a field are for. */
export type Begun<About extends Post> = {
  reply: About | null
  /** `id`: whose words these are. */
  quote: { id: string; text: string } | null
  editing: About | null
}

const isPost = (value: unknown) =>
  isPlain(value) && typeof value.id === 'string' && typeof value.body === 'string'

export function readBegun<About extends Post>(stored: Stored): Begun<About> {
  const { reply, quote, editing } = stored as Begun<About>
  return {
    reply: isPost(reply) ? reply : null,
    quote: isPlain(quote) && typeof quote.id === 'string' && typeof quote.text === 'string' ? quote : null,
    editing: isPost(editing) ? editing : null,
  }
}

type Field<Left> = {
  read: (stored: Stored) => Left
  /** Whether it can go on there now. */
  fits: (left: Left) => boolean
  wordsNow: () => string | undefined
}

/** What an earlier page has left begun in this place. No edit while somebody writes: they would go on in it. */
export async function takeLeft<Left extends { editing: object | null }>(
  place: string,
  { read, fits, wordsNow }: Field<Left>,
): Promise<Left | null> {
  const before = await settledDraft(place)
  const stored = await takeBegun(place, stored => {
    const left = read(stored)
    return fits(left) && (!left.editing || wordsNow() === before)
  })
  return stored && read(stored)
}
