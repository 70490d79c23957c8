/*
 * Draws the leaves of one block as inline elements. Runs first groups neighbours that are pressed
 * as one, then draws each group as a closed spoiler, a link or a single run. A leaf carries its
 * marks as bits, and its offset, which serves as the React key and tells Found where the leaf
 * stands among the searched ranges. Grouping depends on reading.hidden, so a reveal changes the
 * groups too.
 */
import { Fragment, type ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import type { Range } from '@/lib/text/highlight'
import {
  BOLD,
  CODE,
  ITALIC,
  type RichLeaf,
  type RichLink,
  SPOILER,
  STRIKE,
  UNDERLINE,
} from '@/lib/text/rich-doc'
import { stripBidi } from '@/lib/text/safety'
import { Pressable } from '@/ui/kit/Pressable'
import { Found } from './Found'
import { useGuardedTexts } from './guarded'
import { type LinkHandlers, LinkRun } from './LinkRun'
import { addressOf } from './MessageText'
import css from './text.module.css'

export type Reading = LinkHandlers & {
  /** Whether spoilers are still closed. */
  hidden: boolean
  reveal: () => void
  onLongPress?: () => void
  /** Searched words, as ranges of the plain text. */
  ranges: readonly Range[]
}

/** From the inside out. */
const elements = [
  [CODE, 'code'],
  [STRIKE, 's'],
  [UNDERLINE, 'u'],
  [ITALIC, 'i'],
  [BOLD, 'b'],
] as const

/**
 * Wraps the children once for each set bit, in the order of the list above: BOLD | CODE gives a
 * code element inside a b element. SPOILER has no element here and is passed over.
 */
function Marked({ marks, children }: { marks: number; children: ReactNode }) {
  let inside = children
  for (const [bit, Element] of elements) if (marks & bit) inside = <Element>{inside}</Element>
  return inside
}

const isClosed = (leaf: RichLeaf, hidden: boolean) => hidden && (leaf.marks & SPOILER) > 0

/** Neighbours that are pressed as one: a closed spoiler, or a link whose label has several marks. */
function grouped(leaves: readonly RichLeaf[], hidden: boolean): RichLeaf[][] {
  const groups: RichLeaf[][] = []
  let last: number | 'closed' | undefined
  for (const leaf of leaves) {
    // A closed spoiler goes before a link, so it splits a link it stands in. Leaves without a key
    // stay alone: link ids 3, 3, none, 3 make the groups [3, 3], [none] and [3].
    const key = isClosed(leaf, hidden) ? 'closed' : leaf.link?.id
    if (key !== undefined && key === last) groups.at(-1)!.push(leaf)
    else groups.push([leaf])
    last = key
  }
  return groups
}

/**
 * Spaces stay, so the words keep their places and lines can still break: "no way" becomes "░░
 * ░░░".
 */
const dust = (text: string) => text.replace(/\S/gu, '░')

/**
 * Only bold and italic survive from the marks, so code, strikes and underlines don't show through
 * the dust. The label stands in for the text when read out.
 */
function ClosedSpoiler({ leaves, reading }: { leaves: readonly RichLeaf[]; reading: Reading }) {
  const { text } = useI18n()
  return (
    <Pressable
      inline
      className={css.dust}
      accessibilityLabel={text.rich.spoiler}
      onPress={reading.reveal}
      onLongPress={reading.onLongPress}
    >
      {leaves.map(leaf => (
        <Marked key={leaf.at} marks={leaf.marks & (BOLD | ITALIC)}>
          {dust(leaf.text)}
        </Marked>
      ))}
    </Pressable>
  )
}

function Link({ leaves, link, reading }: { leaves: readonly RichLeaf[]; link: RichLink; reading: Reading }) {
  const shown = leaves.map(leaf => leaf.text).join('')
  // Searched words are marked only where the leaf's text is shown unchanged. A stripped label or a
  // shortened address has other offsets than the ranges count.
  const inside = (leaf: RichLeaf) => {
    if (link.named && stripBidi(leaf.text) !== leaf.text) return stripBidi(leaf.text)
    if (link.kind === 'link' && !link.named) return addressOf(link.value)
    return <Found text={leaf.text} at={leaf.at} ranges={reading.ranges} />
  }
  return (
    <LinkRun {...reading} kind={link.kind} value={link.value} shown={shown}>
      {leaves.map(leaf => (
        <Marked key={leaf.at} marks={leaf.marks & ~UNDERLINE}>
          {inside(leaf)}
        </Marked>
      ))}
    </LinkRun>
  )
}

function Run({ leaf, reading }: { leaf: RichLeaf; reading: Reading }) {
  const { text } = useI18n()
  const guarded = useGuardedTexts()
  const found = (
    <Marked marks={leaf.marks}>
      <Found text={leaf.text} at={leaf.at} ranges={reading.ranges} />
    </Marked>
  )
  // Code is copied by a press, except in a protected chat, where it is drawn like any other run.
  if (!(leaf.marks & CODE) || guarded) return found
  return (
    <Pressable
      inline
      onPress={() => copyPressed(leaf.text, text.chat.copied)}
      onLongPress={reading.onLongPress}
    >
      {found}
    </Pressable>
  )
}

/** The leaves of a paragraph, a quote or a cell. */
export function Runs({ leaves, reading }: { leaves: readonly RichLeaf[]; reading: Reading }) {
  const groups = grouped(leaves, reading.hidden)
  return groups.map((group, index) => {
    const first = group[0]!
    if (isClosed(first, reading.hidden)) {
      return <ClosedSpoiler key={first.at} leaves={group} reading={reading} />
    }
    const { link } = first
    if (!link) return <Run key={first.at} leaf={first} reading={reading} />
    // The host stands once, behind the last open group of the link. If a closed spoiler splits a
    // link in two, the first part leaves the host to the second. The first leaf speaks for its
    // group, as all leaves in it share one key.
    const goesOn = ([leaf]: RichLeaf[]) => leaf?.link?.id === link.id && !isClosed(leaf, reading.hidden)
    return (
      <Fragment key={first.at}>
        <Link leaves={group} link={link} reading={reading} />
        {link.host && !groups.slice(index + 1).some(goesOn) && (
          <span className={css.host}>
            {' ('}
            <bdi>{link.host}</bdi>)
          </span>
        )}
      </Fragment>
    )
  })
}
