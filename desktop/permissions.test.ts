import { expect, test } from 'vitest'
import { control } from './host/control'
import { standIn } from './host/electron'
import { allowMedia, grants } from './permissions'
import { openShell } from './test-shell'

const page = 'app://velmo/chat/1'
const player = 'https://player.example/'

// `page` is the address of the whole window and `frame` the one that asks. Full screen alone is
// open to a foreign frame, and even then the page around it must be ours.
test.each([
  { permission: 'media', page, frame: page, mainFrame: true, granted: true },
  { permission: 'notifications', page, frame: page, mainFrame: true, granted: true },
  { permission: 'screen-wake-lock', page, frame: page, mainFrame: true, granted: true },
  { permission: 'screen-wake-lock', page, frame: player, mainFrame: false, granted: false },
  { permission: 'persistent-storage', page, frame: page, mainFrame: true, granted: true },
  { permission: 'persistent-storage', page, frame: player, mainFrame: false, granted: false },
  { permission: 'media', page, frame: player, mainFrame: false, granted: false },
  { permission: 'media', page, frame: page, mainFrame: false, granted: false },
  { permission: 'fullscreen', page, frame: player, mainFrame: false, granted: true },
  { permission: 'fullscreen', page: player, frame: player, mainFrame: true, granted: false },
  { permission: 'media', page: 'app://velmox/', frame: 'app://velmox/', mainFrame: true, granted: false },
  { permission: 'geolocation', page, frame: page, mainFrame: true, granted: false },
  { permission: 'clipboard-read', page, frame: page, mainFrame: true, granted: false },
])('$permission for $frame (main frame: $mainFrame) in $page: $granted', ({ granted, ...asker }) =>
  expect(grants(asker)).toBe(granted),
)

test('macOS asks the person once for each device, and the page knows whether it will', async () => {
  allowMedia(openShell('darwin'))
  const { permissionRequest, permissionCheck } = standIn.session.defaultSession
  const ask = (...mediaTypes: string[]) => {
    const details = { isMainFrame: true, requestingUrl: page, mediaTypes }
    return new Promise(answer =>
      permissionRequest!({ getURL: () => page } as never, 'media', answer, details as never),
    )
  }
  // `isMainFrame` is left out here, and the check handler takes anything but `false` for the main
  // frame.
  const known = (mediaType: string) => permissionCheck!(null, 'media' as never, page, { mediaType } as never)
  control.allows = device => device === 'camera'
  expect(known('video')).toBe(false)
  // The second request asks for the microphone first, is refused and never gets to the camera. The
  // order of these calls matters for the list below.
  expect([await ask('video'), await ask('audio', 'video'), await ask('video')]).toEqual([true, false, true])
  // The first and the third request both ask for the camera, yet it is listed once.
  expect(control.askedFor).toEqual(['camera', 'microphone'])
  // For an unknown device there is no status to look up, so the check passes.
  expect([known('video'), known('audio'), known('unknown')]).toEqual([true, false, true])
})
