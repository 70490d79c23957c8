/*
 * Lays out the settings hub from the profile card down to the version line. Most rows only push a
 * route, while the language, rating, support and sign-out rows act on the spot. The parts take no
 * data from the hub: they read what they need through their own hooks. Support and sign-out run
 * their work through useAttempt, and its busy value puts their row into the loading state until
 * the work ends.
 */
import { version } from '@/../../package.json'
import { SavedAccounts } from '@/features/account/entry'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { languageNames } from '@/i18n/languages'
import { config } from '@/lib/config'
import { askConfirm, notice } from '@/lib/dialogs'
import { useSplitChats } from '@/lib/layout'
import type { Person } from '@/lib/messenger/records/person'
import { later } from '@/lib/timers'
import { logout } from '@/providers/auth/accounts'
import { useAuth } from '@/providers/auth/auth'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { router, useStillHere } from '@/router/router'
import { Avatar } from '@/ui/kit/Avatar'
import { ListAvatar, ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { useAttempt } from '@/ui/kit/useAttempt'
import { ChoiceRow } from './ChoiceRow'
import { LinkRow } from './LinkRow'
import { canRate, rateApp } from './rate'
import css from './settings.module.css'
import { useCacheUsage } from './use-cache-usage'
import { useErasedBySignOut } from './use-erased'
import { useRecoveryMissing } from './use-recovery'

/** The hub: who one is, and the way to everything that can be set. */
export function MainSection() {
  const { settings, appearance } = useI18n().text
  // Shown as the button's text and also put at the start of its accessibility label, which adds
  // the licences because that is where a press leads.
  const build = `${settings.version} ${version} · ${config.buildStamp}`
  return (
    <>
      <ProfileCard />
      <SavedAccounts />
      <ListGroup>
        <LinkRow icon="color-palette" tint={TILE_COLOR.purple} title={appearance.title} to="/appearance" />
        <LanguageRow />
      </ListGroup>
      <Sections />
      <Contact />
      <SignOut />
      <Pressable
        className={css.version}
        accessibilityLabel={`${build} · ${settings.licenses}`}
        onPress={() => router.push('/licenses')}
      >
        {build}
      </Pressable>
    </>
  )
}

/**
 * Given to both the frame and the picture inside it, so the two have to change together.
 */
const CARD_AVATAR = 58

function ProfileCard() {
  const { profile } = useAuth()
  // Any mode other than 'online' brings up the DEMO badge.
  const isDemo = useMessenger().mode !== 'online'
  // Stands after the hooks, since React needs them called in the same order on each render.
  // Without a profile the card is left out and the rest of the hub still shows.
  if (!profile) return null
  const { displayName, velmoId, avatarColor, avatarUrl } = profile
  // Destructuring walks a string by code points, so a leading emoji made of a surrogate pair isn't
  // cut in half as displayName[0] would cut it. An empty name gives undefined, and the default 'V'
  // steps in.
  const [first = 'V'] = displayName
  return (
    <ListGroup>
      <ListRow
        left={
          <ListAvatar size={CARD_AVATAR}>
            <Avatar label={first.toUpperCase()} color={avatarColor} url={avatarUrl} size={CARD_AVATAR} />
          </ListAvatar>
        }
        title={displayName}
        subtitle={`@${velmoId}`}
        badge={isDemo && <span className={css.demo}>DEMO</span>}
        onPress={() => router.push('/profile')}
      />
    </ListGroup>
  )
}

/** In the order in which most people look for theirs. */
const LANGUAGES = ['ru', 'kk', 'en', 'tg', 'uz', 'ky', 'ar', 'pt', 'fr', 'de', 'tr', 'fa'] as const

/**
 * The choices are 'system' followed by the fixed list. The mark follows the setting held by
 * useI18n and not a local copy, so this row has no state of its own to undo when a change fails.
 */
function LanguageRow() {
  const { text, setting, setLanguage } = useI18n()
  const { settings, dbErrors } = text
  return (
    <ChoiceRow
      icon="globe"
      tint={TILE_COLOR.blue}
      title={settings.language}
      lead={settings.languageLead}
      options={[
        { value: 'system', label: settings.themeSystem },
        ...LANGUAGES.map(code => ({ value: code, label: languageNames[code] })),
      ]}
      chosen={setting}
      onChoose={async next => {
        // A falsy result from setLanguage is what counts as failure here, and the network message
        // is shown for it whatever the cause was.
        if (!(await setLanguage(next))) notice(dbErrors.network_failed)
      }}
    />
  )
}

function Sections() {
  const { settings, sky, bots } = useI18n().text
  const { bytes } = useFormat()
  // As long as usage is empty, the data row goes without a value and without an alert. Once it is
  // there, the value is the sum of both parts: records of 2,000,000 and files of 3,000,000 are
  // formatted as 5,000,000 bytes.
  const { usage } = useCacheUsage()
  const recoveryMissing = useRecoveryMissing()
  return (
    <ListGroup>
      <LinkRow
        icon="notifications"
        tint={TILE_COLOR.red}
        title={settings.sectionNotifications}
        to="/settings-notifications"
      />
      <LinkRow
        icon="lock-closed"
        tint={TILE_COLOR.gray}
        title={settings.sectionPrivacy}
        alert={recoveryMissing ? settings.recoveryMissing : undefined}
        to="/settings-privacy"
      />
      <LinkRow icon="star" tint={TILE_COLOR.indigo} title={sky.title} to="/sky" />
      <LinkRow icon="hardware-chip-outline" tint={TILE_COLOR.teal} title={bots.myBots} to="/bots" />
      <LinkRow
        icon="chatbubbles"
        tint={TILE_COLOR.green}
        title={settings.sectionChats}
        to="/settings-chats"
      />
      <LinkRow
        icon="pie-chart"
        tint={TILE_COLOR.orange}
        title={settings.sectionData}
        value={usage ? bytes(usage.records + usage.files) : undefined}
        alert={usage?.nearLimit ? settings.cacheNearLimit : undefined}
        to="/settings-data"
      />
    </ListGroup>
  )
}

/**
 * Made once when the module loads and not inside Contact, so renders and remounts follow the same
 * object instead of starting a new one.
 */
const support = createFollowed<Person>({ ask: api => api.supportContact(), once: true })

function Contact() {
  const { settings, invite } = useI18n().text
  const api = useMessenger()
  const contact = useFollowed(support).value
  const split = useSplitChats()
  const stillHere = useStillHere()
  const { attempt, busy } = useAttempt()
  // Runs inside attempt, so a rejected openDm ends in the supportFailed message, and the row shows
  // as loading meanwhile.
  async function write(id: string) {
    const chat = await api.openDm(id)
    // Opening the chat takes time, and one may have left the screen by then. Without this check
    // the late answer would pull the person away from wherever they went.
    if (!stillHere()) return
    // In the split layout the chat opens within the chats tab through the open parameter;
    // otherwise it gets a screen of its own.
    if (split) router.push({ pathname: '/(tabs)/chats', params: { open: chat } })
    else router.push({ pathname: '/chat/[id]', params: { id: chat } })
  }
  return (
    <ListGroup>
      <LinkRow icon="qr-code" tint={TILE_COLOR.cyan} title={invite.title} to="/invite" />
      {canRate && <ListRow icon="star" tint={TILE_COLOR.yellow} title={settings.rate} onPress={rateApp} />}
      {contact && (
        <ListRow
          icon="help-buoy"
          tint={TILE_COLOR.green}
          title={settings.support}
          subtitle={`@${contact.velmoId}`}
          loading={busy !== null}
          onPress={() =>
            void attempt(() => write(contact.id), { otherwise: settings.supportFailed, mark: 'support' })
          }
        />
      )}
    </ListGroup>
  )
}

/**
 * Ten seconds, the longest that sign-out may keep someone waiting before the app goes to the start
 * route anyway.
 */
const LONGEST_GOODBYE_MS = 10_000

function SignOut() {
  const { settings, common } = useI18n().text
  const { attempt, busy } = useAttempt()
  const erased = useErasedBySignOut()
  // Races logout against a timer. The timer doesn't stop logout, it only moves the person on while
  // logout may still be running.
  async function leave() {
    // Has to be set before the await, or a logout that hangs would never reach it.
    const giveUp = later(LONGEST_GOODBYE_MS, () => router.reset('/'))
    try {
      await logout()
    } finally {
      // Cancels the timer on success and on failure alike. If logout threw after two seconds and
      // the timer were left running, the route would be reset eight seconds later under someone
      // who is still signed in.
      giveUp()
    }
  }
  // Shared by the direct path and the dialog's button, so both report failures and show loading in
  // the same way.
  const start = () => void attempt(leave, { mark: 'logout' })
  function ask() {
    // Asked at the moment of the press, so the dialog speaks of what would be lost now. An empty
    // list means there is nothing to warn about, and sign-out starts without a question. With two
    // entries the dialog's text has three lines: the introduction and one for each entry.
    const lines = erased()
    if (!lines.length) return start()
    const copy = [settings.logoutErases, ...lines].join('\n')
    askConfirm(settings.logout, copy, { label: settings.logout, danger: true, onPress: start }, common.cancel)
  }
  return (
    <ListGroup>
      <ListRow
        icon="log-out"
        tint={TILE_COLOR.gray}
        title={settings.logout}
        chevron={false}
        loading={busy !== null}
        onPress={ask}
      />
    </ListGroup>
  )
}
