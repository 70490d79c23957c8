import type { ComponentType } from 'react'
import type { Attachment } from '@/lib/messenger/records/message'
import type { BodyKind, MediaKind } from './bubble-kind'
import type { BubbleProps } from './bubble-props'
import type { BubbleSizes } from './bubble-sizes'

type KindProps = BubbleProps & {
  sizes: BubbleSizes
  /** In one's own filled bubble. */
  filled: boolean
}

export type MediaProps = KindProps & {
  first: Attachment
  /** Nothing stands above it in the bubble. */
  top: boolean
}

export type BodyProps = KindProps & {
  /** The message's text as its reader gets it. */
  words: string
  /** Room behind the last word. */
  room?: string
}

/** Views of features, in place of a bubble's own. One that loads later needs a size that is known before. */
export type Kinds = { [Kind in MediaKind]?: ComponentType<MediaProps> } & {
  [Kind in BodyKind]?: ComponentType<BodyProps>
}

/** For all bubbles, wherever they are drawn. */
export const kinds: Kinds = {}
