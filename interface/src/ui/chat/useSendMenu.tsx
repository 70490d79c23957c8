/*
 * Runs the send button's menu and the picker for a later time. `step` says which of the two sheets
 * is visible, so they are never open together. Text that goes now is handed to the caller's
 * `submit`, while a picked time leads to `schedule`, which takes text and reply out of the
 * composer and brings them back if the request fails.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { holdText } from '@/lib/drafts/hold-text'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { worksWithoutFinger } from '@/lib/last-press'
import { accountScope } from '@/lib/messenger/account-scope'
import { schedulableKind } from '@/lib/messenger/send-later'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { useScheduledSummary } from '@/ui/composer/useScheduledSummary'
import { useWhenLabel } from '@/ui/composer/useWhenLabel'
import { WhenPicker } from '@/ui/composer/WhenPicker'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import type { ChatBody } from './chat-body'
import { emptyComposer, giveBack } from './writing'

/** What is open between the send button and the message. */
type Step = 'nothing' | 'menu' | 'time'

type Submit = (text: string, effect: string) => boolean

/** The menu of the send button. */
export function useSendMenu(body: ChatBody, submit: Submit) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const whenLabel = useWhenLabel()
  const available = body.use(
    ({ conversation, canCompose, view }) => schedulableKind(conversation) && canCompose && view !== 'missing',
  )
  const { summary, refresh } = useScheduledSummary(api, body.id, available)
  const [step, go] = useState<Step>('nothing')
  // Stickers go with a text that is sent now: left behind, they would go with the next one.
  const offersLater = body.use(({ pinned }) => pinned.length === 0) && available
  useEffect(() => {
    // The cleanup runs whenever the step leaves 'time', so the caret returns after a pick as well
    // as after a dismissal.
    if (step !== 'time') return
    // The send button, which had the focus, goes with the text.
    return () => {
      if (worksWithoutFinger()) body.composer.current?.takeCaret()
    }
  }, [body, step])

  async function schedule(sendAt: string) {
    go('nothing')
    const words = body.composer.current?.getText().trim()
    if (!words) return
    // Read before `takeReply`, so that a failure can put both back.
    const { reply, quote } = body.now()
    const taken = body.takeReply()
    emptyComposer(body)
    const stillMine = accountScope(api)
    // The words have left the composer and aren't scheduled yet. The hold spans that gap and is
    // let go in `finally`, whichever way the request ends.
    const held = holdText(body.chatKey, words)
    try {
      await api.scheduleMessage(body.id, {
        body: words,
        sendAt,
        replyToId: taken.replyTo,
        quote: taken.quote,
        topicId: body.now().session.topicFor(taken.replyTo),
      })
    } catch (error) {
      // Under another account the words go back through the hold alone, without a notice or a
      // change to this chat's reply.
      if (!stillMine()) return held.giveBack()
      giveBack(body.chatKey, words)
      // A reply chosen while the request was on its way wins over the old one.
      if (!body.now().reply) body.set({ reply, quote })
      notice(text.scheduled.failed, errorText(error, text.common.retry))
      return
    } finally {
      held.letGo()
    }
    // Reached only after success, as both ways through the catch return.
    haptics.success()
    showToast({ text: fill(text.scheduled.saved, { when: whenLabel(sendAt) }) })
    void refresh()
  }

  function sendNow(effect: string, close: (then: () => void) => void) {
    // The send button, which had the focus, goes with the text.
    close(() => {
      if (worksWithoutFinger()) body.composer.current?.takeCaret()
    })
    // A composer that isn't there counts as empty text. The result goes back to the menu part that
    // called `send`.
    return submit(body.composer.current?.getText() ?? '', effect)
  }
  const later: SheetAction = {
    key: 'later',
    label: text.scheduled.sendLater,
    icon: 'time-outline',
    onPress: () => go('time'),
  }
  // Parts without a `SendMenu` add nothing to the list, and its length decides the sheet's title
  // and whether it has a top.
  const tops = body.parts.flatMap(({ SendMenu }) => SendMenu ?? [])

  return {
    count: summary?.count ?? 0,
    openMenu: offersLater || tops.length ? () => go('menu') : undefined,
    sheets: (
      <>
        <ActionSheet
          visible={step === 'menu'}
          title={tops.length ? text.effects.send : text.chat.send}
          top={
            tops.length
              ? close => tops.map((Top, n) => <Top key={n} send={effect => sendNow(effect, close)} />)
              : undefined
          }
          actions={offersLater ? [later] : []}
          onClose={() => go('nothing')}
        />
        <WhenPicker
          visible={step === 'time'}
          title={text.scheduled.pickTime}
          onPick={schedule}
          onClose={() => go('nothing')}
        />
      </>
    ),
  }
}
