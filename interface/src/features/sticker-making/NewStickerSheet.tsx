/*
 * Asks for what a new sticker or a batch needs before it is saved: the emoji, the pack and, for a
 * single one, a sound. Emoji and pack are state of the form and leave it through `onSave`, whereas
 * the sound belongs to the caller and is changed through `onSound`. A new pack can be made on the
 * way, either by its own button or by saving while its name is typed. Both ways share one request.
 */
import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { useWindowSize } from '@/lib/layout'
import { useSmallCopy } from '@/lib/media/small-copies'
import type { StickerPack, StickerSoundFile } from '@/lib/messenger/areas/stickers'
import { LONGEST } from '@/lib/messenger/lengths'
import { playStickerSound } from '@/lib/sticker-sounds/play'
import { EmojiGrid } from '@/ui/emoji/EmojiGrid'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { TextInput } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { gridHeight } from './grid-height'
import css from './new-sticker.module.css'

const FIRST_EMOJI = '🙂'
/**
 * A larger batch shows only its first pictures; the count in the title still covers all of them.
 */
const SHOWN = 3

/**
 * The flags decide how it is drawn: a video plays muted in a loop, an animated picture is shown
 * from its own file, and a still one from a small copy.
 */
type ShownPicture = { uri: string; video?: boolean; animated?: boolean }

type FormProps = {
  /** The sticker, or what becomes some. */
  pictures: readonly ShownPicture[]
  /** Each becomes a sticker as it is. */
  batch: boolean
  /** How many of a batch are done. */
  done: number
  /** The person's own; null where the server has none. */
  packs: readonly StickerPack[] | null
  /**
   * Only the first choice: it seeds the form's state, and a later change doesn't move a choice
   * already made.
   */
  initialPack: string | null
  sound: StickerSoundFile | null
  /** Opens the choice of a sound; null takes it away. Absent where stickers have none. */
  onSound?: (change: 'choose' | null) => void
  onCreatePack: (title: string) => Promise<StickerPack>
  /** The sheet closes after it. */
  onSave: (emoji: string, pack: string | null) => unknown
}

/**
 * The sheet takes `visible` and `onClose`; all the rest goes on to the form.
 */
type Props = FormProps & { visible: boolean; onClose: () => void }

/** Where new stickers go, and what they stand for. */
export const NewStickerSheet = ({ visible, onClose, ...form }: Props) => (
  <FormSheet card visible={visible} accessibilityLabel={useI18n().text.myStickers.newTitle} onClose={onClose}>
    <Form {...form} />
  </FormSheet>
)

function Form(props: FormProps) {
  const { pictures, batch, done, packs, initialPack, sound, onSound, onCreatePack, onSave } = props
  const { text, fill } = useI18n()
  const { myStickers } = text
  const { height } = useWindowSize()
  const [emoji, setEmoji] = useState(FIRST_EMOJI)
  const [pack, setPack] = useState(initialPack)
  const [naming, setNaming] = useState(false)
  const [typed, setTyped] = useState('')
  const title = typed.trim()
  // The pack being made, if any. It is a ref because a second press must see it at once, before
  // another render.
  const making = useRef<Promise<string>>(undefined)

  // Choosing a place puts the name field away, but keeps what was typed for when it is opened
  // again.
  function choose(id: string | null) {
    setPack(id)
    setNaming(false)
  }

  async function makePack() {
    // If this fails, the lines below don't run, so the field stays open with its name for another
    // try.
    const { id } = await onCreatePack(title)
    setPack(id)
    setNaming(false)
    setTyped('')
    // Handed back as well as set: a save that is waiting still holds the `pack` of its own render
    // and wouldn't see the new state.
    return id
  }
  /** "Save" may be pressed while the pack is still being made. */
  function namedPack() {
    // Pressing the create button and then "Save" gives both the same promise, so one pack is made
    // and not two. It is cleared on success and on failure alike; otherwise a failed attempt would
    // be handed out again forever.
    making.current ??= makePack().finally(() => {
      making.current = undefined
    })
    return making.current
  }
  const count = pictures.length
  // Decides both on the row for the sound and on the room the emoji grid leaves for it, so the two
  // agree.
  const hasSound = !batch && onSound !== undefined
  // Saving with a name typed makes that pack first and uses its id. With the field open but blank,
  // the pack chosen before still counts.
  return (
    <SheetForm
      title={batch ? fill(myStickers.batchTitle, { count }) : myStickers.newTitle}
      saveLabel={batch ? fill(myStickers.batchSave, { count }) : myStickers.save}
      progress={batch ? fill(myStickers.batchSaving, { done, count }) : myStickers.saving}
      changed={!batch}
      onSave={async () => onSave(emoji, naming && title ? await namedPack() : pack)}
    >
      <div className={css.head}>
        <Preview pictures={pictures.slice(0, SHOWN)} emoji={emoji} sound={sound} small={height < 700} />
        <Txt variant="callout" tone="muted">
          {batch ? myStickers.batchHint : myStickers.emojiHint}
        </Txt>
      </div>
      {packs && (
        <div>
          <Txt variant="caption" tone="muted">
            {myStickers.where}
          </Txt>
          <TabStop role="radiogroup" aria-label={myStickers.where} className={css.places}>
            <Place chosen={pack === null} onPress={() => choose(null)}>
              {myStickers.loose}
            </Place>
            {packs.map(({ id, title }) => (
              <Place key={id} chosen={pack === id} onPress={() => choose(id)}>
                {title}
              </Place>
            ))}
            <Pressable className={css.place} onPress={() => setNaming(true)}>
              <Icon name="add" size={16} />
              {myStickers.packNew}
            </Pressable>
          </TabStop>
        </div>
      )}
      {naming && <PackName typed={typed} onType={setTyped} onCreate={namedPack} />}
      {hasSound && <SoundRow sound={sound} onSound={onSound} />}
      <div className={css.emoji}>
        <EmojiGrid height={gridHeight(height, { naming, sound: hasSound })} onPick={setEmoji} />
      </div>
    </SheetForm>
  )
}

