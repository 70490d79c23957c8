/*
 * Gathers sign-in methods, protection of this device, the choices about who sees or reaches one,
 * and account deletion. The first two groups mostly lead to other screens, while the third changes
 * settings in place. Those changes go out through useServerChoice, and the values shown come back
 * from the profile or, for group invites, from a followed value.
 */
import { useI18n } from '@/i18n/i18n'
import { useAppLock } from '@/lib/lock/lock'
import { useAuth } from '@/providers/auth/auth'
import { useFollowed } from '@/providers/messenger/followed'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useServerChoice } from '@/ui/kit/server-choice'
import { ChoiceRow } from './ChoiceRow'
import { groupInvites, knownInviters, sendReadReceipts, showLastSeen, whoCanMessage } from './choices'
import { DeleteAccount } from './DeleteAccount'
import { LinkRow } from './LinkRow'
import { useRecoveryMissing } from './use-recovery'

export function PrivacySection() {
  return (
    <>
      <SignIn />
      <ThisDevice />
      <WhoSees />
      <DeleteAccount />
    </>
  )
}

function SignIn() {
  const { settings, passkeys, password, auth } = useI18n().text
  // The hub's privacy row raises its alert from the same hook, so whoever follows that alert finds
  // it again here, on the row that leads to the recovery screen.
  const recoveryMissing = useRecoveryMissing()
  return (
    <ListGroup header={settings.groupSignIn}>
      <LinkRow icon="key" tint={TILE_COLOR.yellow} title={passkeys.title} to="/passkeys" />
      <LinkRow icon="lock-closed" tint={TILE_COLOR.blue} title={password.row} to="/password" />
      <LinkRow
        icon="medkit"
        tint={TILE_COLOR.red}
        title={auth.recoveryTitle}
        alert={recoveryMissing ? settings.recoveryMissing : undefined}
        to="/recovery"
      />
    </ListGroup>
  )
}

function ThisDevice() {
  const { settings, passcode, privacy } = useI18n().text
  // Only read here, to show on or off beside the row; changing it is left to the passcode screen.
  const { enabled } = useAppLock()
  return (
    <ListGroup header={settings.groupDevice}>
      <LinkRow
        icon="keypad"
        tint={TILE_COLOR.gray}
        title={settings.appLock}
        value={enabled ? passcode.on : passcode.off}
        to="/passcode"
      />
      <LinkRow icon="phone-portrait" tint={TILE_COLOR.indigo} title={privacy.devices} to="/devices" />
    </ListGroup>
  )
}

/**
 * Missing answers are read as the open setting. Both toggles compare with !== false, so an absent
 * profile or an undefined field shows as on, and whoCanMessage falls back to 'everyone'. Switching
 * to a plain truth test would show them as off while the profile loads.
 */
function WhoSees() {
  const { settings, privacy, common } = useI18n().text
  const { profile } = useAuth()
  const words = { otherwise: privacy.privacyFailed }
  // For this choice and the next two just choose is used; what the rows show is taken from the
  // profile.
  const lastSeen = useServerChoice(showLastSeen, words)
  const receipts = useServerChoice(sendReadReceipts, words)
  const writers = useServerChoice(whoCanMessage, words)
  // Here the wished value is shown ahead of the known one. If 'contacts' is known and 'everyone'
  // is wished, the row shows 'everyone', and it goes back to the known value once wished is empty.
  const inviters = useServerChoice(groupInvites, { title: privacy.failed, otherwise: common.retry })
  // Turns null into undefined, so with neither a wish nor a known value the row has no option
  // chosen, rather than a guessed one.
  const invitersNow = useFollowed(knownInviters).value ?? undefined
  return (
    <ListGroup header={settings.groupWhoSees} footer={privacy.privacyShort}>
      <ListRow
        icon="eye"
        tint={TILE_COLOR.teal}
        title={privacy.lastSeen}
        toggle={{ value: profile?.showLastSeen !== false, onChange: lastSeen.choose }}
      />
      <ListRow
        icon="checkmark-done"
        tint={TILE_COLOR.green}
        title={privacy.readReceipts}
        toggle={{ value: profile?.sendReadReceipts !== false, onChange: receipts.choose }}
      />
      <ChoiceRow
        icon="chatbubble-ellipses"
        tint={TILE_COLOR.blue}
        title={privacy.whoWrites}
        lead={privacy.whoWritesCopy}
        options={[
          { value: 'everyone', label: privacy.whoWritesEveryone },
          { value: 'known', label: privacy.whoWritesKnown },
        ]}
        chosen={profile?.whoCanMessage ?? 'everyone'}
        onChoose={writers.choose}
      />
      <ChoiceRow
        icon="person-add"
        tint={TILE_COLOR.orange}
        title={privacy.groupInvites}
        lead={privacy.groupInvitesLead}
        options={[
          { value: 'contacts', label: privacy.groupInvitesContacts },
          { value: 'everyone', label: privacy.groupInvitesEveryone },
        ]}
        chosen={inviters.wished ?? invitersNow}
        onChoose={inviters.choose}
      />
      <LinkRow icon="hand-left" tint={TILE_COLOR.red} title={privacy.blocked} to="/blocked" />
    </ListGroup>
  )
}
