import { type CSSProperties, type ReactNode, useMemo } from 'react'
import { findRanges } from '@/lib/text/highlight'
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

function Part({ part, ...props }: TextProps & { part: LinkPart }) {
  const { text, kind, value = text } = part
  const found = <Found text={text} ranges={findRanges(text, props.highlight)} />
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
  const { body, className = '', trailer } = props
  const parts = useMemo(() => linkParts(body), [body])
  return (
    <Txt className={`${css.text} ${className}`} style={textStyle(props)}>
      {parts.map((part, index) => (
        <Part key={index} {...props} part={part} />
      ))}
      <Trailer>{trailer}</Trailer>
    </Txt>
  )
}
