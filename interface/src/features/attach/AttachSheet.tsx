/*
 * Shows the device's latest pictures in a large view with a strip below, together with the other
 * ways to attach something. The panel loads the library and shares one picking state, made of
 * picked ids and a focused index, between the large view and the strip. Whatever is finally
 * chosen, pictures or another way, goes through pick, which closes the sheet and leaves the action
 * to run after it is dismissed. The state lives in the panel and starts afresh with it.
 */
import { useRef, useState } from 'react'
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { titleBarInset } from '@/lib/desktop/desktop'
import { haptics } from '@/lib/haptics'
import { ALBUM_MAX } from '@/lib/media-kinds/albums'
import type { AttachWays } from '@/ui/chat/menu-inputs'
import { AppModal } from '@/ui/kit/AppModal'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { useSheetPick } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import css from './AttachSheet.module.css'
import { type LibraryAsset, useLibrary } from './library'
import { useSwipe } from './swipe'

type Props = {
  /** What the features offer here; it runs once the sheet has closed. */
  ways: AttachWays
  onClose: () => void
  /** In the order in which they were picked. */
  onPicked: (photos: LibraryAsset[]) => void
}

/** The latest pictures to choose from, and all other ways of attaching something. */
export function AttachSheet({ visible, ...sheet }: Props & { visible: boolean }) {
  const { chat } = useI18n().text
  // The two halves belong together: pick is handed to the panel, and runPending hangs on the
  // dismissal. Without that second half a chosen action would never start.
  const { pick, runPending } = useSheetPick(sheet.onClose)
  return (
    <AppModal
      visible={visible}
      animationType="slide"
      accessibilityLabel={chat.attachment}
      onRequestClose={sheet.onClose}
      onDismiss={runPending}
    >
      <Panel {...sheet} pick={pick} />
    </AppModal>
  )
}

/**
 * The action may be missing, because a way such as the gallery or camera is not offered
 * everywhere.
 */
type Pick = (action?: () => void) => void

/**
 * The selection and the large picture are independent: a picture can be picked without being shown
 * large, and the other way round. When reading the choice, ids that are no longer in the library
 * are skipped, and with nothing picked the focused picture is taken. That last case needs a
 * picture at the focus, so callers check for one first.
 */
function usePicking(pictures: readonly LibraryAsset[]) {
  // Ids in the order of picking, without duplicates. The order gives the numbers on the pictures
  // and the order of sending.
  const [picked, setPicked] = useState<readonly string[]>([])
  // An index into the pictures, not an id: if the library list changed, it could point to another
  // picture.
  const [focus, setFocus] = useState(0)
  const strip = useRef<HTMLDivElement>(null)
  return {
    picked,
    focus,
    strip,
    isFull: picked.length >= ALBUM_MAX,
    /** Where it stands among the picked ones; 0: it isn't picked. */
    numberOf: ({ id }: LibraryAsset) => picked.indexOf(id) + 1,
    // Taking one out moves up those after it: with a, b, c picked, removing b turns c from 3 into
    // 2. At the maximum a further picture is refused with a different haptic and the selection
    // stays.
    toggle({ id }: LibraryAsset) {
      if (picked.includes(id)) setPicked(picked.filter(other => other !== id))
      else if (picked.length < ALBUM_MAX) setPicked([...picked, id])
      else return haptics.tap()
      haptics.select()
    },
    show(index: number) {
      // Keeps the index within the list, so a swipe past either end stays there: with 12 pictures,
      // 12 becomes 11 and -1 becomes 0. An empty list gives -1 and is left at the next line.
      const next = Math.min(Math.max(index, 0), pictures.length - 1)
      if (next < 0) return
      haptics.select()
      setFocus(next)
      // Finds the thumbnail by position. The strip must therefore hold one child per picture, in
      // the same order and with nothing else between them.
      strip.current?.children[next]?.scrollIntoView({
        inline: 'center',
        block: 'nearest',
        behavior: 'smooth',
      })
    },
    /** Without any, the one that is shown large. */
    chosen: () =>
      picked.length ? picked.flatMap(id => pictures.find(each => each.id === id) ?? []) : [pictures[focus]!],
  }
}

