import { desktopBridge } from '@/lib/desktop/desktop'
import { createSetting } from '@/lib/storage/setting'

/** The interface's size in percent. */
export const uiZoom = createSetting('velmo.ui.zoom', text => {
  const percent = text ? Number(text) : 100
  return Number.isInteger(percent) && percent >= 25 && percent <= 500 ? percent : 100
})

/** Only the desktop shell can zoom; a browser has its own. */
export function applyZoom(percent = uiZoom.get()) {
  desktopBridge()
    .setZoom?.(percent / 100)
    .catch(() => {})
}
