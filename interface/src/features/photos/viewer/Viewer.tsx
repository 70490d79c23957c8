/*
 * Shows an album over the window, with a strip of pages, buttons above it and room for more below.
 * `useLeafing` owns the page in front and `useZoom` the enlargement; buttons, arrow keys and taps
 * at the side all leaf through one `step`, which holds still while zoomed. Saving happens here,
 * whereas an edit is passed to the caller with the index of the photo in front. `locked` takes
 * away saving and editing, but leaves leafing and the caller's menu rows.
 */
import {
  type MouseEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { saveFile } from '@/features/files/entry'
import { useI18n } from '@/i18n/i18n'
import { attempt } from '@/lib/attempt'
import { haptics } from '@/lib/haptics'
import { isLocked } from '@/lib/lock/lock'
import { later } from '@/lib/timers'
import { useAppearance } from '@/theme/appearance'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { usePopoverMenu } from '@/ui/kit/PopoverMenu'
import { Pressable, type PressableProps } from '@/ui/kit/Pressable'
import type { PopoverItem } from '@/ui/kit/popover-item'
import { Spinner } from '@/ui/kit/Spinner'
import type { ViewerAlbum } from './album'
import { PhotoPages } from './PhotoPages'
import css from './PhotoViewer.module.css'
import { useLeafing } from './use-leafing'
import { useZoom } from './use-zoom'

/** Two taps within it are one that zooms. */
const DOUBLE_TAP_MS = 280

type Props = {
  album: ViewerAlbum
  locked?: boolean
  /** An edit is being prepared or sent. */
  editing: boolean
  menuFor?: (index: number) => readonly PopoverItem[]
  footFor?: (index: number) => ReactNode
  onClose: () => void
  onEdit: (index: number) => void
}

export function Viewer({ album, locked, editing, menuFor, footFor, onClose, onEdit }: Props) {
  const { text, fill } = useI18n()
  const { chat, viewer } = text
  const { photos } = album
  // Everything of the viewer; the keys check against it whether something else lies in front.
  const layer = useRef<HTMLDivElement>(null)
  const strip = useRef<HTMLDivElement>(null)
  const leafing = useLeafing(strip, album)
  const zoom = useZoom(strip, layer)
  const front = leafing.page
  const many = photos.length > 1
  // The link is asked for when saving starts, not when the hook runs.
  const { saving, save } = useSaving(() => photos[front]?.url)
  const saves: PopoverItem = {
    key: 'save',
    icon: 'download-outline',
    label: viewer.saveToGallery,
    onPress: () => void save(),
  }
  // With `locked` the caller's rows stand alone; otherwise they follow the one that saves.
  const menu = usePopoverMenu(chat.more, () => [...(locked ? [] : [saves]), ...(menuFor?.(front) ?? [])])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins as large as fits
  useLayoutEffect(() => zoom.reset(), [front])

  // The button that had the focus may have gone.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they come and go with these
  useLayoutEffect(() => {
    // Focus falls to the body when its button is removed; focus that is elsewhere is left alone.
    // Without `preventScroll` the browser might move the strip.
    if (document.activeElement === document.body) strip.current!.focus({ preventScroll: true })
  }, [front, zoom.zoomed])

  // While zoomed, the page stays, whichever way the step was asked for.
  const step = (by: 1 | -1) => {
    if (many && !zoom.zoomed) leafing.step(by)
  }
  useStepKeys(layer, step)
  // With a single photo there is no `step`, so a tap at the side counts like one in the middle.
  const tap = useTaps({ step: many ? step : undefined, zoom, onClose })

  function openMenu(event: MouseEvent<HTMLElement>) {
    haptics.select()
    menu.open(event.currentTarget)
  }
  return (
    <div ref={layer} className={css.layer}>
      {/* biome-ignore lint/a11y: the keys have their own way */}
      <div
        ref={strip}
        role="region"
        aria-label={chat.photo}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: browsers stop at what scrolls in any case
        tabIndex={0}
        className={`${css.strip} ${zoom.zoomed ? css.zoomed : ''}`}
        {...leafing.scrolling}
        {...zoom.touch}
        onClick={tap}
        // The browser's own menu saves as well.
        onContextMenu={event => locked && event.preventDefault()}
      >
        <PhotoPages photos={photos} front={front} />
      </div>
      {many && !zoom.zoomed && front > 0 && (
        <Round className={css.back} icon="chevron-back" label={chat.prevPhoto} onPress={() => step(-1)} />
      )}
      {many && !zoom.zoomed && front < photos.length - 1 && (
        <Round className={css.next} icon="chevron-forward" label={chat.nextPhoto} onPress={() => step(1)} />
      )}
      <div className={css.bar}>
        <Round icon="close" label={chat.closePhoto} onPress={onClose} />
        {(many || photos[front]?.videoUrl) && (
          <span className={css.count} role="status">
            {many && fill(chat.photoOf, { index: front + 1, total: photos.length })}
            {photos[front]?.videoUrl && <small className={css.kind}>{text.avatars.video}</small>}
          </span>
        )}
        <span className={css.tools}>
          {!locked && (
            <>
              <Round
                icon="download-outline"
                label={viewer.saveToGallery}
                busy={saving}
                onPress={() => void save()}
              />
              <Round icon="brush-outline" label={viewer.edit} busy={editing} onPress={() => onEdit(front)} />
            </>
          )}
          {(!locked || menuFor) && (
            <Round icon="ellipsis-horizontal" label={chat.more} aria-haspopup="menu" onPress={openMenu} />
          )}
        </span>
      </div>
      {footFor && <div className={css.foot}>{footFor(front)}</div>}
      {menu.element}
    </div>
  )
}

type RoundProps = PressableProps & { icon: IconName; label: string; busy?: boolean }

/**
 * While busy the spinner takes the icon's place and presses are off, but the label stays for
 * screen readers.
 */
const Round = ({ icon, label, busy = false, className = '', ...rest }: RoundProps) => (
  <Pressable {...rest} className={`${css.round} ${className}`} accessibilityLabel={label} disabled={busy}>
    {busy ? <Spinner /> : <Icon name={icon} size={22} />}
  </Pressable>
)

function useSaving(address: () => string | undefined) {
  const { chat, common } = useI18n().text
  const [saving, setSaving] = useState(false)
  async function save() {
    const url = address()
    // A second press during a save does nothing, nor does a page without a link.
    if (saving || !url) return
    setSaving(true)
    // The link is fixed before this, so another run of `keep` takes the same photo even if one has
    // leafed on.
    const keep = () => saveFile({ url, name: `velmo-${Date.now()}.jpg` })
    if (await attempt(keep, { title: chat.saveFailed, otherwise: common.retry })) haptics.tap()
    // Reached after a failed save as well, so the button can be used again.
    setSaving(false)
  }
  return { saving, save }
}

/** The arrow keys leaf, wherever the focus is in the viewer. */
function useStepKeys(layer: { current: HTMLElement | null }, step: (by: 1 | -1) => void) {
  // Sees the latest `step` at each press, though the listener below is added just once.
  const press = useEffectEvent((event: KeyboardEvent) => {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key] as 1 | -1 | undefined
    // With Alt, Meta or Ctrl the arrows belong to the browser or the system, for example to go
    // back in the history.
    if (!by || isLocked() || event.altKey || event.metaKey || event.ctrlKey) return
    // The editor, a menu or a question may lie above, where the keys are theirs.
    const inFront = document.elementFromPoint(window.innerWidth / 2, window.innerHeight / 2)
    // Whatever is drawn at the window's middle decides: if it isn't inside the viewer, the key
    // passes on untouched.
    if (!layer.current?.contains(inFront)) return
    // Otherwise the focused strip would scroll by itself on top of the step.
    event.preventDefault()
    event.stopPropagation()
    step(by)
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    // Capturing on the window comes before the handlers of the elements, so `stopPropagation` can
    // keep the key from them.
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])
}

