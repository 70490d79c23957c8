/*
 * A form for drawing with a pen or an eraser, with undo and clear. The canvas reports lists of
 * strokes, which are kept as steps; the last step is what is shown and what saving hands over
 * together with the ratio. The tool is separate state, so changing it adds no step.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { FormSheet, SheetForm } from '@/ui/kit/FormSheet'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { Canvas, type Tool } from './Canvas'
import css from './DrawingSheet.module.css'
import { type DrawingStroke, strokeColor } from './strokes'

/**
 * The ratio is width divided by height.
 */
export type Drawing = { strokes: readonly DrawingStroke[]; ratio: number }

/**
 * "ink" is no hex colour, so `strokeColor` turns it into the colour of the surrounding text.
 */
const INKS = ['ink', '#C98A1B', '#E5484D', '#3E63DD', '#30A46C']
/**
 * In units of the box, which is 1000 wide: 12 is 6 pixels on a canvas of 500.
 */
const WIDTHS = [6, 12, 24]
/**
 * Counts the steps kept before the newest one, so at most 51 lists are held.
 */
const MOST_UNDO = 50

type FormProps = {
  /** What is changed; without it a new one begins. */
  drawing?: Drawing
  onDone: (drawing: Drawing) => void
}

type Props = FormProps & { visible: boolean; onClose: () => void }

/** A page to draw on. */
export const DrawingSheet = ({ visible, onClose, ...form }: Props) => (
  <FormSheet visible={visible} onClose={onClose}>
    <Form {...form} />
  </FormSheet>
)

/** The strokes, and what they were before each gesture. */
function useStrokes(initial: readonly DrawingStroke[]) {
  // Never empty, and the last list is the current one. A change that goes on replaces it: an
  // eraser that takes three strokes one after another in a single gesture adds one step, and one
  // undo brings all three back. The initial list is dropped too once more than 50 steps have
  // followed it.
  const [steps, setSteps] = useState<readonly (readonly DrawingStroke[])[]>([initial])
  return {
    strokes: steps.at(-1)!,
    canUndo: steps.length > 1,
    // The check is made on the latest state, so two quick presses can't remove the only list left.
    undo: () => setSteps(all => (all.length > 1 ? all.slice(0, -1) : all)),
    /** `goesOn`: part of the gesture that made the last step. */
    change: (next: readonly DrawingStroke[], goesOn = false) =>
      setSteps(all => [...(goesOn ? all.slice(0, -1) : all).slice(-MOST_UNDO), next]),
  }
}

function Form({ drawing, onDone }: FormProps) {
  const { space } = useI18n().text
  const { strokes, canUndo, undo, change } = useStrokes(drawing?.strokes ?? [])
  // A new drawing starts with this until the canvas has measured its place.
  const [ratio, setRatio] = useState(drawing?.ratio ?? 0.75)
  const [tool, setTool] = useState<Tool>({ erases: false, c: INKS[0]!, w: WIDTHS[0]! })
  // Choosing an ink or a width also returns to the pen, because `next` overrides `erases` only
  // when the eraser is chosen. The eraser keeps the ink and width, so the pen comes back as it
  // was.
  const take = (next: Partial<Tool>) => {
    haptics.select()
    setTool({ ...tool, erases: false, ...next })
  }
  // `canUndo` also tells the form whether something changed: undoing back to a single step counts
  // as unchanged.
  return (
    <SheetForm
      title={space.drawing}
      saveLabel={space.done}
      changed={canUndo}
      onSave={() => onDone({ strokes, ratio })}
    >
      <Canvas
        strokes={strokes}
        ratio={ratio}
        tool={tool}
        // What is drawn already must not be cut off when the window changes.
        onRatio={drawing || canUndo ? undefined : setRatio}
        onChange={change}
      />
      <TabStop className={css.tools}>
        <IconButton
          icon="brush"
          tone={tool.erases ? 'ghost' : 'accent'}
          size={38}
          accessibilityLabel={space.drawingPen}
          onPress={() => take({})}
        />
        <IconButton
          icon="backspace"
          tone={tool.erases ? 'accent' : 'ghost'}
          size={38}
          accessibilityLabel={space.drawingEraser}
          onPress={() => take({ erases: true })}
        />
        <span className={css.divider} />
        {INKS.map((c, at) => (
          <Pressable
            key={c}
            className={css.ink}
            accessibilityLabel={`${space.drawingPen} ${at + 1}`}
            aria-pressed={!tool.erases && tool.c === c}
            onPress={() => take({ c })}
          >
            <span style={{ background: strokeColor(c) }} />
          </Pressable>
        ))}
        <span className={css.divider} />
        {WIDTHS.map(w => (
          <Pressable
            key={w}
            className={css.width}
            accessibilityLabel={`${space.drawingPen} ${w}`}
            aria-pressed={!tool.erases && tool.w === w}
            onPress={() => take({ w })}
          >
            <span style={{ width: 4 + w / 2, height: 4 + w / 2 }} />
          </Pressable>
        ))}
      </TabStop>
      <TabStop className={css.actions}>
        <Pressable
          className={css.action}
          disabled={!canUndo}
          onPress={() => {
            haptics.tap()
            undo()
          }}
        >
          <Icon name="arrow-undo" size={18} />
          {space.drawingUndo}
        </Pressable>
        <Pressable
          className={`${css.action} ${css.danger}`}
          disabled={!strokes.length}
          onPress={() => {
            haptics.tap()
            // Clearing is a step like any other, so undo brings the strokes back.
            change([])
          }}
        >
          <Icon name="trash-outline" size={18} />
          {space.drawingClear}
        </Pressable>
      </TabStop>
    </SheetForm>
  )
}
