/*
 * Decides whether the settings may open and shows what stands in the way if not. `useAdmitted`
 * applies the test given here, and an admitted conversation goes to `Settings` with the means to
 * refresh it. Otherwise the order of the checks picks between refusal, network failure, absence
 * and loading.
 */
import { useI18n } from '@/i18n/i18n'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
import { useAdmitted } from '@/ui/gate/useAdmitted'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Settings } from './Settings'

/** All that can be changed about a group or a channel. */
export function SettingsScreen() {
  const id = textOf(useParams().id)
  const { about, chat } = useI18n().text
  const asked = useAdmitted(id, ({ kind, canManage }) => kind !== 'dm' && canManage !== false)
  const { admitted, conversation, missing, error, reload } = asked
  if (admitted)
    return <Settings key={asked.visitKey} conversation={admitted} reload={reload} learn={asked.learn} />
  // The empty 'dm' title also serves while no conversation is known, through the `?? 'dm'` below.
  const titles = { dm: '', group: about.groupSettings, channel: about.channelSettings }
  return (
    <Screen narrow title={titles[conversation?.kind ?? 'dm']}>
      {conversation && conversation.kind !== 'dm' ? (
        <EmptyState icon="lock-closed-outline" title={chat.unavailable} copy={errorText('not_admin')} />
      ) : isNetworkError(error) ? (
        <Failed error={error} onRetry={reload} />
      ) : conversation || missing || error !== null ? (
        <EmptyState icon="chatbubbles-outline" title={about.missing} copy={about.missingCopy} />
      ) : (
        <Loading />
      )}
    </Screen>
  )
}
