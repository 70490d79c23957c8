/*
 * Lets one pick an orbit for the avatar and saves it without a button. useOrbit lays the choice
 * just made over what the profile holds, useRewards asks how many people were invited and what was
 * granted, and the picker gets both. Pressing a locked orbit leads to the question whether to
 * invite friends.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { Profile } from '@/lib/messenger/records/person'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { useServerChoice } from '@/ui/kit/server-choice'
import { OrbitPicker } from '@/ui/orbits/OrbitPicker'
import { savedAtOnce } from './take-over'

/**
 * Made once for the module, so that every component calling useOrbit shares the same choice.
 */
const choice = savedAtOnce('decoration')

/** The orbit that I wear, or have just chosen. */
export function useOrbit({ decoration = null }: Profile) {
  // The default applies to undefined alone. A wish of null, no orbit, stays null and isn't
  // replaced by the one in the profile.
  const { wished = decoration, choose } = useServerChoice(choice, {})
  return { orbit: wished, choose }
}

/** What I earned by inviting people; as long as nobody knows, nothing. */
function useRewards() {
  const api = useMessenger()
  const [count, setCount] = useState(0)
  const [granted, setGranted] = useState<readonly string[]>([])
  useEffect(() => whenAnswered(api.inviteCount(), setCount), [api])
  useEffect(() => whenAnswered(api.orbitGrants(), setGranted), [api])
  return { count, granted }
}

export function Orbits({ profile }: { profile: Profile }) {
  const { text, fill } = useI18n()
  const texts = text.profile
  const { orbit, choose } = useOrbit(profile)
  const { count, granted } = useRewards()

  // The picker calls this with the number of invitations an orbit takes; the text sets it beside
  // the count reached so far.
  const askForFriends = (need: number) =>
    askConfirm(texts.orbitReward, fill(texts.orbitLocked, { need, count }), {
      label: texts.orbitInvite,
      onPress: () => router.push('/invite'),
    })
  return (
    <ListGroup header={texts.orbit} footer={`${texts.orbitCopy} ${fill(texts.orbitRewardCopy, { count })}`}>
      <OrbitPicker
        value={orbit}
        onChange={next => {
          // Picking the orbit already worn sends nothing and gives no tap.
          if (next === orbit) return
          haptics.tap()
          choose(next)
        }}
        label={texts.orbit}
        noneLabel={texts.orbitNone}
        rewards={{ count, granted, onLocked: askForFriends }}
      />
    </ListGroup>
  )
}
