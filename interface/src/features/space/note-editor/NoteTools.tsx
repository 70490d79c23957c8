/*
 * Draws the bar of buttons under a note and, while it is open, a second row with line styles and
 * text formats. Neither keeps state of its own: the open note says which type is current and
 * whether the styles are shown, and each press calls back into it. Changing the type makes the
 * pressed buttons follow on the next render.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import type { BlockType } from '../note/blocks'
import css from './NoteEditor.module.css'
import type { OpenNote } from './useNote'

/**
 * The order here is the order on the screen. Labels are functions because the dictionary is known
 * only when rendering, so a change of language needs nothing here.
 */
const STYLES: [type: BlockType, label: (text: UiDictionary['space']) => string][] = [
  ['title', text => text.styleTitle],
  ['heading', text => text.styleHeading],
  ['text', text => text.styleText],
  ['bullet', text => text.styleBullet],
  ['number', text => text.styleNumber],
  ['check', text => text.styleCheck],
]

type Props = { note: OpenNote; onShare: () => void }

/** Under the text. A press leaves the caret where it is. */
export function NoteTools({ note, onShare }: Props) {
  const { space } = useI18n().text
  const { type, stylesOpen, openStyles } = note
  // The last entry is given only where a button stands for a state. With type 'check' the first
  // button is pressed and the second is not, while photo, drawing and share pass undefined, since
  // they are actions and can't be on or off. The icon also serves as the React key, so no two
  // buttons may have the same one.
  const buttons: [icon: IconName, label: string, run: () => void, on?: boolean][] = [
    ['checkbox-outline', space.styleCheck, () => note.changeType('check'), type === 'check'],
    ['list', space.styleBullet, () => note.changeType('bullet'), type === 'bullet'],
    ['image-outline', space.addPhoto, () => void note.addPhoto()],
    ['brush-outline', space.addDrawing, note.addDrawing],
    ['share-outline', space.share, onShare],
  ]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus in the text
    <div className={css.tools} onMouseDown={event => event.preventDefault()}>
      {stylesOpen && <Styles note={note} />}
      <TabStop className={css.bar}>
        <Pressable
          className={css.button}
          accessibilityLabel={space.styleText}
          aria-pressed={stylesOpen}
          onPress={() => openStyles(!stylesOpen)}
        >
          Aa
        </Pressable>
        {buttons.map(([icon, label, run, on]) => (
          <Pressable
            key={icon}
            className={css.button}
            accessibilityLabel={label}
            aria-pressed={on}
            onPress={run}
          >
            <Icon name={icon} size={24} />
          </Pressable>
        ))}
      </TabStop>
    </div>
  )
}

/**
 * Line types show which one is current, but bold, italic and link carry no pressed state. Their
 * visible signs are too short to be read aloud, so each has a spoken label as well.
 */
function Styles({ note }: Pick<Props, 'note'>) {
  const { space, rich } = useI18n().text
  const [bold, italic] = rich.marks
  return (
    <TabStop className={css.styles}>
      {STYLES.map(([type, label]) => (
        <Pressable
          key={type}
          className={css.chip}
          aria-pressed={note.type === type}
          onPress={() => note.changeType(type)}
        >
          {label(space)}
        </Pressable>
      ))}
      <span className={css.divider} />
      <Pressable
        className={`${css.chip} ${css.black}`}
        accessibilityLabel={rich.bold}
        onPress={() => note.format('bold')}
      >
        {bold}
      </Pressable>
      <Pressable
        className={`${css.chip} ${css.slanted}`}
        accessibilityLabel={rich.italic}
        onPress={() => note.format('italic')}
      >
        {italic}
      </Pressable>
      <Pressable className={css.chip} accessibilityLabel={rich.link} onPress={() => note.format('link')}>
        <Icon name="link" size={18} />
      </Pressable>
    </TabStop>
  )
}
