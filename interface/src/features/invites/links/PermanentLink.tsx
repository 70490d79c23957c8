/*
 * Puts the primary link of a conversation on a screen with rows to share, copy, scan or reset it,
 * a switch for joining by request and a way to the list of all links. `usePrimaryInvite` supplies
 * the link and carries out the switch and the reset, so the rows show whatever it holds at the
 * time. The QR sheet is the only state kept here.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { shortLink } from '@/lib/links/invite'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { router } from '@/router/router'
import { JoinByRequest } from '@/ui/conversation/JoinByRequest'
import { usePrimaryInvite } from '@/ui/conversation/useInvites'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { InviteQr } from './InviteQr'
import { useInviteActions } from './useInviteActions'

export function PermanentLink({ conversation: { id, title } }: { conversation: ConversationView }) {
  const { invite, joinLinks, common } = useI18n().text
  const { primary, busy, toggleApproval, reset } = usePrimaryInvite(id, true)
  const { copy, share } = useInviteActions()
  const [scanned, scan] = useState<string>()
  // Stays below the hooks, which have to run in the same order on each render. Without a primary
  // link the whole block is absent, with neither a loading sign nor an error.
  if (!primary) return null
  const { url, needsApproval } = primary
  // The dangerous button of the dialog. `reset` runs from here alone, so a tap on the row by
  // itself changes nothing.
  const confirm = { label: joinLinks.reset, danger: true, onPress: () => void reset() }
  return (
    <>
      <ListGroup header={joinLinks.primary}>
        <ListRow
          icon="share"
          tint={TILE_COLOR.green}
          title={invite.share}
          chevron={false}
          onPress={() => void share(url)}
        />
        <ListRow
          icon="link"
          tint={TILE_COLOR.blue}
          title={invite.copy}
          subtitle={shortLink(url)}
          subtitleLines={2}
          chevron={false}
          onPress={() => copy(url)}
        />
        <ListRow
          icon="qr-code"
          tint={TILE_COLOR.gray}
          title={joinLinks.qr}
          chevron={false}
          onPress={() => scan(url)}
        />
      </ListGroup>
      <JoinByRequest on={needsApproval} onChange={() => void toggleApproval()} />
      <ListGroup>
        <ListRow
          icon="link"
          tint={TILE_COLOR.teal}
          title={joinLinks.title}
          onPress={() => router.push({ pathname: '/invites/[id]', params: { id } })}
        />
        <ListRow
          danger
          chevron={false}
          title={joinLinks.reset}
          loading={busy === 'reset'}
          onPress={() => askConfirm(joinLinks.reset, joinLinks.resetAsk, confirm, common.cancel)}
        />
      </ListGroup>
      <InviteQr url={scanned} title={title} onClose={() => scan(undefined)} />
    </>
  )
}
