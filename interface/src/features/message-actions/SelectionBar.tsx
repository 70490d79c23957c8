/*
 * Draws the bar that stands for the composer during a selection, with the count, cancel, delete
 * and forward. The selection holds ids, and selectedIn turns them into messages that are still
 * there; if some have gone, the selection is cut down to the rest. Cancel sets the selection to
 * null, which ends it.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useComposerInsets } from '@/lib/layout'
import { canDo } from '@/lib/messenger/not-ready'
import { Glass } from '@/ui/backdrop/Glass'
import { useBody } from '@/ui/chat/chat-body'
import measures from '@/ui/chat/metrics.module.css'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import { isForwardable } from './action-rows'
import { askDelete, commonRights } from './deletion'
import { startForward } from './forwarding'
import css from './SelectionBar.module.css'
import { select, selectedIn } from './selection'

/** In place of the composer: what can be done with the selected messages. */
export function SelectionBar() {
  const { text, fill } = useI18n()
  const { chat, common } = text
  const body = useBody()
  const { barPad, composerEdge: edge } = useComposerInsets(body.embedded)
  const selection = body.use(now => now.selection)
  // Subscribed to so that the bar is drawn again when messages come or go, as selectedIn is a
  // plain read of the body.
  const messages = body.use(({ session }) => session.messages)
  const guarded = body.use(now => now.guarded)
  const selected = selectedIn(body)
  // Three ids of which only two are still found mean that one has gone. The check for null comes
  // first, since the bar may be drawn once more after the selection has ended.
  const gone = selection !== null && selected.length < selection.size
  // biome-ignore lint/correctness/useExhaustiveDependencies: with other messages some of the selected may have gone
  useEffect(() => {
    if (gone) select(body, selected)
  }, [body, gone, messages])
  // Delete is offered if the selected messages may be deleted for all or at least for me. Both it
  // and forward read the selection anew at the press, and forward needs just one message that can
  // be forwarded, in a chat that is not guarded.
  const { forAll, forMe } = commonRights(body, selected)
  return (
    <div className={measures.composer} style={{ paddingInline: edge, paddingBottom: barPad }}>
      <Glass strong className={css.bar} contentClassName={css.row}>
        <Pressable className={css.way} onPress={() => body.set({ selection: null })}>
          {common.cancel}
        </Pressable>
        <Txt className={css.count} variant="bodyStrong" numberOfLines={1} role="status">
          {fill(chat.selectedCount, { count: selected.length })}
        </Txt>
        {(forAll || forMe) && (
          <Pressable
            className={css.delete}
            accessibilityLabel={chat.deleteAction}
            onPress={() => askDelete(body, selectedIn(body))}
          >
            <Icon name="trash-outline" size={22} />
          </Pressable>
        )}
        {canDo(body.api(), 'forwardMessage') && (
          <Pressable
            className={css.way}
            accessibilityLabel={chat.forwardAction}
            disabled={guarded || !selected.some(isForwardable)}
            onPress={() => startForward(body, selectedIn(body))}
          >
            <Icon name="arrow-redo-outline" size={20} />
            <span className={css.word}>{chat.forwardAction}</span>
          </Pressable>
        )}
      </Glass>
    </div>
  )
}
