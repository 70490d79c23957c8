/*
 * Holds the sheet in which picked photos and films are arranged, captioned and sent. The list
 * stays with the owner: tiles, editor and buttons report changes through callbacks, and new items
 * come back as props. The caption draft is held here and mirrored to the owner at each change,
 * while the view-once choice lives and dies with the opened album. Both the send button and a
 * window-wide Enter listener end in the same send function, which decides between a view-once
 * photo and an ordinary album. Effects and scheduling go around that function with the same
 * trimmed caption.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { EffectRow } from '@/features/effects/entry'
import { PhotoEditModal } from '@/features/photos/entry'
import { useI18n } from '@/i18n/i18n'
import { worksWithoutFinger } from '@/lib/last-press'
import { isLocked } from '@/lib/lock/lock'
import { ALBUM_MAX, type AlbumItem, albumLimit } from '@/lib/media-kinds/albums'
import { useFocused } from '@/router/router'
import { Glass } from '@/ui/backdrop/Glass'
import { type EnterPlace, sheetEnter } from '@/ui/composer/sheet-enter'
import { CardSheet } from '@/ui/kit/CardSheet'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { SheetRow } from '@/ui/kit/sheet'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput, type TextInputElement } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import css from './AlbumComposer.module.css'
import { AlbumTiles } from './AlbumTiles'
import type { AlbumSendOptions } from './sending'

type SheetProps = {
  /** The list belongs to whoever shows this: every change goes there. */
  items: readonly AlbumItem[]
  onRemove: (index: number) => void
  onMove: (from: number, to: number) => void
  /** With a photo that was edited. */
  onReplace: (item: AlbumItem, photo: AlbumItem) => void
  onSend: (caption: string, options: AlbumSendOptions) => void
  onClose: () => void
  /** What the caption begins with. */
  takeCaption: () => string
  /** Whenever it is changed. */
  onCaption: (caption: string) => void
  /** A single photo may be sent for one look. */
  viewOnce?: boolean
  /** Photos may come with an effect. */
  effects?: boolean
  /** Offers to send it later, with the caption. */
  onSchedule?: (caption: string) => void
}

type Props = SheetProps & {
  visible: boolean
  /** What else works while it is open. */
  children?: ReactNode
}

/** Where photos and films are looked over before they go. */
export function AlbumComposer({ visible, children, ...sheet }: Props) {
  const { chat } = useI18n().text
  // The photo that is open in the editor, or null while the editor is closed. It is the item
  // object itself, not an index, so it still names the same photo if the order changes meanwhile.
  const [edited, edit] = useState<AlbumItem | null>(null)
  return (
    <>
      <CardSheet
        visible={visible}
        lock="keep"
        label={chat.albumTitle}
        onClose={sheet.onClose}
        className={css.place}
      >
        {children}
        <Glass strong contentClassName={css.card}>
          <Album {...sheet} editing={edited !== null} onEdit={edit} />
        </Glass>
      </CardSheet>
      <PhotoEditModal
        photo={edited}
        initialMode="crop"
        onClose={() => edit(null)}
        onDone={({ uri, width, height }) => {
          // The owner gets the old item to find its place and a new one made of just these three
          // fields: anything else the old item carried is not copied over here.
          sheet.onReplace(edited!, { uri, width, height })
          edit(null)
        }}
      />
    </>
  )
}

type AlbumProps = SheetProps & {
  /** A photo is open in the editor. */
  editing: boolean
  onEdit: (item: AlbumItem) => void
}

