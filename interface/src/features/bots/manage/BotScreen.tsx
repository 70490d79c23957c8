/*
 * Shows and edits one of the bots that `useMyBots` lists, found by the id in the route. Its texts
 * are typed into a local form and go out together through `save`, while switches, avatar, token
 * and deletion act at once through `useBotActions`. The `busy` of those actions names the one that
 * is running, and each control compares it with its own name to show progress. Leaving with
 * unsaved texts is guarded by `useUnsaved`.
 */
import { useEffect, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { Bot } from '@/lib/messenger/areas/bots'
import { showToast } from '@/lib/toast'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'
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
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { BotApiHelp } from './BotApiHelp'
import { useBotActions } from './bot-actions'
import {
  type BotForm,
  formOf,
  MOST_COMMANDS,
  maskedToken,
  parseCommandLines,
  sameForm,
  takeSaved,
} from './bot-form'
import css from './manage.module.css'
import { useMyBots } from './my-bots'
import { TokenGroup } from './TokenGroup'

/** The route `bots/[id]`: one of my bots. */
export function BotScreen() {
  const { bots, dbErrors } = useI18n().text
  const id = textOf(useParams().id)
  const { value, loading, error, reload } = useMyBots()
  // Undefined while the list loads, and also when the id isn't among my bots.
  const bot = value?.find(each => each.id === id)
  // A bot that was deleted elsewhere takes no words with it that are being typed here.
  const [known, know] = useState(bot)
  // Setting state during rendering is allowed in React only under such a condition: on the next
  // pass both are the same and it ends. The last bot that was found thus stays in `known` when the
  // list no longer has it.
  if (bot && bot !== known) know(bot)
  // Once a bot is here, loading and errors of the list no longer replace the form.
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

/**
 * Mounted with the id as key, so another bot begins with a new form and nothing typed for the last
 * one is carried over.
 */
function Settings({ bot }: { bot: Bot }) {
  const { text, fill } = useI18n()
  const { bots, common, dbErrors } = text
  // Read from the bot once, on mounting. When the list is loaded again the form stays as it is;
  // only a successful save moves `saved` on.
  const [saved, setSaved] = useState(() => formOf(bot))
  const [form, setForm] = useState(saved)
  const [gone, setGone] = useState(false)
  const acts = useBotActions(bot)
  const { busy, token, revealed } = acts
  const changed = !sameForm(form, saved)
  // No question while the save is under way, nor after the deletion, when there is nothing left to
  // keep.
  useUnsaved(changed && busy !== 'save' && !gone)

  // Binds one text of the form to a field. The setter works on the newest form, so quick changes
  // to different fields don't overwrite each other.
  const field = (name: keyof BotForm, maxLength?: number) => ({
    value: form[name],
    maxLength,
    onChangeText: (typed: string) => setForm(now => ({ ...now, [name]: typed })),
  })

  // Commands are checked first, then the name. The first thing that is wrong ends it with a
  // notice, before anything is sent, and the form keeps what was typed.
  async function save() {
    // The button is disabled then, but Enter in the placeholder field comes here as well.
    if (!changed) return
    const commands = parseCommandLines(form.commands)
    // The parser gives either the list of commands or an object that names the offending one under
    // `bad` or `excess`; the `in` checks tell these apart.
    if ('bad' in commands) return notice(common.error, fill(bots.commandsInvalid, { command: commands.bad }))
    if ('excess' in commands) {
      const values = { max: MOST_COMMANDS, command: commands.excess }
      return notice(common.error, fill(bots.commandsTooMany, values))
    }
    const name = form.name.trim()
    if (!name) return notice(common.error, dbErrors.BT003)
    // Contains all texts, also the inline placeholder while its field is hidden because inline is
    // off. A name of spaces alone has already been turned away above.
    const changes = {
      name,
      description: form.description.trim(),
      shortDescription: form.shortDescription.trim(),
      inlinePlaceholder: form.inlinePlaceholder.trim(),
      commands,
    }
    // After a failure `saved` stays, so the form still counts as changed and can be saved again.
    if (!(await acts.save(changes))) return
    // Made from what was sent, as `bot` is still the one from before the request. The trimmed
    // texts therefore become the new measure for `changed`.
    const next = formOf({ ...bot, ...changes })
    setSaved(next)
    // `form` is what stood there when the save began, `now` what stands there after the wait. They
    // differ if somebody went on typing, so `takeSaved` gets both along with the saved texts.
    setForm(now => takeSaved(now, form, next))
    haptics.success()
    showToast({ text: bots.saved })
  }

  // Leaving takes two steps: `gone` first renders once, which switches `useUnsaved` off, and then
  // the effect goes back. Going back right in the deletion would still meet the guard if texts had
  // been changed.
  const { stillHere } = acts
  // Only once nothing here counts as unsaved any more.
  useEffect(() => {
    if (gone && stillHere()) goBack({ pathname: '/bots' })
  }, [gone, stillHere])
  // The result of `remove` becomes `gone`; false leaves the screen as it is.
  const askToDelete = () =>
    askConfirm(
      fill(bots.deleteQuestion, { handle: bot.handle }),
      bots.deleteCopy,
      { label: bots.delete, danger: true, onPress: () => void acts.remove().then(setGone) },
      common.cancel,
    )
  // These switches skip the form: the value comes from the bot itself and a change goes out at
  // once, so texts that aren't saved yet are left alone.
  const flip = (name: 'joinGroups' | 'privacy' | 'inline') => ({
    title: bots[name],
    titleLines: 2,
    loading: busy === name,
    toggle: { value: bot[name], onChange: (on: boolean) => acts.flip(name, on) },
  })

  // The samples at the end follow the token group: while a token is there but not revealed, they
  // show it masked, though copying takes it whole.
  return (
    <>
      <Face bot={bot} busy={busy === 'avatar'} onChange={acts.changeAvatar} />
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
      <Webhook bot={bot} />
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

/**
 * While `busy`, the avatar can't be pressed and a spinner replaces the camera, so a second upload
 * can't start from here.
 */
type FaceProps = { bot: Bot; busy: boolean; onChange: () => void }

/**
 * Name and picture come from the bot, not from the form, so a new name appears here only after it
 * was saved and the bot updated.
 */
function Face({ bot, busy, onChange }: FaceProps) {
  const { bots } = useI18n().text
  return (
    <div className={css.face}>
      <Pressable className={css.avatar} accessibilityLabel={bots.avatar} disabled={busy} onPress={onChange}>
        <Avatar size={88} label={letterOf(bot.name)} color="var(--brand)" url={bot.avatarUrl} />
        <span className={css.camera}>{busy ? <Spinner size={16} /> : <Icon name="camera" size={16} />}</span>
      </Pressable>
      <Txt variant="headline" numberOfLines={2}>
        {bot.name}
      </Txt>
      <Txt tone="muted">@{bot.handle}</Txt>
      {bot.disabled && <Txt tone="danger">{bots.disabled}</Txt>}
    </div>
  )
}

/** Its program sets it. */
function Webhook({ bot }: { bot: Bot }) {
  // Nothing can be changed here. The footer appears only with an error. The time is put into the
  // text first and the error last, so the bot server's words don't pass through `timeIn`; an error
  // without a time gives it NaN.
  const { text, fill } = useI18n()
  const { bots } = text
  const { timeIn } = useFormat()
  return (
    <ListGroup
      header={bots.webhook}
      inset={ROW_PAD}
      footerTone="danger"
      footer={
        bot.webhookError &&
        fill(timeIn(bots.webhookError, { when: bot.webhookErrorAt ?? Number.NaN }), {
          error: bot.webhookError,
        })
      }
    >
      <ListRow title={bot.webhookUrl ?? bots.webhookNone} titleLines={0} />
      <ListRow title={bots.pending} value={bot.pendingUpdates} />
    </ListGroup>
  )
}
