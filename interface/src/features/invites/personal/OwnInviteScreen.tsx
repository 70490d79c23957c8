import { SpaceBackdrop } from '@/features/people/entry'
import { useI18n } from '@/i18n/i18n'
import { useAvatarPhoto } from '@/lib/avatar-trouble'
import { inviteLink, shortLink } from '@/lib/links/invite'
import { findOrbit, ORBITS, type OrbitDecoration } from '@/lib/orbits/orbits'
import { copyLink } from '@/lib/share-sheet'
import { useAuth } from '@/providers/auth/auth'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { VelmoMark } from '@/ui/brand/VelmoMark'
import { shareInvite } from '@/ui/chat-list/share-invite'
import { Icon } from '@/ui/kit/Icon'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { SPACE_INK, TILE_COLOR } from '@/ui/kit/list-metrics'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { QrCode } from '@/ui/kit/QrCode'
import { Screen } from '@/ui/kit/Screen'
import { Txt } from '@/ui/kit/Txt'
import { Orbit } from '@/ui/orbits/Orbit'
import css from './personal.module.css'

const counts = createFollowed<number>({ ask: api => api.inviteCount() })

const LOGO = 46

/** One's own link, to be sent or scanned. */
export function OwnInviteScreen() {
  const { text, fill } = useI18n()
  const { invite, profile: texts } = text
  const { profile } = useAuth()
  // Reads as 0 until the count has arrived, so the footer never waits for it.
  const count = useFollowed(counts).value ?? 0
  // Empty while there is no profile. The QR code and the copy row's subtitle test the handle
  // before they use the link, so neither shows a link that leads to nobody.
  const handle = profile?.velmoId ?? ''
  const link = inviteLink(handle)
  const worn = findOrbit(profile?.decoration)
  return (
    <Screen
      narrow
      title={invite.title}
      {...(worn && { tint: SPACE_INK.text, backdrop: <SpaceBackdrop decoration={worn.id} /> })}
    >
      <div className={`${css.hero} ${worn ? css.space : ''}`}>
        <Txt className={css.lead} tone="muted">
          {invite.lead}
        </Txt>
        <Code link={handle && link} orbit={worn ?? ORBITS[0]!} url={profile?.avatarUrl} />
        <Pressable
          className={css.handle}
          accessibilityLabel={`${invite.copyId}: @${handle}`}
          onPress={() => void copyLink(`@${handle}`, invite.copiedId)}
        >
          <Txt variant="title" numberOfLines={1}>
            @{handle}
          </Txt>
          <Icon name="copy-outline" size={20} />
        </Pressable>
      </div>
      <ListGroup
        tone={worn ? 'space' : 'default'}
        footer={`${invite.note}\n\n${fill(texts.orbitRewardCopy, { count })}`}
      >
        <ListRow
          icon="share"
          tint={TILE_COLOR.green}
          title={invite.share}
          chevron={false}
          onPress={() => void shareInvite(handle, text, fill)}
        />
        <ListRow
          icon="link"
          tint={TILE_COLOR.blue}
          title={invite.copy}
          subtitle={handle && shortLink(link)}
          chevron={false}
          onPress={() => void copyLink(link, invite.copied)}
        />
      </ListGroup>
    </Screen>
  )
}

/**
 * An empty link means that the handle isn't known yet.
 */
type CodeProps = { link: string; orbit: OrbitDecoration; url?: string }

/**
 * Without a link the orbit is still drawn at its full size, only with nothing inside, so the
 * screen doesn't jump when the code appears.
 */
function Code({ link, orbit, url }: CodeProps) {
  // The picture is mounted while still pending, because its onLoad has to fire, and until then the
  // mark is rendered along with it. With no photo at all the mark stays alone.
  const { photo, pending, onLoad, onError } = useAvatarPhoto(url)
  return (
    <Orbit orbit={orbit} size={320} planet={30}>
      {link && (
        <QrCode text={link} size={168}>
          <span className={css.logo} style={{ width: LOGO, height: LOGO }}>
            {(!photo || pending) && <VelmoMark size={LOGO} />}
            {photo && <Picture src={photo} onLoad={onLoad} onError={onError} />}
          </span>
        </QrCode>
      )}
    </Orbit>
  )
}
