/*
 * Shows how much the cache takes up, with a way to clear it, and the zoom of the interface. The
 * cache row measures its own usage and measures again after clearing. The zoom row depends on
 * where the app runs: with a bridge that can zoom it offers fixed steps, with a mouse alone it
 * names the keys, and otherwise it is left out.
 */
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { commandKey } from '@/lib/command-key'
import { desktopBridge } from '@/lib/desktop/desktop'
import { askConfirm, notice } from '@/lib/dialogs'
import { useStore } from '@/lib/store'
import { applyZoom, uiZoom } from '@/lib/zoom'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { ChoiceRow } from './ChoiceRow'
import { clearCache } from './cache'
import { useCacheUsage } from './use-cache-usage'

export function DataSection() {
  return (
    <>
      <CacheRow />
      <Zoom />
    </>
  )
}

function CacheRow() {
  const { settings } = useI18n().text
  const { bytes } = useFormat()
  const { usage, measure } = useCacheUsage()
  // The order matters: the new measurement must follow the clearing, and the notice waits for it,
  // so the row has had its new figure by the time the message appears.
  async function clear() {
    clearCache()
    await measure()
    notice(settings.cacheCleared)
  }
  const ask = () =>
    askConfirm(settings.cacheClear, settings.cacheClearCopy, {
      label: settings.cacheClear,
      onPress: () => void clear(),
    })
  // Until the usage is known the row has neither a figure nor a warning. The figure is the sum of
  // records and files.
  return (
    <ListGroup>
      <ListRow
        icon="trash-bin"
        tint={TILE_COLOR.orange}
        title={settings.cacheTitle}
        titleLines={0}
        chevron={false}
        value={usage ? bytes(usage.records + usage.files) : undefined}
        alert={usage?.nearLimit ? settings.cacheNearLimit : undefined}
        onPress={ask}
      />
    </ListGroup>
  )
}

const ZOOM_STEPS = [100, 110, 125, 150]

const hasMouse = () => matchMedia('(hover: hover) and (pointer: fine)').matches

/** The desktop app zooms itself; a browser has keys for it, and a phone needs none. */
function Zoom() {
  const { text, fill } = useI18n()
  const { zoom: title, zoomLead, zoomOption, zoomBrowser } = text.settings
  const zoom = useStore(uiZoom)
  const row = { icon: 'resize', tint: TILE_COLOR.blue, title } as const
  if (desktopBridge().setZoom) {
    // Also names a stored zoom that is not among the steps: at 130 the row still shows its
    // percentage, while no option in the sheet is selected.
    const nameOf = (percent: number) => fill(zoomOption, { percent })
    // Storing the value updates this row through useStore; applyZoom is called with the same
    // percentage, so both have to stay together.
    const choose = (percent: number) => {
      uiZoom.set(percent)
      applyZoom(percent)
    }
    return (
      <ListGroup>
        <ChoiceRow
          {...row}
          lead={zoomLead}
          value={nameOf(zoom)}
          options={ZOOM_STEPS.map(value => ({ value, label: nameOf(value) }))}
          chosen={zoom}
          onChoose={choose}
        />
      </ListGroup>
    )
  }
  if (!hasMouse()) return null
  const key = commandKey()
  return (
    <ListGroup>
      <ListRow {...row} value={`${key} +`} onPress={() => notice(title, fill(zoomBrowser, { key }))} />
    </ListGroup>
  )
}