/** Mounts with each opening. */
function Album({ editing, onEdit, ...props }: AlbumProps) {
  const { items, onRemove, onMove, onSend, onClose, viewOnce = false, effects = false, onSchedule } = props
  const { chat, common, vanish } = useI18n().text
  // Read once per mount through the initializer. A later change of takeCaption has no effect on an
  // open album; from here on this state is what the field shows.
  const [caption, setCaption] = useState(() => props.takeCaption().trim())
  // null means an ordinary send. 0 is a choice of its own, one look without a countdown, so test
  // against null and not for truthiness.
  const [seconds, choose] = useState<number | null>(null)
  // View-once is offered for exactly one photo. The length is tested before items[0] is read,
  // which is what makes the assertion hold for an empty list.
  const isSingle = viewOnce && items.length === 1 && !items[0]!.video
  // Derived, not stored: with 10 seconds chosen, a second item turns this false and the album goes
  // out normally. The choice stays in state and counts again once a single photo is left.
  const timed = isSingle && seconds !== null

  // A caption of spaces alone becomes empty here, so it counts as no caption for the limit as well
  // as for sending.
  const words = caption.trim()
  const send = () => {
    // The disabled button does not cover this: Enter calls send directly, also with an empty list
    // or while a photo is open in the editor.
    if (!items.length || editing) return
    // A view-once photo goes without words. What was typed stays in the caption state and
    // reappears in the field when the choice is undone.
    if (timed) onSend('', { viewOnce: true, viewOnceSeconds: seconds })
    else onSend(words, { viewOnce: false })
  }
  const [choosing, setChoosing] = useState(false)
  // Stays undefined when the owner offers no scheduling, which also hides the row in the menu
  // below.
  const later = onSchedule && (() => onSchedule(words))
  // What a long press or context menu on the send button does. A view-once photo has none; with
  // effects it opens or closes the menu; without them it goes straight to scheduling, if that is
  // offered.
  const menu = timed ? undefined : effects ? () => setChoosing(!choosing) : later
  const field = useRef<TextInputElement>(null)
  useSendByEnter(field, send)
  // Runs once after mounting. The caret goes behind the caption that was brought along, where it
  // would be wanted for writing on; focus is taken just when worksWithoutFinger() agrees.
  useEffect(() => {
    const { length } = field.current!.value
    field.current!.setSelectionRange(length, length)
    if (worksWithoutFinger()) field.current!.focus()
  }, [])

  return (
    <>
      <div className={css.head}>
        <Pressable className={css.cancel} hitSlop={8} onPress={onClose}>
          {common.cancel}
        </Pressable>
        <Head items={items} hasCaption={words !== ''} />
      </div>
      <AlbumTiles {...{ items, onRemove, onMove, onEdit }} />
      <Split items={items} hasCaption={words !== ''} />
      {isSingle && <OnceChoice seconds={seconds} onChoose={choose} />}
      {choosing && menu && effects && (
        <SendMenu onEffect={effect => onSend(words, { viewOnce: false, effect })} onLater={later} />
      )}
      <div className={css.foot}>
        <TextInput
          ref={field}
          multiline
          dir="auto"
          className={css.caption}
          enterKeyHint="send"
          editable={!timed}
          value={timed ? '' : caption}
          placeholder={timed ? vanish.viewOnceNoCaption : chat.albumCaption}
          onChangeText={text => {
            // The raw text is kept and passed on, spaces included. Trimming it here would swallow
            // the space between two words as it is typed.
            setCaption(text)
            props.onCaption(text)
          }}
        />
        <Pressable
          className={css.send}
          accessibilityLabel={chat.send}
          disabled={!items.length}
          onPress={send}
          delayLongPress={350}
          onLongPress={menu}
          onMenu={menu}
        >
          <Icon name="arrow-up" size={24} />
        </Pressable>
      </div>
    </>
  )
}

type SendMenuProps = { onEffect: (effect: string) => void; onLater?: () => void }

/** Other ways to send them than at once and as they are. */
function SendMenu({ onEffect, onLater }: SendMenuProps) {
  const { effects, scheduled } = useI18n().text
  return (
    <TabStop takesFocus>
      <Txt className={css.hint} variant="callout" tone="muted">
        {effects.send}
      </Txt>
      <div className={css.effects}>
        <EffectRow label={effects.title} onPick={onEffect} />
      </div>
      {onLater && <SheetRow label={scheduled.sendLater} icon="time-outline" onPress={onLater} />}
    </TabStop>
  )
}

type CountProps = { items: readonly AlbumItem[]; hasCaption: boolean }

/**
 * Films are left out: the limits below are compared with photos alone.
 */
const photosOf = (items: readonly AlbumItem[]) => items.filter(({ video }) => !video).length

function Head({ items, hasCaption }: CountProps) {
  const { text, fill } = useI18n()
  const { chat } = text
  const photos = photosOf(items)
  // The limit depends on whether there is a caption, so typing the first letter can change the
  // counter and bring up the split hint.
  const max = albumLimit(hasCaption)
  // Used when at least one film is in the list: the media title if photos are among them, the
  // video title if there are none. An empty list has 0 photos of 0 items and so gets the plain
  // album title.
  const mixed = photos ? chat.albumTitleMedia : chat.albumTitleVideo
  // The wording is chosen by the number of photos, but the count that is filled in covers films
  // too.
  const counter = photos > max ? chat.albumCounterMany : chat.albumCounter
  return (
    <>
      <Txt className={css.title} variant="headline" numberOfLines={1}>
        {photos === items.length ? chat.albumTitle : mixed}
      </Txt>
      <Txt className={css.counter} variant="callout" tone="muted" numberOfLines={1}>
        {fill(counter, { count: items.length, max })}
      </Txt>
    </>
  )
}

