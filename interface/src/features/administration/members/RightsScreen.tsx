/*
 * Lets an admin see, and where permitted change, the rights of one member, and appoints a plain
 * member in the same form. RightsScreen asks the gate for an admin, and Rights finds the target in
 * the list from useMembers. An owner gets a fixed row, anybody else the Editor. The Editor keeps
 * the switches in local state until they are saved, so the list may be refreshed underneath. A
 * successful save leaves the screen, a failed one reloads the list.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { hasDbCode } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { rightsFor } from '@/lib/messenger/admin-rights'
import type { Member } from '@/lib/messenger/areas/admin'
import type { AdminRight, ConversationKind } from '@/lib/messenger/records/conversation'
import { mayAppoint, rightsOf } from '@/lib/messenger/rights'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useParams, useStillHere } from '@/router/router'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { ConversationGate } from '@/ui/gate/ConversationGate'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './RightsScreen.module.css'
import { RIGHT_ROWS } from './right-rows'
import { useMembers } from './useMembers'

/** What an admin may do; a member becomes one here. */
export function RightsScreen() {
  const id = textOf(useParams().id)
  const { rights } = useI18n().text
  return (
    <ConversationGate id={id} need="admin" title={rights.title}>
      <Rights id={id} />
    </ConversationGate>
  )
}

function Rights({ id }: { id: string }) {
  const { rights, person } = useI18n().text
  const params = useParams()
  const { members, me, kind, error, reload } = useMembers(id)
  // Undefined while the list loads and also when the person is not in it. The branches below tell
  // the two apart by whether members is there.
  const target = members?.find(member => member.id === textOf(params.user))
  // This follows the current role, so it turns true in an open editor when the target is demoted
  // meanwhile.
  const appointing = target?.role === 'member'
  // The editor is gone by then where the target has become the owner.
  const stillHere = useStillHere()
  // Asked at the moment of leaving, not when the request began, since the user may have gone
  // elsewhere while it ran.
  const leave = () => {
    if (stillHere()) goBack()
  }
  return (
    <Screen narrow title={appointing ? rights.newAdmin : rights.title}>
      {target && me ? (
        <>
          <Card member={target} />
          {target.role === 'owner' ? (
            <ListGroup footer={rights.ownerAll}>
              <ListRow icon="shield-checkmark" tint={TILE_COLOR.green} title={rights.all} />
            </ListGroup>
          ) : (
            <Editor
              id={id}
              kind={kind}
              target={target}
              me={me}
              appointing={appointing}
              reload={reload}
              leave={leave}
            />
          )}
        </>
      ) : members ? (
        <EmptyState icon="person-outline" title={person.missing} copy={person.missingCopy} />
      ) : error !== null ? (
        <Failed error={error} onRetry={reload} />
      ) : (
        <Loading />
      )}
    </Screen>
  )
}

const Card = ({ member: { displayName, velmoId, avatarColor, avatarUrl } }: { member: Member }) => (
  <div className={css.card}>
    <Avatar size={72} label={letterOf(displayName)} color={avatarColor} url={avatarUrl} />
    <Txt variant="title" numberOfLines={2}>
      {displayName}
    </Txt>
    <Txt tone="muted">@{velmoId}</Txt>
  </div>
)

type EditorProps = {
  id: string
  kind: ConversationKind
  target: Member
  me: Member
  appointing: boolean
  reload: () => Promise<unknown>
  leave: () => void
}

/** "Appoint admins" must be named: whoever has no list has every right but this. */
const namedRightsOf = (member: Member) =>
  rightsOf(member).filter(right => right !== 'admins' || member.role === 'owner' || member.rights)

