import { desktopBridge } from '@/lib/desktop/desktop'
import { createSetting } from '@/lib/storage/setting'

const isZoom = (percent: number) => Number.isInteger(percent) && percent >= 25 && percent <= 500

/** The interface's size in percent. */
export const uiZoom = createSetting('velmo.ui.zoom', text => {
  const percent = text ? Number(text) : 100
  return isZoom(percent) ? percent : 100
})

/** Only the desktop shell can zoom; a browser has its own. */
export function applyZoom(percent = uiZoom.get()) {
  desktopBridge()
    .setZoom?.(percent / 100)
    .catch(() => {})
}

// The shell's own menu has zoomed already.
desktopBridge().onZoomChanged?.(factor => {
  const percent = Math.round(100 * factor)
  if (isZoom(percent)) uiZoom.set(percent)
})
