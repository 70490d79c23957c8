/*
 * Puts a star or a rocket beside a name and explains it in a dialog. The marks are followed for
 * each user through `marks`; somebody with neither gets nothing drawn. A press gives one paragraph
 * for each mark and, for a lit star with a handle, a button that opens it.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { starLink } from '@/lib/links/invite'
import type { StarMarkRecord } from '@/lib/messenger/areas/conversations'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { openWebLink } from '@/router/open-link'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './StarMark.module.css'

const none = { litAt: null, pioneer: null }

/**
 * A user who isn't in the answer gets `none`, so having no mark is a known value and not a missing
 * one.
 */
const marks = createFollowed<Pick<StarMarkRecord, 'litAt' | 'pioneer'>>({
  ask: async (api, userId) => (await api.starMarks([userId])).find(mark => mark.userId === userId) ?? none,
  once: true,
})

type Props = {
  userId: string
  /** Their Velmo ID, by which their star is found. */
  handle: string
  size?: number
}

/** Beside the name of whoever has lit a star on the shared sky map, or was among the first. */
export function StarMark({ userId, handle, size = 18 }: Props) {
  const { text, fill } = useI18n()
  const { dayIn } = useFormat()
  const { starMark, common } = text
  const { litAt, pioneer } = useFollowed(marks, userId).value ?? none
  if (!litAt && !pioneer) return null
  // A lit star goes before the pioneer number in the title and the icon; the number is still drawn
  // beside it.
  const title = litAt ? starMark.litTitle : starMark.pioneerTitle

  function explain() {
    const copy = [
      litAt && dayIn(starMark.litCopy, { date: litAt }),
      pioneer && fill(starMark.pioneerCopy, { number: pioneer }),
    ]
      .filter(Boolean)
      .join('\n\n')
    // A pioneer without a lit star has nothing to open, so a plain notice is enough.
    if (!litAt || !handle) return notice(title, copy)
    const open = () => void openWebLink(starLink(handle))
    askConfirm(title, copy, { label: starMark.open, onPress: open }, common.close)
  }
  return (
    <Pressable className={css.mark} accessibilityLabel={title} hitSlop={8} onPress={explain}>
      <Icon name={litAt ? 'star' : 'rocket'} size={size} />
      {pioneer && (
        <Txt variant="caption" className={css.number}>
          №{pioneer}
        </Txt>
      )}
    </Pressable>
  )
}
