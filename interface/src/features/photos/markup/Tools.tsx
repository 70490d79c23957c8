/*
 * Draws the rows from which tool, colour and thickness are picked. Neither row keeps a choice of
 * its own: the current one comes in through props, a press is reported through a callback, and the
 * mark moves when the parent passes the new value. Both are built as radio groups, with
 * aria-checked telling which choice holds.
 */
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { isDark, MARKUP_COLORS, type Step, type Tool } from './shapes'
import css from './Tools.module.css'

/**
 * Also sets the row's order, since ToolRow goes through these keys: pen first, eraser last. The
 * Record type demands a path for any tool that is added. The paths are drawn on a field of 24 by
 * 24 and have strokes but no fill.
 */
const GLYPHS: Record<Tool, string> = {
  pen: 'M4 20l1.2-4.8L16.5 4l3.5 3.5L8.8 18.8zM14 6.5l3.5 3.5',
  marker: 'M4 21h8M6 17l-1-4L14.5 3l6 5.5L11 18H7z',
  arrow: 'M5 19L19 5M9 5h10v10',
  rect: 'M4 5.5h16v13H4z',
  ellipse: 'M3 12a9 6.5 0 1 0 18 0a9 6.5 0 1 0-18 0',
  text: 'M5 8V5h14v3M12 5v14M9 19h6',
  eraser: 'M9 20h11M4 14.5L13.5 5l6 6L10.5 20H8zM9 9.5l6 6',
}

const ToolGlyph = ({ tool, color }: { tool: Tool; color: string }) => (
  <svg
    width={24}
    height={24}
    viewBox="0 0 24 24"
    fill="none"
    stroke={color}
    strokeWidth={1.8}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden
  >
    <path d={GLYPHS[tool]} />
  </svg>
)

/**
 * `color` is the drawing colour, worn by the chosen tool alone; the others are a faint white. A
 * dark colour is shown as white there, as it would hardly be seen otherwise.
 */
type ToolProps = { tool: Tool; color: string; labels: Record<Tool, string>; onPick: (tool: Tool) => void }

/** What one draws with. */
export const ToolRow = ({ tool, color, labels, onPick }: ToolProps) => (
  <TabStop role="radiogroup" className={css.tools}>
    {(Object.keys(GLYPHS) as Tool[]).map(each => (
      <Pressable
        key={each}
        className={css.tool}
        accessibilityRole="radio"
        accessibilityLabel={labels[each]}
        aria-checked={each === tool}
        onPress={() => onPick(each)}
      >
        <ToolGlyph
          tool={each}
          color={each !== tool ? 'rgb(255 255 255 / 78%)' : isDark(color) ? '#fff' : color}
        />
      </Pressable>
    ))}
  </TabStop>
)

/**
 * Without `steps` the row has colours only, as while a text is written. The place of a label in
 * `labels` is the step it stands for, and labels must differ because they serve as keys.
 */
type ColorProps = {
  color: string
  onColor: (color: string) => void
  colorLabel: string
  /** How thick it draws, where that can be chosen. */
  steps?: { step: Step; labels: readonly string[]; onStep: (step: Step) => void }
}

/**
 * Width and height in pixels of the dot for each step: step 1 shows 10. A fourth label would need
 * a fourth number here, or its dot would get no size.
 */
const DOTS = [6, 10, 15]

/**
 * Cancelling the mouse press keeps the browser from moving the focus out of the text field, while
 * the click that picks a colour still arrives. A colour is marked only if its string equals
 * `color` exactly.
 */
export const ColorRow = ({ color, onColor, colorLabel, steps }: ColorProps) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the caret stays in the field that is being written in
  <div className={css.colors} onMouseDown={event => event.preventDefault()}>
    <TabStop role="radiogroup" aria-label={colorLabel} className={css.swatches}>
      {MARKUP_COLORS.map((each, i) => (
        <Pressable
          key={each}
          className={css.swatch}
          accessibilityRole="radio"
          accessibilityLabel={`${colorLabel} ${i + 1}`}
          aria-checked={each === color}
          onPress={() => onColor(each)}
        >
          <span className={css.dot} style={{ background: each }} data-contrast="colours" />
        </Pressable>
      ))}
    </TabStop>
    {steps && (
      <TabStop role="radiogroup" className={css.steps}>
        {steps.labels.map((label, i) => (
          <Pressable
            key={label}
            className={css.step}
            accessibilityRole="radio"
            accessibilityLabel={label}
            aria-checked={i === steps.step}
            onPress={() => steps.onStep(i as Step)}
          >
            <span className={css.white} style={{ width: DOTS[i], height: DOTS[i] }} />
          </Pressable>
        ))}
      </TabStop>
    )}
  </div>
)
