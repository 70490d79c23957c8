import type { ChatBody } from '@/ui/chat/chat-body'
import { EffectLayer, type EffectLayerHandle, type Point } from './EffectLayer'
import { EffectRow } from './EffectRow'
import { stageOf } from './stage'

// A message may come with an effect that plays over the whole chat, once, when it is first seen (`on-sight`). Of whom a
// call is with one can throw the same at them. What an effect consists of stands in `particles`, its pictures in `art`.

export { EffectLayer, type EffectLayerHandle, EffectRow }

/** Over an open chat. */
export const playEffect = (body: ChatBody, effect: string, from?: Point) =>
  stageOf(body).layer.current?.play(effect, from) ?? 'unready'