/** Mounts with each opening: nothing is picked then. */
function Panel({ ways, onClose, onPicked, pick }: Props & { pick: Pick }) {
  const { text, fill } = useI18n()
  const { chat, common } = text
  // Has no value while the library is loading, which shows the spinner; an empty list shows the
  // offer to choose instead.
  const pictures = useLibrary()
  // The hook has to run in each render, so it gets an empty list until the pictures are there.
  const picking = usePicking(pictures ?? [])
  const { picked, focus, show } = picking
  // A swipe gives a relative step; show does the limiting at both ends.
  const swipe = useSwipe({ close: onClose, step: by => show(focus + by) })
  // Undefined while loading and with an empty library. The main button depends on it: with a
  // picture it hands over the chosen ones, without one it opens the gallery, and until the library
  // has answered it is disabled.
  const shown = pictures?.[focus]
  return (
    <div ref={swipe.panel} className={css.panel} style={{ paddingTop: titleBarInset() }}>
      <div className={css.large} {...swipe.area}>
        {shown && <Large picture={shown} picking={picking} />}
        {pictures && !shown && <Nothing onChoose={() => pick(ways.gallery)} />}
        {!pictures && <Spinner size={28} />}
        <div className={css.top}>
          <Pressable className={css.round} accessibilityLabel={common.cancel} onPress={onClose}>
            <Icon name="close" size={24} />
          </Pressable>
          {picked.length > 0 && (
            <span className={css.badge}>{fill(chat.selectedCount, { count: picked.length })}</span>
          )}
        </div>
      </div>
      {pictures && pictures.length > 0 && <Strip pictures={pictures} picking={picking} />}
      <Ways ways={ways} pick={pick} />
      <div className={css.controls}>
        <Pressable
          className={css.round}
          accessibilityLabel={chat.attachCamera}
          onPress={() => pick(ways.camera)}
        >
          <Icon name="camera-outline" size={22} />
        </Pressable>
        <Pressable
          className={css.shutter}
          disabled={!pictures}
          accessibilityLabel={picked.length ? fill(chat.attachSend, { count: picked.length }) : chat.send}
          onPress={() => pick(shown ? () => onPicked(picking.chosen()) : ways.gallery)}
        >
          <Icon name={shown ? 'arrow-up' : 'images-outline'} size={28} />
          {picked.length > 1 && <span className={css.count}>{picked.length}</span>}
        </Pressable>
        <Pressable
          className={css.round}
          accessibilityLabel={chat.attachGallery}
          onPress={() => pick(ways.gallery)}
        >
          <Icon name="images-outline" size={22} />
        </Pressable>
      </div>
    </div>
  )
}

type PickingProps = { picking: ReturnType<typeof usePicking> }

/**
 * The sharp picture is keyed by its id, so each one gets an element of its own and the previous
 * picture does not linger in it while the next loads. The blurred one behind it has no key and is
 * reused.
 */
function Large({ picture, picking }: PickingProps & { picture: LibraryAsset }) {
  const { camera } = useI18n().text
  const number = picking.numberOf(picture)
  // A full selection blocks new pictures only. One that is already picked has a number above 0 and
  // can still be taken out.
  const refused = picking.isFull && !number
  // Shared by the picture and its round mark, so both behave alike.
  const toggle = () => picking.toggle(picture)
  return (
    <>
      <Picture className={css.blurred} src={picture.uri} />
      <Pressable
        className={css.shown}
        accessibilityLabel={camera.modePhoto}
        aria-pressed={number > 0}
        disabled={refused}
        onPress={toggle}
      >
        <Picture key={picture.id} className={css.picture} src={picture.uri} />
      </Pressable>
      <span className={css.shades} />
      <Pressable
        className={css.mark}
        accessibilityRole="checkbox"
        accessibilityLabel={camera.modePhoto}
        aria-checked={number > 0}
        disabled={refused}
        onPress={toggle}
      >
        {number || ''}
      </Pressable>
    </>
  )
}

