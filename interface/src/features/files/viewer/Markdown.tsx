/*
 * Draws Markdown as React elements from parsed blocks, so markup within the text is never put into
 * the page as HTML. The source is parsed into blocks and these are grouped into pieces; each block
 * then splits its own text into marks such as bold or a link. Pieces are added one by one as the
 * reader nears the end of what is drawn.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { openWebLink } from '@/router/open-link'
import { LinkRun } from '@/ui/text/LinkRun'
import { inlineMarks, type Mark, type MarkdownBlock, parseMarkdown, piecesOf } from './parse-markdown'
import css from './viewer.module.css'
import { Words } from './Words'

const TAGS = { bold: 'b', italic: 'i', code: 'code' } as const

function MarkView({ mark }: { mark: Mark }) {
  const { kind, text } = mark
  const words = <Words text={text} />
  if (kind === 'link') {
    // Other schemes get no handler to open them.
    const isWeb = /^https?:\/\//i.test(mark.target)
    return (
      <LinkRun kind="link" value={mark.target} shown={text} onLink={isWeb ? openWebLink : undefined}>
        {words}
      </LinkRun>
    )
  }
  if (kind === 'plain') return words
  const Tag = TAGS[kind]
  return <Tag>{words}</Tag>
}

const InlineText = ({ text }: { text: string }) =>
  inlineMarks(text).map((mark, at) => <MarkView key={at} mark={mark} />)

function Block({ block }: { block: MarkdownBlock }) {
  if (block.kind === 'rule') return <hr />
  // Code goes out before the marks are read, so asterisks in it stay as they are.
  if (block.kind === 'code')
    return (
      <pre>
        <Words text={block.text} />
      </pre>
    )
  const text = <InlineText text={block.text} />
  if (block.kind === 'paragraph') return <p>{text}</p>
  if (block.kind === 'quote') return <blockquote>{text}</blockquote>
  if (block.kind === 'heading') {
    // The cast only gives JSX one known tag; the real one follows the level, so 3 makes an h3.
    const Heading = `h${block.level}` as 'h1'
    return <Heading>{text}</Heading>
  }
  return (
    <div className={css.item} style={{ marginInlineStart: `calc(${block.depth} * var(--space-md))` }}>
      <span className={css.marker}>{block.marker}</span>
      <span>{text}</span>
    </div>
  )
}

/** Only the start of a long document is drawn at once: each piece in sight brings the next. */
export function Markdown({ source }: { source: string }) {
  // Kept between drawings, or each new piece would parse the whole source again.
  const pieces = useMemo(() => piecesOf(parseMarkdown(source)), [source])
  const [drawn, setDrawn] = useState(1)
  const last = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Also covers an empty source: with no pieces there is no last element to watch.
    if (drawn >= pieces.length) return
    // A new observer reports at once whether its target is in sight. If the first of three short
    // pieces leaves room, the second and third follow without any scrolling.
    const watch = new IntersectionObserver(([seen]) => seen!.isIntersecting && setDrawn(drawn + 1))
    watch.observe(last.current!)
    return () => watch.disconnect()
  }, [drawn, pieces])
  return (
    <article className={css.markdown} dir="auto">
      {pieces.slice(0, drawn).map((blocks, at) => (
        <div key={at} ref={at === drawn - 1 ? last : undefined} className={css.piece}>
          {blocks.map((block, n) => (
            <Block key={n} block={block} />
          ))}
        </div>
      ))}
    </article>
  )
}
