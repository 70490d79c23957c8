/*
 * Parses a message body and picks how to draw it: a body with markup block by block, any other
 * through MessageText with the direction the parser found. Document keeps the state its blocks
 * share, namely whether spoilers are closed and where the searched words stand, and hands it down
 * as one reading object. A press on a closed spoiler calls reveal, which opens the spoilers of the
 * whole text together.
 */
import { type CSSProperties, type ReactNode, useMemo, useState } from 'react'
import { haptics } from '@/lib/haptics'
import type { Direction } from '@/lib/text/direction'
import { findRanges } from '@/lib/text/highlight'
import { openPlain, parseRich, timeFitsInline } from '@/lib/text/rich'
import type { RichBlock, RichDoc } from '@/lib/text/rich-doc'
import { CodeBlock } from './CodeBlock'
import { MessageText, type TextProps, Trailer, textStyle } from './MessageText'
import { RichTable } from './RichTable'
import { type Reading, Runs } from './Runs'
import css from './text.module.css'

/** The layout reads from the left in every language; only texts turn. */
export const UI_DIR: Direction = 'ltr'

/**
 * An unknown direction and the layout's own give no style at all; 'rtl' gives direction rtl with
 * the text aligned right.
 */
export function dirStyle(dir: Direction | null): CSSProperties | undefined {
  if (!dir || dir === UI_DIR) return undefined
  return { direction: dir, textAlign: dir === 'rtl' ? 'right' : 'left' }
}

/** Whether a bubble's time has room behind the last words. */
export const richTimeFits = (text: string) => timeFitsInline(text, UI_DIR)

type Props = TextProps & {
  /** On a bubble in the brand's colour. */
  onFill?: boolean
}

/** A text as its author meant it: marks, quotes, code, tables, links and hidden words. */
export function RichText({ onFill = false, ...props }: Props) {
  const doc = useMemo(() => parseRich(props.body), [props.body])
  if (doc.rich) return <Document {...props} doc={doc} onFill={onFill} />
  // The direction is spread last, so it wins over a direction or textAlign in the caller's style.
  return <MessageText {...props} style={{ ...props.style, ...dirStyle(doc.lastDir) }} />
}

function Document({ doc, onFill, ...props }: Props & { doc: RichDoc }) {
  // Another text in the same place starts with its spoilers closed.
  const [opened, setOpened] = useState<string>()
  // The state holds the raw text that was opened, not a flag, so a changed body no longer equals
  // it and is closed without an effect to reset anything.
  const hidden = doc.hasSpoiler && opened !== doc.raw
  const { onTag, onMention, onLink, onLongPress, highlight, trailer } = props
  // Closed and open spoilers are searched in different strings, so a reveal has to compute the
  // ranges again.
  const ranges = useMemo(
    () => (highlight ? findRanges(hidden ? openPlain(doc) : doc.plain, highlight) : []),
    [doc, hidden, highlight],
  )
  const reveal = () => {
    haptics.tap()
    setOpened(doc.raw)
  }
  const reading = { hidden, reveal, ranges, onTag, onMention, onLink, onLongPress }
  return (
    <div
      className={`${css.text} ${css.doc} ${onFill ? css.onFill : ''} ${props.className ?? ''}`}
      style={textStyle(props)}
    >
      {doc.blocks.map((block, index) => (
        <Block key={index} block={block} reading={reading}>
          {index === doc.blocks.length - 1 && <Trailer>{trailer}</Trailer>}
        </Block>
      ))}
    </div>
  )
}

function Block({ block, reading, children }: { block: RichBlock; reading: Reading; children: ReactNode }) {
  // Code, tables and quotes leave out the children, so a trailer is drawn only if the last block
  // is none of these.
  if (block.kind === 'code') return <CodeBlock code={block.text} lang={block.lang} />
  if (block.kind === 'table') return <RichTable table={block} reading={reading} />
  const runs = <Runs leaves={block.leaves} reading={reading} />
  if (block.kind === 'quote') return <blockquote style={dirStyle(block.dir)}>{runs}</blockquote>
  return (
    <div style={dirStyle(block.dir)}>
      {runs}
      {children}
    </div>
  )
}
