/** The whole text of the messages that the server writes when somebody took a screenshot … */
export const SCREENSHOT_BODY = '📸'
/** … and when the chat's content is protected from now on, or no longer. */
export const LOCK_ON_BODY = '🔒'
export const LOCK_OFF_BODY = '🔓'

const previews = new Map([
  [SCREENSHOT_BODY, 'screenshotPreview'],
  [LOCK_ON_BODY, 'lockOnPreview'],
  [LOCK_OFF_BODY, 'lockOffPreview'],
] as const)

/** The dictionary's word (in `vanish`) for such a message in one line; none for other system messages. */
export const noticePreview = (body: string) => previews.get(body as typeof SCREENSHOT_BODY)