function Editor({ id, kind, target, me, appointing, reload, leave }: EditorProps) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { rights, common } = text
  const { attempt, busy } = useAttempt()
  // Empty for an admin who may not appoint, which disables each switch and leaves the screen for
  // reading. Whoever may appoint can flip only the rights they hold themselves.
  const mine = mayAppoint(me) ? rightsOf(me) : []
  const listed = rightsFor(kind)
  const [touched, touch] = useState<readonly AdminRight[] | null>(null)
  // Somebody else may demote them meanwhile: the switches must not jump under the hand that is about to save.
  const [had] = useState(appointing ? null : namedRightsOf(target))
  const usual = had ?? rightsOf(me).filter(right => right !== 'admins')
  const offered = appointing ? usual : namedRightsOf(target)
  // Until the first flip the switches follow the list as it is refreshed; from then on only the
  // local choice counts. An empty choice is still a choice, as only null falls through.
  const chosen = touched ?? offered

  /** Whoever asks is refused with the same word when it is they who are no admin. */
  async function sayWhoIsNone(error: unknown) {
    // Any other error skips the request and is thrown on as it came. The members are asked for
    // anew because the list on the screen may still show the old role.
    const members = hasDbCode(error, 'not_admin') ? await api.listMembers(id) : []
    const isNone = members.some(member => member.id === target.id && member.role === 'member')
    throw isNone ? new Error(fill(rights.demoted, { name: target.displayName })) : error
  }

  async function save() {
    // Rights that this kind of conversation does not list have no switch, so they are carried
    // along and not lost by saving. With post unlisted, a target holding post and pin who is given
    // edit is saved with post, pin and edit; the Set below drops the second post.
    const kept = appointing ? [] : rightsOf(target).filter(right => !listed.includes(right))
    // Once the role is set, the member's own rights would stand here.
    touch(chosen)
    // The role comes before the rights, since rights are refused for somebody who is no admin. If
    // this request fails, the second is not sent.
    if (appointing) await api.setMemberRole(id, target.id, 'admin')
    await api.setMemberRights(id, target.id, [...new Set([...chosen, ...kept])]).catch(sayWhoIsNone)
  }

  async function press() {
    if (await attempt(save, { otherwise: rights.failed, mark: 'save' })) {
      haptics.tap()
      leave()
    } else void reload()
  }

  async function transfer() {
    // Only wrapped here and run by attempt, whose mark lets this row alone show the loading state
    // while the others are merely disabled.
    const hand = () => api.transferOwnership(id, target.id)
    if (!(await attempt(hand, { otherwise: rights.failed, mark: 'transfer' }))) return
    haptics.tap()
    notice(fill(rights.transferDone, { name: target.displayName }), '', leave)
  }

  const flip = (right: AdminRight, on: boolean) => {
    haptics.select()
    // Builds on chosen, so the first flip copies all that was offered: from post and edit,
    // switching edit off leaves post. The Set keeps a right from being listed twice.
    touch(on ? [...new Set([...chosen, right])] : chosen.filter(each => each !== right))
  }
  const name = { name: target.displayName }
  return (
    <>
      <ListGroup footer={rights.lead}>
        {listed.map(right => {
          const { icon, tint, hint } = RIGHT_ROWS[right]
          return (
            <ListRow
              key={right}
              icon={icon}
              tint={tint}
              title={rights[right]}
              titleLines={2}
              subtitle={hint && rights[hint]}
              subtitleLines={2}
              disabled={!mine.includes(right) || busy !== null}
              toggle={{ value: chosen.includes(right), onChange: on => flip(right, on) }}
            />
          )
        })}
      </ListGroup>
      {listed.some(right => !mine.includes(right)) && (
        <Txt variant="caption" tone="muted" className={css.note}>
          {rights.onlyMine}
        </Txt>
      )}
      {mayAppoint(me) && (
        <PrimaryButton
          label={appointing ? rights.appoint : common.save}
          loading={busy === 'save'}
          onPress={() => void press()}
        />
      )}
      {me.role === 'owner' && !target.isBot && !appointing && (
        <ListGroup footer={rights.transferHint}>
          <ListRow
            danger
            chevron={false}
            title={rights.transfer}
            loading={busy === 'transfer'}
            disabled={busy !== null}
            onPress={() => {
              haptics.select()
              const confirm = { label: rights.transfer, danger: true, onPress: () => void transfer() }
              askConfirm(
                fill(rights.transferAsk, name),
                fill(rights.transferCopy, name),
                confirm,
                common.cancel,
              )
            }}
          />
        </ListGroup>
      )}
    </>
  )
}