/**
 * Uses the same comparison as the counter in Head, so the hint appears together with the other
 * counter wording. Change both or neither.
 */
function Split({ items, hasCaption }: CountProps) {
  const { text, fill } = useI18n()
  return (
    photosOf(items) > albumLimit(hasCaption) && (
      <Txt className={css.hint} variant="caption" tone="muted">
        {fill(text.chat.albumSplit, { max: ALBUM_MAX })}
      </Txt>
    )
  )
}

/**
 * Seconds for a look. 0 is the one without a countdown: being falsy, it gets the eye icon and the
 * plain label, while 3, 10 and 30 are filled into the seconds label.
 */
const LOOKS = [0, 3, 10, 30]

type OnceProps = { seconds: number | null; onChoose: (seconds: number | null) => void }

/** For how long the photo can be seen; pressing the chosen one lets it stay. */
function OnceChoice({ seconds, onChoose }: OnceProps) {
  const { text, fill } = useI18n()
  const { vanish } = text
  // Both 0 and null select the closing hint, but with null no hint is drawn at all.
  const hint = seconds ? vanish.viewOnceComposerHintSeconds : vanish.viewOnceComposerHintClose
  return (
    <>
      <TabStop role="radiogroup" className={css.once}>
        {LOOKS.map(look => (
          <Pressable
            key={look}
            className={css.chip}
            accessibilityRole="radio"
            aria-checked={look === seconds}
            onPress={() => onChoose(look === seconds ? null : look)}
          >
            {!look && <Icon name="eye-outline" size={16} />}
            {look ? fill(vanish.viewOnceSeconds, { count: look }) : vanish.viewOnce}
          </Pressable>
        ))}
      </TabStop>
      {seconds !== null && (
        <Txt className={css.hint} variant="caption" tone="muted">
          {fill(hint, { count: seconds })}
        </Txt>
      )}
    </>
  )
}

/**
 * Elements with a use of their own for Enter, or at least able to hold focus. Those with tabindex
 * -1 do not count by that attribute.
 */
const CONTROLS =
  'input, textarea, select, button, a, [contenteditable="true"], [tabindex]:not([tabindex="-1"])'

/**
 * Sorts the target of a key press for sheetEnter. The order of the tests matters: the caption
 * field would itself match CONTROLS, so it has to be recognised before.
 */
function placeOf(target: EventTarget | null, field: HTMLElement): EnterPlace {
  // With nothing focused, key events go to the body; the window or document as a target is no
  // Element. Both count as blank.
  if (!(target instanceof Element) || target === document.body || target === document.documentElement)
    return 'blank'
  if (target === field) return 'field'
  // Anything beyond the field's own dialog is foreign if it sits in another dialog, such as one
  // lying above. Outside all dialogs it is still blank, so Enter can send from there.
  if (!field.closest('dialog')?.contains(target)) return target.closest('dialog') ? 'outside' : 'blank'
  // Tests the target itself and not its ancestors, which fits key events: their target is the
  // focused element.
  return target.matches(CONTROLS) ? 'control' : 'blank'
}

/** Enter sends from the caption and from wherever it would do nothing. */
function useSendByEnter(field: { current: HTMLElement | null }, send: () => void) {
  const inFront = useFocused()
  // An effect event sees the send and focus state of the latest render, so the listener below can
  // be registered once without growing stale.
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (!inFront || isLocked()) return
    const verdict = sheetEnter(event, placeOf(event.target, field.current!))
    // Any verdict other than pass swallows the key, but only send also sends. Enter can therefore
    // be held back without anything going out.
    if (verdict === 'pass') return
    event.preventDefault()
    event.stopPropagation()
    if (verdict === 'send') send()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press(event)
    // Listening in the capture phase on the window comes before the handlers of the elements, so a
    // swallowed Enter does not reach them. The removal must name the same phase, or the listener
    // would stay.
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])
}
