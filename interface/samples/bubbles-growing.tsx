/*
 * Draws 300 bubbles whose text grows by one letter each, so that every way a last line can end
 * gets its turn beside the time. The other traits come from the index by remainders, which makes
 * the page the same on each visit.
 */
import { Bubble } from '@/ui/message/Bubble'
import css from './bubbles.module.css'
import { Lane } from './parts/Lane'
import { messageOf } from './parts/messages'

export const title = 'Texts of growing length: the time keeps clear of the words'

/**
 * Wide and narrow letters, two scripts, an emoji and digits make line widths uneven.
 */
const words =
  'We met by the old bridge, WWW mmm, где-то около семи: 👍 and 1 500 ₽, illicit jelly fjord'.split(' ')

/** The text of `length` letters that repeats those words. */
const textOf = (length: number) => words.join(' ').repeat(5).slice(0, length).trim()

const nothing = () => {}

export default () => (
  <Lane className={css.lane}>
    {Array.from({ length: 300 }, (_, n) => {
      // The periods differ so that traits meet in many mixes. Index 30 is mine, read, edited and
      // shows 360 views, but has no effect or expiry; index 0 has them all.
      const mine = n % 2 === 0
      const message = messageOf(String(n), {
        body: textOf(n + 1),
        mine,
        status: n % 6 === 0 ? 'read' : 'sent',
        editedAt: n % 3 === 0 ? '2026-05-01T10:25:00.000Z' : null,
        effect: n % 7 === 0 ? 'party' : null,
        expiresAt: n % 11 === 0 ? '2027-05-01T10:25:00.000Z' : null,
      })
      return (
        <Bubble
          key={n}
          conversationId="sample"
          message={message}
          showViews={n % 5 === 0}
          views={12 * n}
          onReact={nothing}
          onLink={nothing}
        />
      )
    })}
  </Lane>
)
