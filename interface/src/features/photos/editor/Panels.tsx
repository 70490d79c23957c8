/*
 * The controls around the stage of the photo editor: hints with undo and reset above, crop or
 * drawing tools and the mode switch below. They keep no state of their own; what they show comes
 * from the `crop` and `markup` objects or from props, and presses call back into those.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { ColorRow, ToolRow } from '../markup/Tools'
import css from './PhotoEditor.module.css'
import type { Mode } from './photo-draft'
import type { Crop } from './use-crop'
import type { Markup } from './use-markup'

/**
 * Leaving out `onReset` is how the owner hides the reset word in crop mode.
 */
type TopProps = { mode: Mode; markup: Markup; busy: boolean; onReset?: () => void }

/** Says what to do, and takes it back. */
export function TopBar({ mode, markup, busy, onReset }: TopProps) {
  const { photoEdit } = useI18n().text
  const { shapes, tool, canUndo, undo, clear } = markup
  // Tools without an entry here fall back to the general drawing hint further down.
  const hints: { [tool: string]: string } = { text: photoEdit.textHint, eraser: photoEdit.eraserHint }
  if (mode === 'crop')
    return (
      <div className={css.top}>
        <span className={css.hint}>{photoEdit.hint}</span>
        {onReset && (
          <Pressable className={css.word} onPress={onReset}>
            {photoEdit.reset}
          </Pressable>
        )}
      </div>
    )
  // Undo keeps its place and is merely disabled when there is nothing to undo or the editor is
  // busy. The hint and the clear word take turns: no shapes shows the hint, one or more shows
  // clear, and while busy with shapes neither appears.
  return (
    <div className={css.top}>
      <Pressable
        className={css.undo}
        accessibilityLabel={photoEdit.undo}
        disabled={busy || !canUndo}
        onPress={undo}
      >
        <Icon name="arrow-undo" size={22} />
      </Pressable>
      {shapes.length === 0 && <span className={css.hint}>{hints[tool] ?? photoEdit.drawHint}</span>}
      {shapes.length > 0 && !busy && (
        <Pressable className={css.word} onPress={clear}>
          {photoEdit.clear}
        </Pressable>
      )}
    </div>
  )
}

/**
 * The ratios act as one radio group, with the key of `crop.ratio` checked. A key is also its own
 * label, except 'free', which is translated.
 */
export function CropPanel({ crop, disabled }: { crop: Crop; disabled: boolean }) {
  const { photoEdit } = useI18n().text
  return (
    <div className={css.chips}>
      <Pressable
        className={`${css.chip} ${css.turn}`}
        accessibilityLabel={photoEdit.rotate}
        disabled={disabled}
        onPress={crop.turnLeft}
      >
        <Icon name="reload" size={18} />
      </Pressable>
      <TabStop role="radiogroup" className={css.ratios}>
        {crop.ratios.map(key => (
          <Pressable
            key={key}
            className={css.chip}
            accessibilityRole="radio"
            aria-checked={key === crop.ratio}
            disabled={disabled}
            onPress={() => crop.pickRatio(key)}
          >
            {key === 'free' ? photoEdit.free : key}
          </Pressable>
        ))}
      </TabStop>
    </div>
  )
}

export function DrawPanel({ markup }: { markup: Markup }) {
  const { photoEdit } = useI18n().text
  const { thin, medium, thick } = photoEdit
  // Labels for the stroke widths, in order from thin to thick; the chosen `step` and its setter
  // come from `markup`.
  const steps = { step: markup.step, labels: [thin, medium, thick], onStep: markup.pickStep }
  return (
    <>
      <ToolRow tool={markup.tool} color={markup.color} labels={photoEdit} onPick={markup.pickTool} />
      <ColorRow color={markup.color} onColor={markup.pickColor} colorLabel={photoEdit.color} steps={steps} />
    </>
  )
}

export function ModeSwitch({
  mode,
  disabled,
  onMode,
}: {
  mode: Mode
  disabled: boolean
  onMode: (mode: Mode) => void
}) {
  const { photoEdit } = useI18n().text
  // Each entry is mode, icon and label. `as const` keeps the first two as literal types, so that
  // `each` fits `Mode` and can be passed to `onMode`.
  const modes = [
    ['crop', 'crop', photoEdit.crop],
    ['draw', 'brush', photoEdit.draw],
  ] as const
  return (
    <TabStop role="radiogroup" className={css.modes}>
      {modes.map(([each, icon, label]) => (
        <Pressable
          key={each}
          className={css.mode}
          accessibilityRole="radio"
          accessibilityLabel={label}
          aria-checked={each === mode}
          disabled={disabled}
          onPress={() => {
            // Pressing the current mode gives no haptic tick, though `onMode` is still called with
            // the same value.
            if (each !== mode) haptics.select()
            onMode(each)
          }}
        >
          <Icon name={icon} size={20} />
        </Pressable>
      ))}
    </TabStop>
  )
}
