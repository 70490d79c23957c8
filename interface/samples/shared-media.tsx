/*
 * Shows the shared media of three sample conversations, the last one in its space tone on a sky
 * ground.
 */
import { SharedMediaSection } from '@/features/shared-media/entry'
import css from './panel.module.css'

export const title = 'What was shared in a chat'

export default function SharedMediaSamples() {
  return (
    <div className={css.column}>
      <SharedMediaSection conversationId="c-kitchen" />
      <SharedMediaSection conversationId="c-family" />
      <div className={css.sky}>
        <SharedMediaSection conversationId="c-product" tone="space" />
      </div>
    </div>
  )
}