/**
 * Stands in for the large view when the library came back empty, and leads to the gallery.
 */
function Nothing({ onChoose }: { onChoose: () => void }) {
  const { chat } = useI18n().text
  return (
    <div className={css.empty}>
      <Icon name="images-outline" size={54} />
      <Pressable className={css.choose} onPress={onChoose}>
        {chat.photoPick}
      </Pressable>
      {chat.photoPickHint}
    </div>
  )
}

/**
 * The first press on a thumbnail shows it large, a press on the one already shown picks it or
 * takes it out. A long press does the latter at once and leaves the large view where it is.
 */
function Strip({ pictures, picking }: PickingProps & { pictures: readonly LibraryAsset[] }) {
  const { chat } = useI18n().text
  // These functions use no this, so they can be taken out of the object like this.
  const { focus, strip, show, toggle, numberOf } = picking
  return (
    <TabStop ref={strip} className={css.strip}>
      {pictures.map((picture, index) => {
        const number = numberOf(picture)
        return (
          <Pressable
            key={picture.id}
            className={css.thumb}
            accessibilityLabel={`${chat.photo} ${index + 1}`}
            aria-current={index === focus || undefined}
            aria-pressed={number > 0}
            onPress={() => (index === focus ? toggle(picture) : show(index))}
            onLongPress={() => toggle(picture)}
          >
            <Picture src={picture.uri} loading="lazy" />
            {number > 0 && <span className={css.number}>{number}</span>}
          </Pressable>
        )
      })}
    </TabStop>
  )
}

/**
 * Photo is no way of the features: it stands for this sheet itself, which is why its tab is the
 * selected one.
 */
type Way = keyof AttachWays | 'photo'

/** In this order; each is there when a feature offers it. */
const WAYS: [way: Way, icon: IconName, label: (text: UiDictionary) => string][] = [
  ['camera', 'camera-outline', ({ chat }) => chat.attachCamera],
  ['photo', 'image', ({ camera }) => camera.modePhoto],
  ['file', 'document-outline', ({ chat }) => chat.attachFile],
  ['mediaFile', 'attach-outline', ({ chat }) => chat.attachMediaFile],
  ['spreadsheet', 'grid-outline', ({ space }) => space.attachSheet],
  ['note', 'document-text-outline', ({ space }) => space.attachNote],
  ['poll', 'stats-chart-outline', ({ polls }) => polls.attach],
  ['location', 'location-outline', ({ location }) => location.attach],
  ['games', 'game-controller-outline', ({ games }) => games.title],
  ['table', 'apps-outline', ({ rich }) => rich.table],
]

function Ways({ ways, pick }: { ways: AttachWays; pick: Pick }) {
  const { text } = useI18n()
  return (
    <TabStop role="tablist" className={css.ways}>
      {WAYS.map(([way, icon, label]) => {
        const run = way === 'photo' ? undefined : ways[way]
        // A way without a handler gets no tab. Photo never has one and is exempted, or its tab
        // would vanish.
        if (!run && way !== 'photo') return null
        return (
          <Pressable
            key={way}
            className={css.way}
            accessibilityRole="tab"
            aria-selected={way === 'photo'}
            onPress={() => {
              // Pressing the photo tab does nothing, as its content is already on show. The way is
              // passed to pick and not called here, so it waits for the sheet to close.
              if (!run) return
              haptics.select()
              pick(run)
            }}
          >
            <Icon name={icon} size={24} />
            {label(text)}
          </Pressable>
        )
      })}
    </TabStop>
  )
}