type PreviewProps = Pick<FormProps, 'pictures' | 'sound'> & { emoji: string; small: boolean }

function Preview({ pictures, emoji, sound, small }: PreviewProps) {
  const { stickerSound } = useI18n().text
  // Spreads the pictures evenly around the centre. Three have their middle at 1 and move by -10, 0
  // and 10 pixels; two have it at 0.5 and move by -5 and 5. The tilt counts from the second
  // picture instead, so two get -7 and 0 degrees. A single one is left straight.
  const middle = (pictures.length - 1) / 2
  return (
    <div className={css.preview} data-small={small || undefined}>
      {pictures.map((picture, at) => (
        <Shown
          key={picture.uri}
          picture={picture}
          style={
            pictures.length > 1
              ? { translate: `${10 * (at - middle)}px 0`, rotate: `${7 * (at - 1)}deg` }
              : undefined
          }
        />
      ))}
      <span className={css.stands}>{emoji}</span>
      {sound?.uri && (
        <Pressable
          className={css.listen}
          hitSlop={8}
          accessibilityLabel={stickerSound.listen}
          onPress={() => void playStickerSound(sound.uri!)}
        >
          <Icon name="volume-medium" size={15} />
        </Pressable>
      )}
    </div>
  )
}

function Shown({ picture, style }: { picture: ShownPicture; style?: CSSProperties }) {
  const { uri, video, animated } = picture
  const looks = { className: css.picture, style }
  // Hooks must run on each render, so a video or an animated picture passes undefined here instead
  // of skipping the call.
  const copy = useSmallCopy(video || animated ? undefined : uri)
  if (video) return <video {...looks} src={uri} muted loop autoPlay playsInline />
  // A still picture isn't drawn until its small copy is there; the full file is used only for
  // animated ones.
  return (animated || copy) && <Picture {...looks} src={copy ?? uri} />
}

type PlaceProps = { chosen: boolean; onPress: () => void; children: ReactNode }

const Place = ({ chosen, onPress, children }: PlaceProps) => (
  <Pressable className={css.place} accessibilityRole="radio" aria-checked={chosen} onPress={onPress}>
    {children}
  </Pressable>
)

type NameProps = { typed: string; onType: (name: string) => void; onCreate: () => Promise<unknown> }

function PackName({ typed, onType, onCreate }: NameProps) {
  const { myStickers } = useI18n().text
  const [busy, setBusy] = useState(false)
  const empty = !typed.trim()
  async function create() {
    // The disabled button isn't enough, since Enter in the field comes here too.
    if (empty || busy) return
    setBusy(true)
    // The failure is caught and shown here, so the next line is reached and the button works
    // again.
    await onCreate().catch(error => notice(errorText(error, myStickers.failed)))
    setBusy(false)
  }
  return (
    <div className={css.naming}>
      <TextInput
        autoFocus
        className={css.name}
        value={typed}
        onChangeText={onType}
        onSubmitEditing={() => void create()}
        placeholder={myStickers.packNamePlaceholder}
        accessibilityLabel={myStickers.packName}
        maxLength={LONGEST.stickerPack}
        enterKeyHint="done"
      />
      <Pressable className={css.create} disabled={empty || busy} onPress={() => void create()}>
        {myStickers.packCreate}
      </Pressable>
    </div>
  )
}

/**
 * `Required` takes the undefined out of `onSound`, so the row can be used only where a sound may
 * be chosen.
 */
function SoundRow({ sound, onSound }: Required<Pick<FormProps, 'sound' | 'onSound'>>) {
  const { text, fill, locale } = useI18n()
  const { stickerSound } = text
  // Rounded to tenths: 1234 ms becomes 12 tenths, so 1.2, written with the decimal sign of the
  // locale. 1999 ms gives a plain 2.
  const seconds = (ms: number) =>
    fill(stickerSound.seconds, { value: (Math.round(ms / 100) / 10).toLocaleString(locale) })
  return (
    <div className={css.sound}>
      <Pressable className={css.choose} onPress={() => onSound('choose')}>
        <Icon name="musical-notes-outline" size={20} />
        <span>{stickerSound.add}</span>
        <span className={css.value}>{sound ? seconds(sound.ms) : stickerSound.none}</span>
      </Pressable>
      {sound && (
        <Pressable hitSlop={8} accessibilityLabel={stickerSound.remove} onPress={() => onSound(null)}>
          <Icon name="close-circle" size={20} />
        </Pressable>
      )}
    </div>
  )
}
