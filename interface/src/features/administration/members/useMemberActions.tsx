/*
 * Works out what the current user may do with a member and carries it out. The caller asks
 * actionsOn whether a row can be pressed, calls open with the member, and must render the returned
 * sheets for anything to appear. Demoting and removing go through change, banning through its own
 * sheet, and promoting only leads to the rights screen. Permissions are worked out anew on each
 * render, so an open menu follows changes in the list.
 */
import { useState } from 'react'
import { forgetBot } from '@/features/bots/entry'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { hasEveryRight, rightsCount, rightsFor } from '@/lib/messenger/admin-rights'
import type { Member } from '@/lib/messenger/areas/admin'
import type { ConversationKind } from '@/lib/messenger/records/conversation'
import { allows, mayAppoint } from '@/lib/messenger/rights'
import { useMessenger } from '@/providers/messenger/context'
import { router } from '@/router/router'
import { ActionSheet, type SheetAction } from '@/ui/kit/ActionSheet'
import { useAttempt } from '@/ui/kit/useAttempt'
import { isBot } from './AddBotScreen'
import { type Ban, BanSheet } from './BanSheet'

/** The commands of a bot that was sent away are offered no longer. */
const left = (member: Member) => isBot(member) && forgetBot(member.id)

/** What one may do with a member, and the sheets for it. */
export function useMemberActions(
  id: string,
  all: readonly Member[] | null,
  me: Member | undefined,
  kind: ConversationKind,
  reload: () => Promise<unknown>,
) {
  const api = useMessenger()
  const { text, fill } = useI18n()
  const { members, rights, common } = text
  const { attempt, busy } = useAttempt()
  // It stays while its sheet leaves.
  const [chosen, choose] = useState<Member | null>(null)
  // Kept apart from chosen: null closes the sheets while the name in them remains.
  const [sheet, show] = useState<'menu' | 'ban' | null>(null)
  const appoints = me !== undefined && mayAppoint(me)
  const moderates = me?.role === 'owner' || (me?.role === 'admin' && allows(me.rights, 'members'))

  // The member's id is the mark, so the list can show that row as busy. The reload is part of the
  // work, which keeps the row busy until the list has been asked for again.
  async function change({ id: mark }: Member, request: () => Promise<unknown>) {
    const work = async () => {
      await request()
      await reload()
    }
    if (await attempt(work, { mark })) haptics.tap()
  }

  const openRights = (user: string) => router.push({ pathname: '/rights/[id]', params: { id, user } })

  function askToRemove(member: Member) {
    // The bot's commands are forgotten only after the removal went through; a refused removal
    // leaves them in place.
    const remove = () => void change(member, () => api.removeMember(id, member.id).then(() => left(member)))
    askConfirm(
      members.remove,
      members.removeAsk,
      { label: members.remove, danger: true, onPress: remove },
      common.cancel,
    )
  }

  function actionsOn(member: Member): SheetAction[] {
    const { id: userId, role } = member
    if (role === 'owner') return []
    const total = rightsFor(kind).length
    const held = fill(rights.some, { count: rightsCount(member, kind), total })
    const staff: SheetAction[] =
      role === 'admin'
        ? [
            {
              key: 'rights',
              icon: 'options-outline',
              label: rights.title,
              hint: hasEveryRight(member, kind) ? rights.all : held,
              onPress: () => openRights(userId),
            },
            {
              key: 'demote',
              icon: 'arrow-down-circle-outline',
              label: members.demote,
              onPress: () => void change(member, () => api.setMemberRole(id, userId, 'member')),
            },
          ]
        : [
            {
              key: 'promote',
              icon: 'shield-checkmark-outline',
              label: members.promote,
              hint: members.promoteHint,
              // Nothing is sent yet. The role is set by the rights screen once its form is
              // confirmed.
              onPress: () => openRights(userId),
            },
          ]
    const out: SheetAction[] = [
      {
        key: 'ban',
        icon: 'hand-left-outline',
        label: members.block,
        danger: true,
        onPress: () => show('ban'),
      },
      {
        key: 'remove',
        icon: 'person-remove-outline',
        label: members.remove,
        danger: true,
        onPress: () => askToRemove(member),
      },
    ]
    // The two permissions are independent, so somebody may get either half, both or none. Nobody
    // can ban or remove themselves, though the first half may still apply to their own row.
    return [...(appoints ? staff : []), ...(moderates && member !== me ? out : [])]
  }

  async function ban(ban: Ban) {
    if (!chosen) return
    // A refusal is not caught here: it goes back to the sheet that called, and the lines below do
    // not run.
    await api.banMember(id, chosen.id, ban)
    left(chosen)
    haptics.tap()
    void reload()
  }

  // Looked up by id because a refreshed list holds new objects, while chosen is still the one that
  // was pressed.
  const current = all?.find(member => member.id === chosen?.id)
  // Empty when the member is gone or nothing is permitted any more. The menu is then closed, and
  // the actions of the old chosen fill it on its way out.
  const actions = current ? actionsOn(current) : []
  // They left, or somebody else has decided about them or me.
  if (sheet === 'menu' && !actions.length) show(null)

  const sheets = chosen && (
    <>
      <ActionSheet
        visible={sheet === 'menu'}
        title={chosen.displayName}
        actions={actions.length ? actions : actionsOn(chosen)}
        onClose={() => show(null)}
      />
      <BanSheet visible={sheet === 'ban'} name={chosen.displayName} onBan={ban} onClose={() => show(null)} />
    </>
  )
  return {
    actionsOn,
    sheets,
    busy,
    open(member: Member) {
      choose(member)
      show('menu')
    },
  }
}
