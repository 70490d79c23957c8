/*
 * Lists the invite links of one conversation and offers what can be done with each, or hands over
 * to the editor when the route carries `edit`. `Links` splits the list into the primary link, the
 * other working ones and the revoked ones. A tap on a working row opens one shared action sheet
 * for that link, and from there the QR sheet, the editor or a confirmed reset or revoke. After
 * these last two the list is loaded again, so the rows follow the server and not a local guess.
 */
import { type ComponentProps, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { shortLink } from '@/lib/links/invite'
import type { Invite } from '@/lib/messenger/areas/invites'
import { useByClock } from '@/lib/today'
import { useMessenger } from '@/providers/messenger/context'
import { textOf } from '@/router/params'
import { router, useParams } from '@/router/router'
import { useInvites } from '@/ui/conversation/useInvites'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { Icon } from '@/ui/kit/Icon'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { InviteQr } from './InviteQr'
import { LinkEditor } from './LinkEditor'
import { hasExpired, nameOf, useLinkWords } from './link-words'
import { useInviteActions } from './useInviteActions'

/** The links to a group or channel, or one of them to be edited. */
export function InvitesScreen() {
  const { joinLinks, chat } = useI18n().text
  const params = useParams()
  const id = textOf(params.id)
  // One route serves three screens: without `edit` the list, with `new` an empty form, otherwise
  // the form for the link with that id.
  const edit = textOf(params.edit)
  const title = !edit ? joinLinks.title : edit === 'new' ? joinLinks.create : chat.editAction
  return (
    <ConversationGate id={id} need="invite" title={title}>
      {edit ? <LinkEditor conversationId={id} edit={edit} title={title} /> : <Links id={id} />}
    </ConversationGate>
  )
}

/**
 * Pushes the same route with `edit` set, so going back from the form leads to the list again.
 */
const edit = (id: string, which: string) =>
  router.push({ pathname: '/invites/[id]', params: { id, edit: which } })

function Links({ id }: { id: string }) {
  const { joinLinks } = useI18n().text
  const { value: links, error, reload } = useInvites(id)
  // The sheets are driven by what they show: a link in `opened` or an address in `scanned` opens
  // one, and clearing it closes it.
  const [opened, open] = useState<Invite | null>(null)
  const [scanned, scan] = useState<string>()
  const actionsOn = useLinkActions(id, reload, scan)

  // Expired links still count as working here, since only `revokedAt` moves a link to the last
  // group. Before the list has come, these are all empty.
  const working = links?.filter(({ revokedAt }) => !revokedAt) ?? []
  const primary = working.find(link => link.primary)
  const revoked = links?.filter(({ revokedAt }) => revokedAt) ?? []
  // An error does not hide links that are already known: it then shows small above them. Loading
  // appears only while there is neither a list nor an error.
  return (
    <Screen narrow title={joinLinks.title}>
      {error !== null && <Failed small={links !== null} error={error} onRetry={reload} />}
      {!links && error === null && <Loading />}
      {links && (
        <>
          {primary && (
            <ListGroup header={joinLinks.primary}>
              <LinkRow link={primary} tint={TILE_COLOR.blue} onPress={() => open(primary)} />
            </ListGroup>
          )}
          <ListGroup>
            <ListRow
              icon="add"
              tint={TILE_COLOR.green}
              title={joinLinks.create}
              chevron={false}
              onPress={() => edit(id, 'new')}
            />
            {working
              .filter(link => !link.primary)
              .map(link => (
                <LinkRow
                  key={link.id}
                  link={link}
                  tint={link.needsApproval ? TILE_COLOR.orange : TILE_COLOR.teal}
                  onPress={() => open(link)}
                />
              ))}
          </ListGroup>
          {revoked.length > 0 && (
            <ListGroup header={joinLinks.revoked}>
              {revoked.map(link => (
                <LinkRow key={link.id} link={link} tint={TILE_COLOR.gray} />
              ))}
            </ListGroup>
          )}
        </>
      )}
      <ActionSheet
        visible={opened !== null}
        title={opened?.primary ? joinLinks.primary : opened ? nameOf(opened) : undefined}
        copy={opened ? shortLink(opened.url) : undefined}
        actions={opened ? actionsOn(opened) : []}
        onClose={() => open(null)}
      />
      <InviteQr url={scanned} title={joinLinks.inviteLink} onClose={() => scan(undefined)} />
    </Screen>
  )
}

/**
 * `onPress` may be left out, as for revoked links. The row then has no dots and opens no sheet.
 */
type RowProps = Pick<ComponentProps<typeof ListRow>, 'tint' | 'onPress'> & { link: Invite }

function LinkRow({ link, tint, onPress }: RowProps) {
  const { summary } = useLinkWords()
  const words = useByClock(() => summary(link))
  // The primary link keeps the plain icon even when it needs approval, and so does a revoked one.
  const asks = link.needsApproval && !link.primary && !link.revokedAt
  // Gray for an expired link overrides the color that the caller chose. An own title gets one
  // line; without one, what `nameOf` gives instead may take two.
  return (
    <ListRow
      icon={asks ? 'person-add' : 'link'}
      tint={hasExpired(link) ? TILE_COLOR.gray : tint}
      title={nameOf(link)}
      titleLines={link.title ? 1 : 2}
      subtitle={words}
      subtitleLines={2}
      accessory={onPress && <Icon name="ellipsis-horizontal" size={18} color="var(--text-faint)" />}
      chevron={false}
      onPress={onPress}
    />
  )
}

/**
 * Returns a function from a link to its actions, so the hooks run once per render of the list and
 * not once per link.
 */
function useLinkActions(id: string, reload: () => Promise<unknown>, scan: (url: string) => void) {
  const api = useMessenger()
  const { invite, joinLinks, chat, common } = useI18n().text
  const { copy, share } = useInviteActions()
  const { attempt } = useAttempt()

  // Reloads after a failure too: the link may have changed elsewhere, or the work may have been
  // done although its answer got lost. The tap is felt only on success.
  async function end(work: () => Promise<unknown>) {
    if (await attempt(work)) haptics.tap()
    await reload()
  }

  // The label names the dialog and its dangerous button alike. `work` starts only from that
  // button, so cancelling leaves the link untouched.
  function ask(label: string, question: string, work: () => Promise<unknown>) {
    askConfirm(label, question, { label, danger: true, onPress: () => void end(work) }, common.cancel)
  }

  // Resetting goes by the conversation, as there is one primary link to replace; revoking goes by
  // the id of the link.
  const reset = () => ask(joinLinks.reset, joinLinks.resetAsk, () => api.resetPrimaryInvite(id))
  const revoke = (link: Invite) => ask(joinLinks.revoke, joinLinks.revokeAsk, () => api.revokeInvite(link.id))

  // The last action depends on the link: the primary one can be reset but not revoked here, the
  // others the reverse.
  return (link: Invite): SheetAction[] => [
    { key: 'copy', icon: 'copy-outline', label: invite.copy, onPress: () => copy(link.url) },
    { key: 'share', icon: 'share-outline', label: invite.share, onPress: () => void share(link.url) },
    { key: 'qr', icon: 'qr-code', label: joinLinks.qr, onPress: () => scan(link.url) },
    { key: 'edit', icon: 'create-outline', label: chat.editAction, onPress: () => edit(id, link.id) },
    link.primary
      ? { key: 'reset', icon: 'refresh', label: joinLinks.reset, danger: true, onPress: reset }
      : {
          key: 'revoke',
          icon: 'close-circle',
          label: joinLinks.revoke,
          danger: true,
          onPress: () => revoke(link),
        },
  ]
}
