import { type CSSProperties, type ReactNode, useMemo } from 'react'
import { findRanges, type Range } from '@/lib/text/highlight'
import { stripBidi } from '@/lib/text/safety'
import { shortLink } from '@/lib/text/short-link'
import { type LinkPart, linkParts } from '@/lib/text/spans'
import { Txt } from '@/ui/kit/Txt'
import { Found } from './Found'
import { type LinkHandlers, LinkRun } from './LinkRun'
import css from './text.module.css'

export type TextProps = LinkHandlers & {
  body: string
  className?: string
  style?: CSSProperties
  /** The colour of what can be pressed. */
  tagColor?: string
  onLongPress?: () => void
  /** Stands behind the last word: a bubble's time and marks. */
  trailer?: ReactNode
  /** Searched words to mark. */
  highlight?: string
  highlightColor?: string
}

export const textStyle = ({ tagColor, highlightColor, style }: TextProps) =>
  ({ '--link': tagColor, '--found': highlightColor, '--ink': style?.color, ...style }) as CSSProperties

/** Not a part of the text: neither selected nor copied nor read out. */
export const Trailer = ({ children }: { children: ReactNode }) =>
  children ? (
    <span aria-hidden className={css.trailer}>
      {children}
    </span>
  ) : null

/** What stands in a text in place of a web address. */
export const addressOf = (link: string) => stripBidi(shortLink(link))

/** Each part and where it begins, so that words are found across them. */
function placed(parts: readonly LinkPart[]) {
  let end = 0
  return parts.map(part => {
    const at = end
    end += part.text.length
    return { part, at }
  })
}

type PartProps = TextProps & ReturnType<typeof placed>[number] & { ranges: readonly Range[] }

function Part({ part, at, ranges, ...props }: PartProps) {
  const { text, kind, value = text } = part
  const found = <Found text={text} at={at} ranges={ranges} />
  if (kind === 'text') return found
  const { onTag, onMention, onLink } = props
  const hold = kind === 'phone' || kind === 'number' ? props.onLongPress : undefined
  return (
    <LinkRun {...{ kind, value, onTag, onMention, onLink }} shown={text} onLongPress={hold}>
      {kind === 'link' ? addressOf(text) : found}
    </LinkRun>
  )
}

/** A text without markup, its links, mentions, tags, phones and numbers pressable. */
export function MessageText(props: TextProps) {
  const { body, className = '', highlight, trailer } = props
  const parts = useMemo(() => placed(linkParts(body)), [body])
  const ranges = findRanges(parts.map(({ part }) => part.text).join(''), highlight)
  return (
    <Txt className={`${css.text} ${className}`} style={textStyle(props)}>
      {parts.map(({ part, at }) => (
        <Part key={at} {...props} {...{ part, at, ranges }} />
      ))}
      <Trailer>{trailer}</Trailer>
    </Txt>
  )
}
