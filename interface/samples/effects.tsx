/*
 * Plays message effects in a sample chat, from the point that was clicked last. A pick in the row
 * calls play through the layer's ref, and what play returns is printed under the row. A click in
 * the chat plays nothing; it only sets the point for the next pick.
 */
import { useRef, useState } from 'react'
import { EffectLayer, type EffectLayerHandle, EffectRow } from '@/features/effects/entry'
import { useI18n } from '@/i18n/i18n'
import { Txt } from '@/ui/kit/Txt'
import css from './effects.module.css'
import panel from './panel.module.css'

export const title = 'Effects of messages; they start where one clicks'

export default function Effects() {
  const layer = useRef<EffectLayerHandle>(null)
  const shaken = useRef<HTMLDivElement>(null)
  const { effects } = useI18n().text
  // Undefined until the first click, and then the third argument of play is undefined too, as from
  // && effects.title stops at from. The point is measured from the viewport, not from the chat's
  // corner.
  const [from, begin] = useState<{ x: number; y: number }>()
  const [said, say] = useState('')
  return (
    <div className={panel.column}>
      <EffectRow
        label={effects.title}
        onPick={effect => say(layer.current!.play(effect, from, from && effects.title))}
      />
      <Txt tone="muted">{said}</Txt>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: for looks alone */}
      <div className={css.chat} onClick={({ clientX: x, clientY: y }) => begin({ x, y })}>
        <div ref={shaken}>
          {[effects.send, effects.title, effects.replay].map(text => (
            <Txt key={text}>{text}</Txt>
          ))}
        </div>
        <EffectLayer ref={layer} shaken={shaken} />
      </div>
    </div>
  )
}
