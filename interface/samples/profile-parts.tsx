/*
 * Shows the action tiles of a profile, on a plain ground and on a sky, and then a star mark for
 * each kind of record. The marks don't ask the real messenger: a context around them replaces that
 * one call and passes on the rest of the api.
 */
import { useMemo, useState } from 'react'
import { HeroAction, HeroActions, longestWord } from '@/features/people/profile/HeroAction'
import { StarMark } from '@/features/people/profile/StarMark'
import type { StarMarkRecord } from '@/lib/messenger/areas/conversations'
import { MessengerContext, useMessenger } from '@/providers/messenger/context'
import { Txt } from '@/ui/kit/Txt'
import panel from './panel.module.css'

export const title = 'Parts of profiles'

/**
 * The three cases are a star alone, a star with a pioneer number, and a pioneer number without a
 * star. The ids double as the captions of the rows.
 */
const marks: StarMarkRecord[] = [
  { userId: 'star', litAt: '2026-03-04T12:00:00Z', pioneer: null },
  { userId: 'star and pioneer', litAt: '2026-03-04T12:00:00Z', pioneer: 7 },
  { userId: 'pioneer', litAt: null, pioneer: 812 },
]

const labels = ['Сообщение', 'Benachrichtigungen aus', 'Call', 'More']

function Tiles({ space }: { space?: boolean }) {
  const [on, turn] = useState(true)
  // `fit` is worked out from all four labels and given to each tile, so a long German word counts
  // for the short "Call" too.
  const tile = { space, lines: 2, fit: longestWord(labels) }
  return (
    <div className={space ? panel.sky : undefined} style={{ maxWidth: 420 }}>
      <HeroActions>
        <HeroAction {...tile} icon="chatbubble" label={labels[0]!} onPress={() => {}} />
        <HeroAction
          {...tile}
          icon={on ? 'notifications' : 'notifications-off'}
          label={labels[1]!}
          checked={on}
          onPress={() => turn(!on)}
        />
        <HeroAction {...tile} icon="call" label={labels[2]!} onPress={() => {}} />
        <HeroAction {...tile} danger icon="trash" label={labels[3]!} onPress={() => {}} />
      </HeroActions>
    </div>
  )
}

export default function ProfileParts() {
  const api = useMessenger()
  // Memoised so that the context value stays the same object between renders; a new one each time
  // would make its consumers render again.
  const withMarks = useMemo(
    () => ({
      ...api,
      // Comes after the spread, or the api's own `starMarks` would win. An id without a record is
      // left out of the answer, so asking for two ids may give one record.
      starMarks: async (ids: string[]) => marks.filter(({ userId }) => ids.includes(userId)),
    }),
    [api],
  )
  return (
    <div className={panel.column}>
      <Tiles />
      <Tiles space />
      <MessengerContext value={withMarks}>
        {marks.map(({ userId }) => (
          <div key={userId} className={panel.row}>
            <Txt variant="title">{userId}</Txt>
            <StarMark userId={userId} handle="somebody" size={20} />
          </div>
        ))}
      </MessengerContext>
    </div>
  )
}
