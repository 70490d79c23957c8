import { useLayoutEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { Profile } from '@/lib/messenger/records/person'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { AvatarColor, NameColor } from './Colors'
import { canHaveName, createDraft, type DraftStore, isChanged, isTouched } from './draft'
import { About, Name, VelmoId } from './Fields'
import { Hero } from './Hero'
import { Links } from './Links'
import { Orbits } from './Orbits'
import { Pictures, usePictures } from './Pictures'
import { useSave } from './useSave'

export function ProfileScreen() {
  const { loading, profile } = useAuth()
  const { text } = useI18n()
  // The key ties the editor to the account: with another profile id it is mounted anew, and the
  // draft of the former one is gone.
  if (profile) return <Editor key={profile.id} profile={profile} />
  return (
    <Screen title={text.profile.title} close={text.group.close}>
      {loading && <Loading />}
    </Screen>
  )
}

/** Each part hears only of what it shows, so that typing draws the field and little else. */
function Editor({ profile }: { profile: Profile }) {
  const { text } = useI18n()
  // The initializer runs once per mount. Later versions of the profile don't make a new draft,
  // which would lose what was typed, but go through follow.
  const [draft] = useState(() => createDraft(profile))
  // A layout effect runs before the browser paints, so fields nobody touched don't flash their old
  // value.
  useLayoutEffect(() => draft.follow(profile), [draft, profile])
  // Called here because Hero and Pictures need the same state: what one opens, the other draws.
  const pictures = usePictures(profile)
  const given = { draft, profile }
  return (
    <Screen title={text.profile.title} narrow close={text.group.close} foot={<Save {...given} />}>
      <Hero {...given} pictures={pictures} />
      <Pictures {...pictures} />
      <Orbits profile={profile} />
      <AvatarColor draft={draft} />
      <NameColor {...given} />
      <Links draft={draft} />
      <Name draft={draft} />
      <VelmoId draft={draft} />
      <About draft={draft} />
      <ListGroup>
        <ListRow
          icon="ribbon"
          tint={TILE_COLOR.orange}
          title={text.badges.title}
          onPress={() => router.push('/badge')}
        />
      </ListGroup>
    </Screen>
  )
}

function Save({ draft, profile }: { draft: DraftStore; profile: Profile }) {
  const { common } = useI18n().text
  const { save, saving } = useSave(draft, profile)
  // Uses isTouched, since a profile without a colour already counts as changed when nobody has
  // typed: the draft fills in the first avatar colour. Leaving then asks nothing, though saving is
  // possible.
  useUnsaved(useStore(draft, now => isTouched(now, profile)) && !saving)
  // A link still standing in its field counts as a change too, so it can be saved without being
  // added first.
  const ready = useStore(draft, now => canHaveName(now) && isChanged(now, profile))
  return (
    <PrimaryButton
      icon="checkmark"
      label={common.save}
      disabled={!ready}
      loading={saving}
      onPress={() => void save()}
    />
  )
}
