import { AvatarDots, StarMark } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import type { Profile } from '@/lib/messenger/records/person'
import { useStore } from '@/lib/store'
import { router } from '@/router/router'
import { StatusBadge } from '@/ui/badges/StatusBadge'
import { Avatar } from '@/ui/kit/Avatar'
import { AvatarVideo } from '@/ui/kit/AvatarVideo'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { type DraftStore, isChanged } from './draft'
import type { PicturesOf } from './Pictures'
import css from './profile.module.css'
import { useStatus } from './status/useStatus'

type Props = { draft: DraftStore; profile: Profile; pictures: PicturesOf }

/** Who I am, as it is being typed. */
export function Hero({ draft, profile, pictures }: Props) {
  const { text } = useI18n()
  const texts = text.profile
  const { id, velmoId } = profile
  const badge = useStatus().value?.badge

  function seeAsOthers() {
    if (isChanged(draft.get(), profile)) notice(texts.viewAsOthers, texts.viewAsOthersSave)
    else router.push({ pathname: '/person/[id]', params: { id } })
  }
  return (
    <div className={css.hero}>
      <Picture draft={draft} url={profile.avatarUrl} pictures={pictures} />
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

const TypedName = ({ draft }: { draft: DraftStore }) => {
  const { noName } = useI18n().text.profile
  return useStore(draft, ({ name }) => name || noName)
}

const SIZE = 96

type PictureProps = { draft: DraftStore; url?: string; pictures: PicturesOf }

function Picture({ draft, url, pictures: { items, busy, ask } }: PictureProps) {
  const { setPhoto } = useI18n().text.profile
  const letter = useStore(draft, ({ name }) => ([...name.trim()][0] ?? 'V').toUpperCase())
  const color = useStore(draft, now => now.avatarColor)
  const [first] = items
  const video = first?.main && first.videoUrl
  return (
    <Pressable className={css.picture} accessibilityLabel={setPhoto} onPress={() => ask(true)}>
      <span className={css.shape}>
        <Avatar label={letter} color={color} url={url} size={SIZE} />
        {video && <AvatarVideo uri={video} />}
      </span>
      <span className={css.camera}>
        <Icon name={busy ? 'hourglass' : 'camera'} size={16} />
      </span>
    </Pressable>
  )
}
