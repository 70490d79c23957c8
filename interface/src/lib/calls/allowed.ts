import { createSetting } from '@/lib/storage/setting'

const allowed = createSetting(
  'velmo.call-e2ee-allowed.v2',
  text => text === '1',
  on => (on ? '1' : '0'),
)

/** Whether the server let this device's last call be encrypted; until it has, no key is made. */
export const callE2EEAllowed = allowed.get
export const rememberCallE2EEAllowed = allowed.set
