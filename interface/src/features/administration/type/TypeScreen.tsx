/*
 * Lets the type of a group or channel be chosen, together with the address a public one needs.
 * `TypeScreen` admits the conversation and `Type` holds the draft, in which null means that the
 * stored value applies. A press goes through `press`, which checks and may ask, and then `save`,
 * which sends, patches the local conversation and reloads. Who may not change the type still sees
 * it, locked and with the reason.
 */
import { useState } from 'react'
import { PermanentLink } from '@/features/invites/entry'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorText, isNetworkError } from '@/lib/errors/errors'
import { cleanHandle, isHandle } from '@/lib/links/handle'
import { mayChangeType } from '@/lib/messenger/admin-rights'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { hasObjectionable } from '@/lib/reactions/objectionable'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { router, useParams, useStillHere } from '@/router/router'
import { AddressField } from '@/ui/conversation/AddressField'
import { useAdmitted } from '@/ui/gate/useAdmitted'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'

/** Whether everybody finds a group or channel, or only those with a link. */
export function TypeScreen() {
  const id = textOf(useParams().id)
  const { channelType, channels } = useI18n().text
  const asked = useAdmitted(id, ({ kind }) => kind !== 'dm')
  const { admitted, conversation, error, missing, reload, learn } = asked
  if (admitted) return <Type key={asked.visitKey} conversation={admitted} reload={reload} learn={learn} />
  return (
    <Screen narrow title={channelType.title}>
      {isNetworkError(error) ? (
        <Failed error={error} onRetry={reload} />
      ) : conversation || missing || error !== null ? (
        <EmptyState icon="megaphone-outline" title={channels.notFound} copy={channels.notFoundCopy} />
      ) : (
        <Loading />
      )}
    </Screen>
  )
}

/**
 * Gives groups and channels the same shape of texts, so that the form can pick by open or closed
 * without asking for the kind again.
 */
function useTypeTexts(isGroup: boolean) {
  const { about, channelType } = useI18n().text
  return isGroup
    ? {
        title: about.typeGroup,
        open: { title: about.openGroup, footer: about.openFooterGroup },
        closed: { title: about.closedGroup, footer: about.closedFooterGroup },
      }
    : {
        title: channelType.title,
        open: { title: channelType.public, footer: channelType.publicCopy },
        closed: { title: channelType.private, footer: channelType.privateCopy },
      }
}

type Props = {
  conversation: ConversationView
  reload: () => Promise<unknown>
  learn: (step: (now: ConversationView) => ConversationView) => void
}

function Type({ conversation, reload, learn }: Props) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { channels, channelType, privacy, common } = text
  const { id, kind, handle: current = '' } = conversation
  const isGroup = kind === 'group'
  const texts = useTypeTexts(isGroup)
  // Only an explicit false counts as private; a missing `isPublic` reads as public.
  const wasOpen = conversation.isPublic !== false
  // Null: as it is stored.
  const [chosen, choose] = useState<boolean | null>(null)
  const [typed, type] = useState<string | null>(null)
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()

  const isOpen = chosen ?? wasOpen
  // An emptied field is '' and not null, so it stays empty instead of falling back to the stored
  // address.
  const handle = cleanHandle(typed ?? current)
  const runs = mayChangeType(conversation)
  const locked = !runs || busy !== null
  // Compares results, not touches: going from public to private and back with the same address is
  // no change. While private is chosen, a typed address doesn't count.
  const changed = runs && (isOpen !== wasOpen || (isOpen && handle !== current))
  // Going public needs a valid address: a private channel without one shows the save button as
  // soon as public is chosen, but disabled until the address fits.
  const canSave = changed && (!isOpen || isHandle(handle)) && busy === null
  // False when the type may be changed, and then filtered out of the footer below.
  const refusal = !runs && errorText(may(conversation, 'info') ? 'not_owner' : 'not_admin')

  async function save() {
    // A private group keeps its address.
    const address = isOpen ? handle : isGroup ? conversation.handle : undefined
    // The button loads until the reload is done too, as all three steps run inside `attempt`. The
    // server gets null as the address of a private conversation, while the local copy of a group
    // keeps the one it had.
    const send = async () => {
      await api.setConversationPrivacy(id, isOpen, isOpen ? handle : null)
      learn(now => ({ ...now, isPublic: isOpen, handle: address }))
      await reload()
    }
    // On failure the draft stays as it is, ready for another try.
    if (!(await attempt(send, { title: privacy.failed, mark: 'save' }))) return
    const open = isGroup ? privacy.openedGroup : privacy.openedChannel
    const closed = isGroup ? privacy.closedGroup : privacy.closedChannel
    notice(isOpen ? open : closed)
    // Only a change that ends public leaves the screen, and only if it is still the one in front.
    // After closing it stays, so that the permanent link can appear.
    if (isOpen && stillHere() && router.canGoBack()) return router.back()
    // The drafts are dropped after `learn` and `reload`, so the form falls back to the new values
    // rather than showing the old ones for a moment.
    choose(null)
    type(null)
  }

  // Serves both the button and the field's submit, hence the check of `canSave`. An address that
  // is already stored is not tested for rude words again.
  function press() {
    if (!canSave) return
    if (isOpen && handle !== current && hasObjectionable(handle))
      return notice(privacy.rudeName, privacy.rudeNameCopy)
    // Only a channel that would lose its address is asked about: closing one with the handle
    // 'lake' asks first, closing one without a handle or any group saves directly.
    if (isOpen || isGroup || !current) return void save()
    const confirm = { label: channelType.makePrivate, danger: true, onPress: () => void save() }
    askConfirm(
      channelType.makePrivate,
      fill(channelType.closeAsk, { handle: current }),
      confirm,
      common.cancel,
    )
  }

  // Choosing only changes the draft; nothing is sent before the save button is pressed.
  const way = (open: boolean) => (
    <ListRow
      title={(open ? texts.open : texts.closed).title}
      accessibilityRole="radio"
      checked={isOpen === open}
      disabled={locked}
      onPress={() => choose(open)}
    />
  )
  return (
    <Screen narrow title={texts.title}>
      <ListGroup
        inset={ROW_PAD}
        footer={[(isOpen ? texts.open : texts.closed).footer, refusal].filter(Boolean).join('\n\n')}
      >
        {way(true)}
        {way(false)}
      </ListGroup>
      {isOpen && (
        <AddressField
          header={channels.handleLabel}
          value={typed ?? current}
          onChange={type}
          onSubmit={press}
          placeholder="mychannel"
          editable={!locked}
          hint={channels.handleHint}
        />
      )}
      {!isOpen && !wasOpen && may(conversation, 'invite') && <PermanentLink conversation={conversation} />}
      {changed && (
        <PrimaryButton label={common.save} disabled={!canSave} loading={busy !== null} onPress={press} />
      )}
    </Screen>
  )
}
