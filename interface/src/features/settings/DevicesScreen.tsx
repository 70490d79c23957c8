/*
 * Lists the devices on which the account is open and ends the access of one of them or of all
 * others. The screen, its rows and the button for the others work on one followed list, so a
 * device that was ended leaves it for all three. Devices unused for long are folded behind a row
 * of their own. Ending all others also compares the number of passkeys before and after, and
 * passes both on if the screen is still being read.
 */
import { useState } from 'react'
import { tellPasskeysRemoved } from '@/features/account/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askOnReturn } from '@/lib/ask-on-return'
import { askConfirm } from '@/lib/dialogs'
import type { Device } from '@/lib/messenger/areas/account'
import { passkeyCount } from '@/lib/passkeys/passkeys'
import { ownPushTokens } from '@/lib/push/push'
import { serverNow } from '@/lib/server-time'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { useStillHere } from '@/router/router'
import type { IconName } from '@/ui/kit/glyphs'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { ComingRows } from './ComingRows'
import { LoadFailed } from './LoadFailed'

const ABSENCE_MS = 60_000

const followed = createFollowed<Device[]>({
  ask: api => api.listDevices(),
  // Not by the clock: whichever was used last comes first, and another one would be ended than the one aimed at.
  listen: (_api, _key, changed) => [askOnReturn(changed, ABSENCE_MS)],
  rests: true,
})

/**
 * Thirty days in milliseconds. A device last seen 31 days ago is stale, one seen exactly 30 days
 * ago is not yet, and the current device is never stale.
 */
const MONTH_MS = 30 * 24 * 3_600_000

/** Not used for so long that it would only hide the others. A time that can't be read says nothing. */
export const isStale = ({ current, seenAt }: Device, now = serverNow()) =>
  !current && now - new Date(seenAt).getTime() > MONTH_MS

const icons = {
  android: 'phone-portrait',
  iphone: 'phone-portrait',
  ipad: 'tablet-portrait',
  mac: 'desktop',
  windows: 'desktop',
  linux: 'desktop',
  desktop: 'desktop',
  web: 'globe',
  unknown: 'help-circle',
} satisfies Record<string, IconName>

/**
 * Looks only at the table's own keys: a name such as "constructor", which each object inherits,
 * becomes "unknown" too and can't fetch something that is no icon.
 */
const kindOf = ({ device }: Device) =>
  Object.hasOwn(icons, device) ? (device as keyof typeof icons) : 'unknown'

/** Where the account is open, and the way to end it there. */
export function DevicesScreen() {
  const { text, fill } = useI18n()
  const { privacy } = text
  const { value, error, loading, reload } = useFollowed(followed)
  // Taken here and not in EndOthers, which is unmounted as soon as no other device is left and so
  // could not answer for the screen afterwards.
  const stillHere = useStillHere()
  const [showsOld, setShowsOld] = useState(false)
  // No list yet and an empty list look the same from here on, so the row for "empty" also checks
  // that there is no error.
  const devices = value ?? []
  const old = devices.filter(device => isStale(device))
  // With five devices of which two are stale, three rows show and the row below them counts 2; a
  // tap shows all five. EndOthers goes by the full list, so it appears even when the others are
  // all folded away, and it ends those as well.
  const shown = showsOld ? devices : devices.filter(device => !old.includes(device))
  return (
    <Screen title={privacy.devices} narrow>
      {loading ? (
        <Loading />
      ) : (
        <ComingRows>
          <ListGroup footer={privacy.devicesCopy}>
            {error !== null && (
              <LoadFailed title={privacy.devicesLoadFailed} error={error} onRetry={reload} />
            )}
            {shown.map(device => (
              <DeviceRow key={device.id} device={device} />
            ))}
            {old.length > 0 && (
              <ListRow
                icon={showsOld ? 'chevron-up' : 'time'}
                tint={TILE_COLOR.gray}
                title={showsOld ? privacy.devicesOldHide : fill(privacy.devicesOld, { count: old.length })}
                titleLines={2}
                chevron={false}
                onPress={() => setShowsOld(!showsOld)}
              />
            )}
            {devices.length === 0 && error === null && (
              <ListRow icon="phone-portrait" tint={TILE_COLOR.green} title={privacy.devicesEmpty} />
            )}
          </ListGroup>
          {devices.some(({ current }) => !current) && <EndOthers stillHere={stillHere} />}
        </ComingRows>
      )}
    </Screen>
  )
}

function DeviceRow({ device }: { device: Device }) {
  const { privacy } = useI18n().text
  const { timeIn } = useFormat()
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const { id, current, seenAt } = device
  const kind = kindOf(device)
  // Ends one device by its id and takes the same id out of the shared list, which removes this
  // row.
  const end = () =>
    attempt(
      () =>
        followed('').change(api, {
          request: () => api.revokeDevice(id),
          accept: devices => devices.filter(each => each.id !== id),
        }),
      { otherwise: privacy.devicesFailed, mark: id },
    )
  const ask = () =>
    askConfirm(privacy.deviceRevokeAsk, privacy.deviceRevokeCopy, {
      label: privacy.deviceRevoke,
      danger: true,
      onPress: () => void end(),
    })
  const row = { icon: icons[kind], title: privacy.deviceNames[kind], titleLines: 2 }
  // The current device gets no onPress and so can't be ended from its own row.
  if (current) return <ListRow {...row} tint={TILE_COLOR.green} subtitle={privacy.deviceCurrent} />
  return (
    <ListRow
      {...row}
      tint={TILE_COLOR.gray}
      subtitle={timeIn(privacy.deviceSeen, { when: seenAt })}
      subtitleLines={2}
      value={privacy.deviceRevoke}
      chevron={false}
      loading={busy !== null}
      onPress={ask}
    />
  )
}

/** It is gone with the last other device, and has more to tell then: the screen knows whether somebody reads it. */
function EndOthers({ stillHere }: { stillHere: () => boolean }) {
  const { privacy } = useI18n().text
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  // The passkeys must be counted before the devices are ended, as the old number can't be had
  // afterwards. If that first count fails, nothing is ended, because the error leaves this
  // function before the request.
  async function end() {
    const keysBefore = api.mode === 'online' ? await passkeyCount() : null
    await followed('').change(api, {
      // The push tokens are fetched first and go along with the request, which is sent only once
      // they are there.
      request: async () => api.revokeOtherDevices(await ownPushTokens()),
      accept: devices => devices.filter(({ current }) => current),
    })
    // Counts again only if there were passkeys before. From 1 to 0 the pair passed on is 1 and 0;
    // with none before, or when not online, the second number stays null.
    const keysAfter = keysBefore ? await passkeyCount() : null
    // Asked only now, since somebody may have left the screen during the awaits above.
    if (stillHere()) await tellPasskeysRemoved(keysBefore, keysAfter)
  }
  const ask = () =>
    askConfirm(privacy.devicesRevokeOthersAsk, privacy.devicesRevokeOthersCopy, {
      label: privacy.devicesRevokeOthers,
      danger: true,
      // The whole of end runs inside attempt, so busy also covers the counting, and a failure in
      // any step is reported through the same text.
      onPress: () => void attempt(end, { otherwise: privacy.devicesFailed, mark: 'all' }),
    })
  return (
    <ListGroup>
      <ListRow
        icon="log-out"
        tint={TILE_COLOR.red}
        danger
        title={privacy.devicesRevokeOthers}
        titleLines={0}
        chevron={false}
        loading={busy !== null}
        onPress={ask}
      />
    </ListGroup>
  )
}
