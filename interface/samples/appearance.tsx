/*
 * Lets the whole look be changed from one page and shows the effect at once. The choices write
 * through setAppearance, or setMode for the mode, and the components read the result back through
 * useAppearance and useTheme, so none of them passes the look to another. The preview and the
 * theme tiles draw again with each change, while a long memoised list at the end counts its own
 * draws to show that it stays out of this.
 */
import { type CSSProperties, memo, type ReactNode, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { router } from '@/router/router'
import {
  ACCENTS,
  accentOf,
  BUBBLE_RADII,
  PICKER_THEMES,
  resetAppearance,
  setAppearance,
  TEXT_SIZES,
  themeById,
  useAppearance,
} from '@/theme/appearance'
import { buildPalette } from '@/theme/palette'
import { paletteProperties } from '@/theme/properties'
import { useTheme } from '@/theme/provider'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { Glass } from '@/ui/backdrop/Glass'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import styles from './appearance.module.css'

export const title = 'Appearance'

/**
 * The const assertion keeps the literal types, from which Choice infers what its value and
 * onChoose may be.
 */
const MODES = ['system', 'light', 'dark', 'schedule'] as const
/**
 * The hours 0 to 23; 24 is not offered.
 */
const HOURS = Array.from({ length: 24 }, (_, hour) => hour)
/**
 * These are property names of the look itself: each one is read as look[name] and written back
 * under the same name.
 */
const SWITCHES = ['animations', 'gifAutoplay', 'stickerSound', 'tapFlip'] as const

/**
 * A row of buttons of which the one strictly equal to value is marked as pressed. It holds no
 * state, so a press shows only once the caller hands back the new value. An option is also the
 * React key and the text of its button, so the options of one row must differ.
 */
function Choice<T extends string | number>({
  label,
  options,
  value,
  onChoose,
}: {
  label: string
  options: readonly T[]
  value: T
  onChoose: (option: T) => void
}) {
  return (
    <fieldset className={styles.choice}>
      <legend>{label}</legend>
      {options.map(option => (
        <Pressable
          key={option}
          aria-pressed={option === value}
          className={styles.option}
          onPress={() => onChoose(option)}
        >
          {option}
        </Pressable>
      ))}
    </fieldset>
  )
}

/**
 * Without children it is an empty bubble, as the theme tiles use it. When mine is left out,
 * data-color is undefined and React omits the attribute.
 */
const Bubble = ({ mine, children }: { mine?: boolean; children?: ReactNode }) => (
  <div className={`${styles.bubble} ${mine ? styles.mine : ''}`} data-color={mine && 'bubble'}>
    {children}
  </div>
)

/** A chat in the chosen look. */
function Preview() {
  const look = useAppearance()
  const { preview } = useI18n().text.appearance
  // Kept here and not in the look, so the typed text should survive a change of theme.
  const [field, setField] = useState('')
  // Custom properties are inherited, so the bubbles in the section can pick up both sizes without
  // props. The cast is needed because CSSProperties doesn't know such names.
  const sizes = {
    '--message-size': `${look.textSize}px`,
    '--bubble-radius': `${look.bubbleRadius}px`,
  } as CSSProperties
  return (
    <section className={styles.preview} style={sizes} data-preview>
      <Backdrop />
      <Glass strong soft className={styles.bar}>
        <input
          value={field}
          onChange={event => setField(event.target.value)}
          placeholder="A half-typed word"
        />
      </Glass>
      <div className={styles.plain}>
        <span data-color="bg" style={{ background: 'var(--bg)' }} />
        <span data-color="surface" style={{ background: 'var(--surface)' }} />
      </div>
      <Bubble>{preview.theirs}</Bubble>
      <Bubble mine>{preview.mine}</Bubble>
      <Bubble>{preview.reply}</Bubble>
    </section>
  )
}

/** Every theme in its own colours, on a page that has others. */
function Themes() {
  const look = useAppearance()
  const { scheme } = useTheme()
  const names: Record<string, string> = useI18n().text.appearance.themes
  return (
    <div className={styles.tiles} data-strip>
      {PICKER_THEMES.map(({ id }) => {
        // Night colours and the other settings carry over from the current look, but the accent is
        // cleared, just as a press on the tile clears it. The tile therefore shows what choosing
        // it would give, not the theme mixed with the accent now in use.
        const palette = buildPalette(scheme, { ...look, theme: id, accent: null })
        return (
          <Pressable
            key={id}
            aria-pressed={id === look.theme}
            className={styles.theme}
            onPress={() => setAppearance({ theme: id, accent: null })}
          >
            <span className={styles.tile} style={paletteProperties(palette)}>
              <Backdrop palette={palette} scale={0.28} />
              <Bubble />
              <Bubble mine />
            </span>
            <Txt variant="caption">{names[id] ?? id}</Txt>
          </Pressable>
        )
      })}
    </div>
  )
}

function Accents() {
  const look = useAppearance()
  const names: Record<string, string> = useI18n().text.appearance.themes
  // The accent that belongs to the current theme is stored as null and not by its id. If the
  // theme's own is A, pressing B stores B and pressing A stores null again; accentOf turns either
  // form back into an entry to mark.
  const own = themeById(look.theme).accent
  return (
    <div className={styles.tiles} data-strip>
      {ACCENTS.map(({ id, bubble }) => (
        <Pressable
          key={id}
          accessibilityLabel={names[id] ?? id}
          aria-pressed={id === accentOf(look).id}
          className={styles.swatch}
          style={{ background: bubble }}
          onPress={() => setAppearance({ accent: id === own ? null : id })}
        />
      ))}
    </div>
  )
}

const ROWS = Array.from({ length: 500 }, (_, row) => row + 1)

/**
 * Shows how many times this row was drawn. The count sits in a ref because it must outlive a draw
 * without causing one; setting state here would draw the row again without end.
 */
function Row({ row }: { row: number }) {
  const draws = useRef(0)
  draws.current += 1
  return (
    <li>
      Row {row}, drawn <b>{draws.current}</b>
    </li>
  )
}

/** They take their colours from the page, so no choice above draws them again. */
const Rows = memo(() => (
  <ul className={styles.rows}>
    {ROWS.map(row => (
      <Row key={row} row={row} />
    ))}
  </ul>
))

export default function AppearanceSample() {
  // The look keeps the switches as booleans while Choice takes strings or numbers, so they are
  // translated both ways: true marks 'on', and pressing 'off' stores false, the result of state
  // === 'on'.
  const look = useAppearance()
  // The mode belongs to the theme provider and has its own setter; the other choices go to
  // setAppearance, which is handed just the field that changed.
  const { mode, setMode } = useTheme()
  return (
    <div className={styles.panel}>
      <Preview />
      <Themes />
      <Accents />
      <Choice label="Mode" options={MODES} value={mode} onChoose={setMode} />
      <Choice
        label="Night colours"
        options={['navy', 'black']}
        value={look.night}
        onChoose={night => setAppearance({ night })}
      />
      <Choice
        label="Night from"
        options={HOURS}
        value={look.nightFrom}
        onChoose={nightFrom => setAppearance({ nightFrom })}
      />
      <Choice
        label="Night to"
        options={HOURS}
        value={look.nightTo}
        onChoose={nightTo => setAppearance({ nightTo })}
      />
      <Choice
        label="Text size"
        options={TEXT_SIZES}
        value={look.textSize}
        onChoose={textSize => setAppearance({ textSize })}
      />
      <Choice
        label="Bubble corners"
        options={BUBBLE_RADII}
        value={look.bubbleRadius}
        onChoose={bubbleRadius => setAppearance({ bubbleRadius })}
      />
      {SWITCHES.map(name => (
        <Choice
          key={name}
          label={name}
          options={['on', 'off']}
          value={look[name] ? 'on' : 'off'}
          onChoose={state => setAppearance({ [name]: state === 'on' })}
        />
      ))}
      <Pressable className={styles.option} onPress={resetAppearance}>
        Reset
      </Pressable>
      <Pressable className={styles.option} onPress={() => router.push('/licenses')}>
        Cover this screen with another
      </Pressable>
      <Rows />
    </div>
  )
}
