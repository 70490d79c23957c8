/*
 * Adds message effects to a chat: a wrapper that can be shaken, a layer over it, a send menu and a
 * replay action. They all find the same layer through `stageOf(body)`, so none needs a ref from
 * another.
 */
import { type ReactNode, useCallback } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useBody } from '@/ui/chat/chat-body'
import { messageNow } from '@/ui/chat/message-now'
import { chatPart, type SendMenuProps } from '@/ui/chat/parts'
import css from './chat-part.module.css'
import { EffectLayer, EffectRow, playEffect } from './entry'
import { usePlayOnSight } from './on-sight'
import { stageOf } from './stage'

function Layer() {
  const body = useBody()
  const { layer, shaken } = stageOf(body)
  usePlayOnSight(body)
  // Stable for each chat: a new function on every render would make the layer close and reopen
  // this while an effect plays.
  const onPlaying = useCallback(() => body.open('effect', () => {}), [body])
  return <EffectLayer ref={layer} shaken={shaken} onPlaying={onPlaying} />
}

const Shaken = ({ children }: { children: ReactNode }) => (
  <div ref={stageOf(useBody()).shaken} className={css.shaken}>
    {children}
  </div>
)

function SendMenu({ send }: SendMenuProps) {
  const body = useBody()
  const { effects } = useI18n().text
  return (
    <EffectRow
      label={effects.title}
      onPick={effect => {
        if (send(effect)) playEffect(body, effect)
      }}
    />
  )
}

export const part = chatPart({
  actions: body => ({
    onReplayEffect(id, from) {
      const effect = messageNow(body, id)?.effect
      if (effect) playEffect(body, effect, from)
    },
  }),
  SendMenu,
  Around: Shaken,
  Over: Layer,
})
