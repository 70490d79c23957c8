/*
 * Lists the accounts kept on this device and lets the person switch to another or add one, up to
 * `MAX_ACCOUNTS`. Both ways out pass through `leave`, which looks for calls first and asks before
 * it ends them. The switch or the addition itself runs inside `attempt`, with a text for the case
 * that it fails.
 */
import { useI18n } from '@/i18n/i18n'
import { MAX_ACCOUNTS } from '@/lib/accounts/saved'
import { backendClient } from '@/lib/backend/client'
import { askConfirm } from '@/lib/dialogs'
import { addAccount, switchAccount } from '@/providers/auth/accounts'
import { useAuth } from '@/providers/auth/auth'
import { hangUpAll, heldCalls, isBusyElsewhere } from '@/providers/messenger/held-calls'
import { activeCall } from '@/providers/messenger/shown-call'
import { Avatar } from '@/ui/kit/Avatar'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useAttempt } from '@/ui/kit/useAttempt'

/** The accounts of this device, with the way to another one. Nothing in the demo, which has one person. */
export function SavedAccounts() {
  const { auth, calls } = useI18n().text
  // `switchingTo` is null or the id of the account being opened. While it is set, every row is
  // disabled and the one with that id shows that it is loading.
  const { profile, accounts, switchingTo } = useAuth()
  const { attempt } = useAttempt()
  // Stands below the hooks, so that they run in the same order on each render.
  if (!backendClient) return null
  /** No call outlives the account, nor one in another tab. */
  async function leave(go: () => Promise<unknown>, otherwise: string) {
    const leaveNow = () => void attempt(go, { otherwise })
    // The local checks come first; the other tabs are asked only if this one has neither an active
    // nor a held call.
    if (!activeCall() && !heldCalls.get().length && !(await isBusyElsewhere())) return leaveNow()
    const end = () => {
      // Hangs up before the account changes, and only once the person has confirmed.
      hangUpAll()
      leaveNow()
    }
    askConfirm(calls.ongoing, '', { label: calls.hangUp, danger: true, onPress: end })
  }
  return (
    <ListGroup>
      {accounts.map(({ id, displayName, velmoId, avatarColor, avatarUrl }) => {
        // Without a profile the comparison is with undefined, so no row counts as the current one.
        // The current row has no press handler.
        const here = id === profile?.id
        return (
          <ListRow
            key={id}
            left={
              <ListAvatar size={36}>
                <Avatar
                  label={[...displayName][0]?.toUpperCase() ?? '?'}
                  color={avatarColor}
                  url={avatarUrl}
                  size={36}
                />
              </ListAvatar>
            }
            title={displayName}
            subtitle={here ? auth.accountCurrent : `@${velmoId}`}
            checked={here || undefined}
            chevron={false}
            loading={switchingTo === id}
            disabled={switchingTo !== null}
            onPress={here ? undefined : () => leave(() => switchAccount(id), auth.accountSwitchFailed)}
          />
        )
      })}
      {accounts.length < MAX_ACCOUNTS && (
        <ListRow
          icon="person-add"
          tint={TILE_COLOR.teal}
          title={auth.accountAdd}
          disabled={switchingTo !== null}
          onPress={() => leave(addAccount, auth.accountsFull)}
        />
      )}
    </ListGroup>
  )
}