type Taps = { step?: (by: 1 | -1) => void; zoom: ReturnType<typeof useZoom>; onClose: () => void }

/** One tap closes, two zoom; with the person's leave one at the side turns the page. */
function useTaps({ step, zoom, onClose }: Taps) {
  const { tapFlip } = useAppearance()
  // Cancels the closing that a first tap has set off; while it is set, the next tap counts as the
  // second.
  const forget = useRef<(() => void) | null>(null)
  // A viewer that goes away in between must not close anything later.
  useEffect(() => () => forget.current?.(), [])
  // Runs after the delay, and reads the zoom and `onClose` as they are then. A zoomed photo isn't
  // closed by a tap.
  const close = useEffectEvent(() => {
    forget.current = null
    if (!zoom.zoomed) onClose()
  })
  return (event: MouseEvent) => {
    // The click that ends a drag or a pinch is no tap.
    if (zoom.hasMoved()) return
    const second = forget.current
    // Called off before anything else is decided, so neither a double tap nor a turned page is
    // followed by closing.
    second?.()
    forget.current = null
    const side = event.clientX / window.innerWidth
    // In a window 1000 wide, 200 leads back, 800 onward, and 500 goes on to the lines below. Quick
    // taps at the side each turn a page and never zoom.
    if (tapFlip && step && !zoom.zoomed && (side < 0.25 || side > 0.75)) return step(side < 0.5 ? -1 : 1)
    if (second) zoom.doubleTap(event)
    else forget.current = later(DOUBLE_TAP_MS, () => close())
  }
}
