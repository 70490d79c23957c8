import { createRef } from 'react'
import { perChat } from '@/ui/chat/parts'
import type { EffectLayerHandle } from './EffectLayer'

/** Where a chat's effects play. */
export const stageOf = perChat(() => ({
  layer: createRef<EffectLayerHandle>(),
  /** Around the messages. */
  shaken: createRef<HTMLDivElement>(),
}))
