import { expect, test } from 'vitest'
import { grants } from './permissions'

const page = 'app://velmo/chat/1'
const player = 'https://player.example/'

test.each([
  { permission: 'media', page, frame: page, mainFrame: true, granted: true },
  { permission: 'notifications', page, frame: page, mainFrame: true, granted: true },
  { permission: 'screen-wake-lock', page, frame: page, mainFrame: true, granted: true },
  { permission: 'screen-wake-lock', page, frame: player, mainFrame: false, granted: false },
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
