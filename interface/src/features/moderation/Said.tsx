import { Txt } from '@/ui/kit/Txt'
import { StickerBubble } from '@/ui/message/StickerBubble'
import css from './parts.module.css'

const STICKER = 72

type Props = {
  type?: string | null
  body?: string | null
  stickers?: readonly string[] | null
  lines: number
}

/** What a message says, with its stickers. An older server gives a sticker's id as its words. */
export function Said({ type, body, stickers, lines }: Props) {
  const isId = type === 'sticker' && !stickers
  const shown = isId && body ? [body] : (stickers ?? [])
  return (
    <>
      {shown.length > 0 && (
        <span className={css.marks}>
          {shown.map(id => (
            <StickerBubble key={id} id={id} size={STICKER} play={false} />
          ))}
        </span>
      )}
      {body && !isId && (
        <Txt variant="callout" className={css.words} numberOfLines={lines}>
          {body}
        </Txt>
      )}
    </>
  )
}
