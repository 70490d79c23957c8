/*
 * Offers the tools that fit the moment: those of the chosen text, or else those of the picture.
 * Each tool is a small record that a shared row turns into a button. A press calls the edit or the
 * editor's callbacks, and the changed state comes back through the store, so nothing is kept here.
 */
import { useI18n } from '@/i18n/i18n'
import { useStore } from '@/lib/store'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { TabStop } from '@/ui/kit/TabStop'
import { type Editing, STEP, TEXT_COLORS } from './edit'
import css from './editor.module.css'

type Tool = {
  icon: IconName
  label: string
  /** Of what is on or off. */
  on?: boolean
  /**
   * Changes only the look, through a data attribute; nothing is asked before the press counts.
   */
  danger?: boolean
  onPress: () => void
}

type Props = {
  edit: Editing
  disabled: boolean
  /** A picture that the tools can change, and not only make. */
  still: boolean
  /** The tools can be reached. */
  available: boolean
  /**
   * Called only while there is no cutout; with one, the same button restores the picture.
   */
  onCutout: () => void
  /** Writes a new text, or changes one. */
  onWrite: (id: string | null) => void
}

/** What can be done to the picture, or to the text that is chosen. */
export function Tools(props: Props) {
  const selected = useStore(props.edit.state, now => now.selected)
  return selected ? <TextTools {...props} id={selected} /> : <PictureTools {...props} />
}

function PictureTools({ edit, disabled, still, available, onCutout, onWrite }: Props) {
  const { stickerEditor: text } = useI18n().text
  const isCut = useStore(edit.state, now => now.cutout !== null)
  const erasing = useStore(edit.state, now => now.erasing)
  const erased = useStore(edit.state, now => now.strokes.length > 0)
  const outline = useStore(edit.state, now => now.outline)
  // A false entry is a tool that does not apply now. Cutting out and erasing need the tools and a
  // picture that does not move. Undo shows only while the eraser is on and has left a stroke. The
  // outline needs an edge to follow, from a cutout or from erasing. A new text cannot be started
  // while erasing, when presses belong to the eraser.
  const tools: (Tool | false)[] = [
    available &&
      still && {
        icon: 'cut-outline',
        label: isCut ? text.restore : text.cutout,
        on: isCut,
        onPress: isCut ? edit.restore : onCutout,
      },
    available &&
      still && { icon: 'bandage-outline', label: text.eraser, on: erasing, onPress: edit.toggleEraser },
    erasing && erased && { icon: 'arrow-undo-outline', label: text.eraseUndo, onPress: edit.undoErasing },
    (isCut || erased) && {
      icon: 'scan-circle-outline',
      label: text.outline,
      on: outline,
      onPress: edit.toggleOutline,
    },
    available && !erasing && { icon: 'text-outline', label: text.text, onPress: () => onWrite(null) },
  ]
  return <Row tools={tools} disabled={disabled} />
}

function TextTools({ edit, disabled, onWrite, id }: Props & { id: string }) {
  const { stickerEditor: text, photoEdit } = useI18n().text
  // Undefined if no text has this id, and then no colour is marked.
  const color = useStore(edit.state, now => now.texts.find(each => each.id === id)?.color)
  // Colours are read out by number from 1, so the first in TEXT_COLORS is 1. Smaller and bigger
  // use 1 / STEP and STEP, factors that cancel each other out.
  return (
    <>
      <TabStop role="radiogroup" aria-label={photoEdit.color} className={css.colors}>
        {TEXT_COLORS.map((each, at) => (
          <Pressable
            key={each}
            className={css.color}
            accessibilityRole="radio"
            accessibilityLabel={`${photoEdit.color} ${at + 1}`}
            aria-checked={each === color}
            disabled={disabled}
            onPress={() => edit.paint(id, each)}
          >
            <i style={{ background: each }} data-contrast="colours" />
          </Pressable>
        ))}
      </TabStop>
      <Row
        disabled={disabled}
        tools={[
          { icon: 'remove-outline', label: text.smaller, onPress: () => edit.resize(id, 1 / STEP) },
          { icon: 'add-outline', label: text.bigger, onPress: () => edit.resize(id, STEP) },
          { icon: 'create-outline', label: text.editText, onPress: () => onWrite(id) },
          { icon: 'trash-outline', label: text.deleteText, danger: true, onPress: () => edit.remove(id) },
        ]}
      />
    </>
  )
}

/**
 * The icon is the key, so no two tools of a row may share one. It also keeps the button in place
 * when its label changes, as between cutting out and restoring. A tool without on leaves
 * aria-pressed unset and is not announced as a switch.
 */
const Row = ({ tools, disabled }: { tools: readonly (Tool | false)[]; disabled: boolean }) => (
  <TabStop className={css.tools}>
    {tools.map(
      tool =>
        tool && (
          <Pressable
            key={tool.icon}
            className={css.tool}
            data-danger={tool.danger || undefined}
            aria-pressed={tool.on}
            disabled={disabled}
            onPress={tool.onPress}
          >
            <Icon name={tool.icon} size={22} />
            {tool.label}
          </Pressable>
        ),
    )}
  </TabStop>
)
