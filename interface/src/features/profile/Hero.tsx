/*
 * Draws the head of the profile editor, with picture, name, badge, handle and a link to one's own
 * page. The name, the letter and the avatar colour follow the draft as it is typed, while the
 * handle and the picture's address come from the profile passed in. The link therefore opens the
 * page only when draft and profile agree. Pressing the picture hands over to `pictures.ask`.
 */
import { AvatarDots, StarMark } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import type { Profile } from '@/lib/messenger/records/person'
import { useStore } from '@/lib/store'
import { router } from '@/router/router'
import { StatusBadge } from '@/ui/badges/StatusBadge'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { AvatarDecor } from '@/ui/orbits/AvatarDecor'
import { type DraftStore, isChanged } from './draft'
import { useOrbit } from './Orbits'
import type { PicturesOf } from './Pictures'
import css from './profile.module.css'
import { useStatus } from './status/useStatus'

type Props = { draft: DraftStore; profile: Profile; pictures: PicturesOf }

/** Who I am, as it is being typed. */
export function Hero({ draft, profile, pictures }: Props) {
  const { text } = useI18n()
  const texts = text.profile
  const { id, velmoId } = profile
  // Undefined until the status has a value, and the badge is then simply left out.
  const badge = useStatus().value?.badge

  // Compares the draft at the moment of the press. With changes pending it shows a notice instead
  // of the page, which wouldn't match what has been typed.
  function seeAsOthers() {
    if (isChanged(draft.get(), profile)) notice(texts.viewAsOthers, texts.viewAsOthersSave)
    else router.push({ pathname: '/person/[id]', params: { id } })
  }
  return (
    <div className={css.hero}>
      <Picture draft={draft} profile={profile} pictures={pictures} />
      <AvatarDots count={pictures.items.length} />
      <div className={css.name}>
        <Txt variant="title" numberOfLines={2}>
          <TypedName draft={draft} />
        </Txt>
        <StarMark userId={id} handle={velmoId} />
      </div>
      {badge && <StatusBadge code={badge} />}
      <Txt tone="muted">{`@${velmoId}`}</Txt>
      <Pressable className={css.others} hitSlop={8} onPress={seeAsOthers}>
        {texts.viewAsOthers}
      </Pressable>
    </div>
  )
}

/**
 * Falls back to `noName` only for an empty string; the name is shown untrimmed.
 */
const TypedName = ({ draft }: { draft: DraftStore }) => {
  const { noName } = useI18n().text.profile
  return useStore(draft, ({ name }) => name || noName)
}

const SIZE = 96

function Picture({ draft, profile, pictures: { items, busy, ask } }: Props) {
  const { setPhoto } = useI18n().text.profile
  // Spreading splits by code points, so an emoji at the start isn't cut in half as `name[0]` would
  // do. " ann" gives "A", and an empty or blank name gives "V".
  const letter = useStore(draft, ({ name }) => ([...name.trim()][0] ?? 'V').toUpperCase())
  const color = useStore(draft, now => now.avatarColor)
  const { orbit } = useOrbit(profile)
  // Undefined when there are no pictures. Its video plays only if this first one is also marked
  // `main`; otherwise null is passed and the still picture or the letter remains.
  const [first] = items
  return (
    <Pressable className={css.picture} accessibilityLabel={setPhoto} onPress={() => ask(true)}>
      <AvatarDecor
        label={letter}
        color={color}
        url={profile.avatarUrl}
        size={SIZE}
        decoration={orbit}
        video={first?.main ? first.videoUrl : null}
      />
      <span className={css.camera}>
        <Icon name={busy ? 'hourglass' : 'camera'} size={16} />
      </span>
    </Pressable>
  )
}
