import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { firstStrongDir } from '@/lib/text/direction'
import type { SpanKind } from '@/lib/text/spans'
import { Pressable } from '@/ui/kit/Pressable'
import { useGuardedTexts } from './guarded'
import { numberPress } from './numbers'
import css from './text.module.css'

/** What links, mentions and tags of a text do; a kind without its handler can't be pressed. */
export type LinkHandlers = {
  /** Gets the tag with its `#`. */
  onTag?: (tag: string) => void
  /** Gets the user's ID without the `@`. */
  onMention?: (userId: string) => void
  onLink?: (link: string) => void
}

type Props = LinkHandlers & {
  kind: SpanKind
  value: string
  /** How the link stands in the text. */
  shown: string
  onLongPress?: () => void
  children: ReactNode
}

function useLinkPress({ kind, value, shown, onTag, onMention, onLink }: Props): (() => void) | undefined {
  const { text } = useI18n()
  const guarded = useGuardedTexts()
  if (kind === 'tag') return onTag && (() => onTag(value))
  if (kind === 'mention') return onMention && (() => onMention(value.slice(1)))
  if (kind === 'link') return onLink && (() => onLink(value))
  const { copied, copyAction: copy, callNumber: call } = text.chat
  return numberPress({ kind, value, shown, guarded }, { copied, copy, call, cancel: text.common.cancel })
}

/** A link, mention, tag, phone or number inside a text. */
export function LinkRun(props: Props) {
  const press = useLinkPress(props)
  // Whatever an address holds, it can't turn the words around it, nor they its signs.
  const inside = <bdi>{props.children}</bdi>
  const fromRight = props.kind === 'tag' && firstStrongDir(props.shown) === 'rtl'
  const className = fromRight ? `${css.link} ${css.fromRight}` : css.link
  if (!press) return <span className={className}>{inside}</span>
  const isNumber = props.kind === 'phone' || props.kind === 'number'
  return (
    <Pressable
      inline
      accessibilityRole={isNumber ? 'button' : 'link'}
      className={className}
      onPress={press}
      onLongPress={props.onLongPress}
    >
      {inside}
    </Pressable>
  )
}
