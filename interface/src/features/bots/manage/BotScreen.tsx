import { useEffect, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Bot, BotChanges } from '@/lib/messenger/areas/bots'
import { showToast } from '@/lib/toast'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { router, useParams, useStillHere } from '@/router/router'
import { letterOf } from '@/ui/conversation/PersonAvatar'
import { Avatar } from '@/ui/kit/Avatar'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Icon } from '@/ui/kit/Icon'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Spinner } from '@/ui/kit/Spinner'
import { Failed, Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { usePickAvatar } from '@/ui/kit/usePickAvatar'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { forgetBot } from '../known'
import { BotApiHelp } from './BotApiHelp'
import { type BotForm, formOf, maskedToken, parseCommandLines, sameForm, takeSaved } from './bot-form'
import css from './manage.module.css'
import { dropToken, freshToken, keepToken, useMyBots } from './my-bots'
import { TokenGroup } from './TokenGroup'

/** The route `bots/[id]`: one of my bots. */
export function BotScreen() {
  const { bots, dbErrors } = useI18n().text
  const id = textOf(useParams().id)
  const { value, loading, error, reload } = useMyBots()
  const bot = value?.find(each => each.id === id)
  // A bot that was deleted elsewhere takes no words with it that are being typed here.
  const [known, know] = useState(bot)
  if (bot && bot !== known) know(bot)
  const shown = bot ?? known
  return (
    <Screen title={shown ? `@${shown.handle}` : bots.myBots} narrow>
      {shown ? (
        <Settings key={id} bot={shown} />
      ) : loading ? (
        <Loading />
      ) : error !== null ? (
        <Failed error={error} onRetry={() => void reload()} />
      ) : (
        <EmptyState icon="hardware-chip-outline" title={bots.myBots} copy={dbErrors.BT006} />
      )}
    </Screen>
  )
}

/** What can be done with a bot; one thing at a time. */
function useBotActions(bot: Bot) {
  const { bots } = useI18n().text
  const { id } = bot
  const api = useMessenger()
  const { change: changeBots } = useMyBots()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const pickAvatar = usePickAvatar()
  const [token, setToken] = useState(() => freshToken(id))
  const [revealed, reveal] = useState(false)

  const take = (news: Partial<Bot>) => (list: Bot[]) =>
    list.map(each => (each.id === id ? { ...each, ...news } : each))

  async function update(changes: BotChanges) {
    await changeBots({ request: () => api.updateMyBot(id, changes), accept: take(changes) })
    forgetBot(id)
  }
  return {
    busy,
    token,
    revealed,
    reveal: () => reveal(true),
    save: (changes: BotChanges) =>
      attempt(() => update(changes), { otherwise: bots.saveFailed, mark: 'save' }),
    flip: (name: 'joinGroups' | 'privacy' | 'inline', on: boolean) =>
      void attempt(() => update({ [name]: on }), { otherwise: bots.saveFailed, mark: name }),
    changeAvatar: () =>
      void attempt(
        async () => {
          const picked = await pickAvatar({ video: false })
          if (!picked) return
          await changeBots({
            request: () => api.setBotAvatar(id, picked.photo),
            accept: (list, avatarUrl) => take({ avatarUrl })(list),
          })
        },
        { otherwise: bots.avatarFailed, mark: 'avatar' },
      ),
    openChat: () =>
      void attempt(
        async () => {
          const stillMine = accountScope(api)
          const chat = await api.openDm(id)
          if (stillMine() && stillHere()) router.push({ pathname: '/chat/[id]', params: { id: chat } })
        },
        { mark: 'chat' },
      ),
    rotate: () =>
      void attempt(
        async () => {
          const stillMine = accountScope(api)
          const issued = await changeBots({
            request: () => api.rotateBotToken(id),
            accept: (list, next) => take({ tokenHint: next.slice(-4) })(list),
          })
          if (!stillMine()) return
          keepToken(id, issued)
          setToken(issued)
          reveal(true)
          haptics.success()
        },
        { otherwise: bots.tokenRotateFailed, mark: 'rotate' },
      ),
    remove: () =>
      attempt(
        async () => {
          await changeBots({
            request: () => api.deleteMyBot(id),
            accept: list => list.filter(each => each.id !== id),
          })
          dropToken(id)
          forgetBot(id)
        },
        { otherwise: bots.deleteFailed, mark: 'delete' },
      ),
    stillHere,
  }
}

function Settings({ bot }: { bot: Bot }) {
  const { text, fill } = useI18n()
  const { bots, common, dbErrors } = text
  const { listTime } = useFormat()
  const [saved, setSaved] = useState(() => formOf(bot))
  const [form, setForm] = useState(saved)
  const [gone, setGone] = useState(false)
  const acts = useBotActions(bot)
  const { busy, token, revealed } = acts
  const changed = !sameForm(form, saved)
  useUnsaved(changed && !gone)

  const field = (name: keyof BotForm, maxLength?: number) => ({
    value: form[name],
    maxLength,
    onChangeText: (typed: string) => setForm(now => ({ ...now, [name]: typed })),
  })

  async function save() {
    if (!changed) return
    const commands = parseCommandLines(form.commands)
    if ('bad' in commands) return notice(common.error, fill(bots.commandsInvalid, { command: commands.bad }))
    const name = form.name.trim()
    if (!name) return notice(common.error, dbErrors.BT003)
    const changes = {
      name,
      description: form.description.trim(),
      shortDescription: form.shortDescription.trim(),
      inlinePlaceholder: form.inlinePlaceholder.trim(),
      commands,
    }
    if (!(await acts.save(changes))) return
    const next = formOf({ ...bot, ...changes })
    setSaved(next)
    setForm(now => takeSaved(now, form, next))
    haptics.success()
    showToast({ text: bots.saved })
  }

  const { stillHere } = acts
  // Only once nothing here counts as unsaved any more.
  useEffect(() => {
    if (gone && stillHere()) goBack({ pathname: '/bots' })
  }, [gone, stillHere])
  const askToDelete = () =>
    askConfirm(
      fill(bots.deleteQuestion, { handle: bot.handle }),
      bots.deleteCopy,
      { label: bots.delete, danger: true, onPress: () => void acts.remove().then(setGone) },
      common.cancel,
    )
  const flip = (name: 'joinGroups' | 'privacy' | 'inline') => ({
    title: bots[name],
    titleLines: 2,
    loading: busy === name,
    toggle: { value: bot[name], onChange: (on: boolean) => acts.flip(name, on) },
  })

  return (
    <>
      <div className={css.face}>
        <Pressable
          className={css.avatar}
          accessibilityLabel={bots.avatar}
          disabled={busy === 'avatar'}
          onPress={acts.changeAvatar}
        >
          <Avatar size={88} label={letterOf(bot.name)} color="var(--brand)" url={bot.avatarUrl} />
          <span className={css.camera}>
            {busy === 'avatar' ? <Spinner size={16} /> : <Icon name="camera" size={16} />}
          </span>
        </Pressable>
        <Txt variant="headline" numberOfLines={2}>
          {bot.name}
        </Txt>
        <Txt tone="muted">@{bot.handle}</Txt>
        {bot.disabled && <Txt tone="danger">{bots.disabled}</Txt>}
      </div>
      <ListGroup>
        <ListRow title={bots.openChat} loading={busy === 'chat'} onPress={acts.openChat} />
      </ListGroup>
      <TokenGroup
        token={token}
        hint={bot.tokenHint}
        revealed={revealed}
        busy={busy === 'rotate'}
        onReveal={acts.reveal}
        onRotate={acts.rotate}
      />
      <ListGroup header={bots.nameLabel}>
        <ListField
          {...field('name', 64)}
          accessibilityLabel={bots.nameLabel}
          placeholder={bots.namePlaceholder}
        />
      </ListGroup>
      <ListGroup header={bots.description} footer={bots.descriptionHint}>
        <ListField multiline {...field('description', 512)} accessibilityLabel={bots.description} />
      </ListGroup>
      <ListGroup header={bots.shortDescription} footer={bots.shortDescriptionHint}>
        <ListField multiline {...field('shortDescription', 120)} accessibilityLabel={bots.shortDescription} />
      </ListGroup>
      <ListGroup header={bots.commands} footer={bots.commandsHint}>
        <ListField
          multiline
          {...field('commands')}
          autoCapitalize="none"
          autoCorrect={false}
          accessibilityLabel={bots.commands}
          placeholder={'start — …\nhelp — …'}
        />
      </ListGroup>
      <PrimaryButton
        label={common.save}
        disabled={!changed}
        loading={busy === 'save'}
        onPress={() => void save()}
      />
      <ListGroup header={bots.settingsSection} inset={ROW_PAD} footer={bots.privacyHint}>
        <ListRow {...flip('joinGroups')} />
        <ListRow {...flip('privacy')} />
      </ListGroup>
      <ListGroup inset={ROW_PAD} footer={fill(bots.inlineHint, { handle: bot.handle })}>
        <ListRow {...flip('inline')} />
        {bot.inline && (
          <ListField
            {...field('inlinePlaceholder', 64)}
            accessibilityLabel={bots.inlinePlaceholder}
            placeholder={bots.inlinePlaceholder}
            onSubmitEditing={() => void save()}
          />
        )}
      </ListGroup>
      <ListGroup
        header={bots.webhook}
        inset={ROW_PAD}
        footerTone="danger"
        footer={
          bot.webhookError &&
          fill(bots.webhookError, {
            when: bot.webhookErrorAt ? listTime(bot.webhookErrorAt) : '',
            error: bot.webhookError,
          })
        }
      >
        <ListRow title={bot.webhookUrl ?? bots.webhookNone} titleLines={0} />
        <ListRow title={bots.pending} value={bot.pendingUpdates} />
      </ListGroup>
      <ListGroup>
        <ListRow
          danger
          title={bots.delete}
          chevron={false}
          loading={busy === 'delete'}
          onPress={askToDelete}
        />
      </ListGroup>
      <BotApiHelp token={token} shown={token && !revealed ? maskedToken(token) : token} />
    </>
  )
}
