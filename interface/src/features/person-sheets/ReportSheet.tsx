/*
 * Offers the reasons for a report and sends the chosen one. The parent owns `reported`, which both
 * opens the sheet and says whom or what the report is about.
 */
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { useMessenger } from '@/providers/messenger/context'
import { capitalize, REPORT_REASONS } from '@/ui/chat/report-reasons'
import { ActionSheet } from '@/ui/kit/ActionSheet'
import { useAttempt } from '@/ui/kit/useAttempt'

/** Without a person it is about the message or the chat alone. */
export type Reported = { personId: string | null; conversationId: string; messageId?: string }

type Props = {
  /** Null: the sheet is closed. */
  reported: Reported | null
  onClose: () => void
}

export function ReportSheet({ reported, onClose }: Props) {
  const { chat, mod } = useI18n().text
  const api = useMessenger()
  const { attempt } = useAttempt()

  // Works from its arguments, not the prop, so a sheet that closes meanwhile doesn't change what
  // is sent.
  async function report({ personId, conversationId, messageId }: Reported, reason: string) {
    const send = () => api.reportPerson(personId, conversationId, reason, '', messageId)
    if (await attempt(send, { otherwise: chat.reportFailed })) notice(chat.reportSent, chat.reportSentCopy)
  }
  return (
    <ActionSheet
      visible={reported !== null}
      title={chat.report}
      copy={chat.reportReasonCopy}
      actions={REPORT_REASONS.map(({ reason, ...row }) => ({
        ...row,
        key: reason,
        label: capitalize(mod.reasons[reason]),
        // The rows are built while the sheet is closed too, when `reported` is null.
        onPress: () => reported && void report(reported, reason),
      }))}
      onClose={onClose}
    />
  )
}
