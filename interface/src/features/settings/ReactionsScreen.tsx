/*
 * Lets one replace the quick reactions and set the one given by a double tap. A single picker
 * serves both: pressing an emoji stores which slot it stands for, the picker opens because a slot
 * is set, and pick writes to the place that slot names. The values live in the reactions store and
 * come back through its hooks; this screen holds nothing but the slot.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import {
  DEFAULT_QUICK,
  resetQuickReactions,
  setDoubleTapReaction,
  setQuickReactions,
  useDoubleTapReaction,
  useQuickReactions,
} from '@/lib/reactions/reactions'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { ComingRows } from './ComingRows'
import { EmojiPicker } from './EmojiPicker'
import css from './ReactionsScreen.module.css'

/** One of the six, or what a double tap gives. */
type Slot = number | 'double'

/** The six stay different: one that stands elsewhere changes places. */
export const withEmoji = (quick: readonly string[], slot: number, emoji: string) =>
  quick.map((each, at) => (at === slot ? emoji : each === emoji ? quick[slot]! : each))

/** The reactions that are offered first. */
export function ReactionsScreen() {
  const { text, fill } = useI18n()
  const { settings, reactions } = text
  const quick = useQuickReactions()
  const double = useDoubleTapReaction()
  // Null means the picker is closed. Slot 0 is a real one, so tests have to compare with null and
  // not rely on truthiness.
  const [slot, setSlot] = useState<Slot | null>(null)
  // Closes the picker first, then writes if something changed. For the quick row, withEmoji swaps
  // instead of duplicating: with A, B, C, picking C for slot 0 gives C, B, A.
  function pick(emoji: string) {
    setSlot(null)
    // The slot is still the old one here, because setSlot changes the next render and not this
    // closure. Picking the emoji that already stands there ends without a tap or a write.
    if (slot === null || emoji === (slot === 'double' ? double.emoji : quick[slot])) return
    haptics.tap()
    // The double tap's emoji isn't checked against the quick row, so it may be one of them. Only
    // the emoji is passed here, just as the toggle passes only on.
    if (slot === 'double') setDoubleTapReaction({ emoji })
    else setQuickReactions(withEmoji(quick, slot, emoji))
  }
  return (
    <Screen title={settings.reactions}>
      <ComingRows>
        <ListGroup footer={reactions.copy}>
          <div className={css.slots}>
            {quick.map((emoji, at) => (
              <Pressable
                key={at}
                className={css.slot}
                accessibilityLabel={fill(reactions.replace, { emoji })}
                onPress={() => setSlot(at)}
              >
                {emoji}
              </Pressable>
            ))}
          </div>
        </ListGroup>
        <ListGroup inset={ROW_PAD} footer={reactions.quickHint}>
          <ListRow
            title={reactions.quick}
            toggle={{ value: double.on, onChange: on => setDoubleTapReaction({ on }) }}
          />
          {double.on && (
            <ListRow
              title={reactions.quickChosen}
              value={double.emoji}
              accessibilityLabel={`${reactions.quickChosen}: ${double.emoji}`}
              onPress={() => setSlot('double')}
            />
          )}
        </ListGroup>
        {String(quick) !== String(DEFAULT_QUICK) && (
          <ListGroup>
            <ListRow
              title={reactions.reset}
              chevron={false}
              onPress={() => {
                // This row is there only while the two lists differ as joined strings, so the same
                // emojis in another order count as a change too. The double tap plays no part in
                // that comparison.
                haptics.select()
                resetQuickReactions()
              }}
            />
          </ListGroup>
        )}
      </ComingRows>
      <EmojiPicker visible={slot !== null} onPick={pick} onClose={() => setSlot(null)} />
    </Screen>
  )
}
