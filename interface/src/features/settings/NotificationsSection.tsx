/*
 * Offers the rows that have to do with being notified: turning push on, a hint about running in
 * the background where it is needed, and the way to the sounds. Only the first does asynchronous
 * work, and attempt guards it.
 */
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { backgroundHintNeeded, showBackgroundHint } from '@/lib/push/background-hint'
import { readPushPermission } from '@/lib/push/permission'
import { enablePushNotifications, openAppSettings, pushStringsFrom } from '@/lib/push/system'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useAttempt } from '@/ui/kit/useAttempt'
import { LinkRow } from './LinkRow'

export function NotificationsSection() {
  const { settings, common } = useI18n().text
  const { attempt, busy } = useAttempt()
  async function turnOn() {
    // Once permission is blocked, asking again from within the app is of no use, so the system's
    // settings open instead. Returning here also skips the notice below, since nothing has been
    // turned on yet.
    if ((await readPushPermission()) === 'blocked') return openAppSettings()
    await enablePushNotifications(pushStringsFrom(settings))
    // Reached only when enabling didn't throw; a throw goes to attempt, which has the failure
    // texts.
    notice(common.done, settings.notificationsOn)
  }
  const failure = { title: settings.notifications, otherwise: settings.notificationsFailed }
  return (
    <ListGroup>
      <ListRow
        icon="notifications"
        tint={TILE_COLOR.red}
        title={settings.notifications}
        loading={busy !== null}
        onPress={() => void attempt(turnOn, { ...failure, mark: 'push' })}
      />
      {backgroundHintNeeded() && (
        <ListRow
          icon="call"
          tint={TILE_COLOR.green}
          title={settings.backgroundRow}
          onPress={() => showBackgroundHint(settings, common.cancel)}
        />
      )}
      <LinkRow icon="musical-notes" tint={TILE_COLOR.pink} title={settings.sounds} to="/sounds" />
    </ListGroup>
  )
}
