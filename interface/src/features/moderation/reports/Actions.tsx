/*
 * Turns one report into buttons, shown according to the ids and the kind of chat it carries. `way`
 * makes the props of a button out of its work, and `asking` wraps them so that a press puts a
 * question first. Each press runs through `deed`, which lets one marked work run at a time; after
 * it the queue is loaded again and the card is told by `onDone`.
 */
import { useContext } from 'react'
import { useI18n } from '@/i18n/i18n'
import { hasDbCode } from '@/lib/errors/errors'
import { Divider } from '@/ui/kit/Blocks'
import { Txt } from '@/ui/kit/Txt'
import { type Card, DeskContext, useDeed } from '../desk'
import { Pill, Pills, useQuestion } from '../parts'
import { act } from '../staff'

/** Longer than any ban that ends. */
const FOR_EVER = Date.UTC(9000, 0)

type Props = { card: Card; onDone: () => void }

/** What can be done about a report: first what can be undone, then what asks. */
export function Actions({ card, onDone }: Props) {
  const { text, fill } = useI18n()
  const { mod } = text
  const desk = useContext(DeskContext)
  const { deed, busy } = useDeed()
  const ask = useQuestion()
  const {
    id: p_report,
    message_id: p_message,
    reported_user_id: p_user,
    conversation_id: p_conversation,
  } = card
  // A direct chat has a conversation id as well but can't be frozen. A chat of unknown kind does
  // count here, while deleting one asks for 'group' or 'channel' by name.
  const isPlace = Boolean(p_conversation) && card.conversation_kind !== 'dm'
  // Without a ban the parse gives NaN, which `|| 0` turns into 0, so that the comparisons work on
  // a plain number.
  const until = Date.parse(card.banned_until ?? '') || 0
  // A ban that ends in 2030 marks the seven-day pill as done; one that ends in 9999 lies past the
  // limit and marks the other one.
  const forEver = until > FOR_EVER
  // The same eight characters that the card shows, so a ban can be matched with its report.
  const p_reason = p_report.slice(0, 8)

  /** A button and its work. */
  const way = (mark: string, label: string, work: () => Promise<unknown>) => {
    const run = () =>
      void deed(async () => {
        // The order matters: the queue is read once the work is done, so that the card shows its
        // outcome, and `onDone` comes last. If the work throws, both are skipped. A failed reading
        // is handled inside `load`, so `onDone` still runs then.
        await work()
        await desk?.load()
        onDone()
      }, mark)
    // While 'freeze' runs, its own pill shows the spinner and the others are disabled. A closed
    // card has all of them disabled.
    return {
      label,
      busy: busy === mark,
      disabled: card.closed || (busy !== null && busy !== mark),
      onPress: run,
    }
  }
  const asking = (question: string, copy: string, { onPress, ...rest }: ReturnType<typeof way>) => ({
    ...rest,
    danger: true,
    // The work moves behind the question; busy and disabled stay as `way` set them.
    onPress: () => ask(question, copy, onPress),
  })

  /** It may be gone already: by somebody else, or by a press whose answer was lost. */
  const takeDown = () =>
    act('mod_delete_message', { p_message, p_report }).catch(error => {
      // Only this code is swallowed, which lets `erase` go on to its next step.
      if (!hasDbCode(error, 'VE006')) throw error
    })
  // Each step waits for the one before, and a failure stops the rest: the report is resolved only
  // once the message is erased. Pressing again after a failure halfway gets past the first step,
  // as `takeDown` accepts a message that is already gone.
  async function erase() {
    await takeDown()
    await act('mod_erase_message', { p_message })
    await act('mod_resolve', { p_report, p_verdict: 'resolved' })
  }
  const title = card.conversation_title ?? ''
  const name = card.reported_name ?? ''
  return (
    <>
      <Pills>
        <Pill {...way('ok', mod.ok, () => act('mod_resolve', { p_report, p_verdict: 'rejected' }))} />
        {p_message && (
          <>
            <Pill done={card.removed === true} {...way('remove', mod.remove, takeDown)} />
            <Pill {...way('restore', mod.restore, () => act('mod_restore_message', { p_message }))} />
          </>
        )}
        {p_user && (
          <Pill
            done={until > 0 && !forEver}
            {...way('ban7', mod.ban7, () => act('mod_ban', { p_user, p_days: 7, p_report, p_reason }))}
          />
        )}
        {isPlace && (
          <Pill
            done={card.frozen === true}
            {...way('freeze', mod.freeze, () => act('mod_freeze', { p_conversation, p_frozen: true }))}
          />
        )}
      </Pills>
      {(p_message || p_user || isPlace) && (
        <>
          <Divider />
          <Txt variant="caption" tone="muted">
            {mod.irreversible}
          </Txt>
        </>
      )}
      <Pills>
        {p_message && <Pill {...asking(mod.eraseQuestion, mod.eraseCopy, way('erase', mod.erase, erase))} />}
        {(card.conversation_kind === 'group' || card.conversation_kind === 'channel') && (
          <Pill
            {...asking(
              fill(mod.deleteChatQuestion, { title }),
              mod.deleteChatCopy,
              way('delete', mod.deleteChat, () => act('mod_delete_conversation', { p_conversation })),
            )}
          />
        )}
        {p_user && (
          <>
            <Pill
              {...asking(
                fill(mod.wipeQuestion, { name }),
                mod.wipeCopy,
                way('wipe', mod.wipeUser, () => act('mod_wipe_user', { p_user })),
              )}
            />
            <Pill
              done={forEver}
              {...asking(
                mod.banQuestion,
                mod.banCopy,
                way('ban', mod.banForever, () => act('mod_ban_forever', { p_user, p_report, p_reason })),
              )}
            />
            <Pill {...way('unban', mod.unban, () => act('mod_unban', { p_user }))} />
          </>
        )}
      </Pills>
    </>
  )
}
