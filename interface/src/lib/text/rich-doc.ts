import type { Direction } from './direction'
import type { SpanKind } from './spans'

export const BOLD = 1
export const ITALIC = 2
export const UNDERLINE = 4
export const STRIKE = 8
export const CODE = 16
export const SPOILER = 32

/** In every record `raw` is an offset into the source, `at` one into the plain text. */
export type RichLink = Readonly<{
  kind: SpanKind
  value: string
  /** A label in square brackets stands for the address. */
  named: boolean
  /** The host that really opens, where the label looks like a link to another one. */
  host?: string
  /** Shared by all leaves of one link. */
  id: number
}>

/** A run of text with one set of marks. */
export type RichLeaf = Readonly<{ text: string; raw: number; at: number; marks: number; link?: RichLink }>

/** While a text is being read; afterwards nobody changes it. */
export type Draft<T> = { -readonly [Key in keyof T]: T[Key] }

export type Align = 'left' | 'right' | 'center' | null

export type RichBlock =
  | Readonly<{ kind: 'para' | 'quote'; leaves: readonly RichLeaf[]; dir: Direction | null }>
  | Readonly<{ kind: 'code'; text: string; lang: string; raw: number; at: number }>
  | Readonly<{
      kind: 'table'
      /** The first row is the header; all rows have as many cells. */
      rows: readonly (readonly (readonly RichLeaf[])[])[]
      align: readonly Align[]
      dir: Direction | null
      at: number
    }>

/** A parsed text. One record serves everybody who asks for the same text. */
export type RichDoc = Readonly<{
  raw: string
  blocks: readonly RichBlock[]
  /** Needs the rich renderer; otherwise it is one paragraph without marks or labelled links. */
  rich: boolean
  endsInline: boolean
  /** The last block's direction, null where it has none. */
  lastDir: Direction | null
  hasSpoiler: boolean
  plain: string
  /** The source offset of each unit of `plain`; empty where both are the same. */
  map: readonly number[]
}>
