/*
 * Builds the list row that leads to a conversation's join requests. The right over members gates
 * both the count and the row, and the hook gives back `false` in place of a row, which React
 * renders as nothing.
 */
import { useI18n } from '@/i18n/i18n'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { router } from '@/router/router'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useJoinRequestsCount } from './useJoinRequestsCount'

/** A row to those who ask to come in, for whoever decides; false where nobody asks or has to. */
export function useRequestsRow(conversation: ConversationView, needsApproval = false) {
  const { text, fill } = useI18n()
  const { id } = conversation
  const decides = may(conversation, 'members')
  // A hook can't be skipped, so a missing right is passed on as `enabled`, and the count is then
  // 0.
  const waiting = useJoinRequestsCount(id, decides)
  // With approval needed and nobody waiting, the row stands with 0 and no alert.
  return (
    decides &&
    (waiting > 0 || needsApproval) && (
      <ListRow
        icon="person-add"
        tint={TILE_COLOR.orange}
        title={text.about.requests}
        value={waiting}
        alert={waiting ? fill(text.requests.count, { count: waiting }) : undefined}
        onPress={() => router.push({ pathname: '/requests/[id]', params: { id } })}
      />
    )
  )
}
