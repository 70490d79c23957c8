/*
 * Collects what a new channel needs and hands it to `make`, which checks the words, creates the
 * channel and opens it. The fields hold the raw text; the trimmed title, the cleaned handle and
 * `ready` are worked out anew on each render. `create` uses those derived values, so what is sent
 * is what was checked.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { worksWithoutFinger } from '@/lib/last-press'
import { cleanHandle, isHandle } from '@/lib/links/handle'
import { channelLanguageNames, defaultChannelLanguage } from '@/lib/media-kinds/channel-languages'
import { LONGEST } from '@/lib/messenger/lengths'
import { useMessenger } from '@/providers/messenger/context'
import { AddressField } from '@/ui/conversation/AddressField'
import { chooseLanguage } from '@/ui/conversation/choose-language'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Txt } from '@/ui/kit/Txt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { useCreate } from './useCreate'

/**
 * Limits the raw text in the field; `create` trims it afterwards, so what is sent can only be
 * shorter.
 */
const ABOUT_LENGTH = 300
const ABOUT_HEIGHT = 92

/** A channel, where only its owner posts. */
export function ChannelForm() {
  const api = useMessenger()
  const { text, uiLanguage } = useI18n()
  const { channels, channelType } = text
  const [name, setName] = useState('')
  const [isPublic, setPublic] = useState(true)
  const [address, setAddress] = useState('')
  // The initialiser runs once, so switching the interface language later doesn't overwrite a
  // language already picked.
  const [language, setLanguage] = useState(() => defaultChannelLanguage(uiLanguage))
  const [about, setAbout] = useState('')
  const { make, busy } = useCreate()
  // Spaces alone don't count as typed, nor do the type and the language. It is off while busy,
  // because `make` leaves the form for the new channel during that time.
  useUnsaved([name, address, about].some(typed => typed.trim()) && !busy)

  const title = name.trim()
  const handle = cleanHandle(address)
  // Counted after trimming: " a " has length 1 and is not enough, "My" is. The address matters
  // only for a public channel, so a private one is ready with the field empty or half typed.
  const ready = title.length >= 2 && (!isPublic || isHandle(handle)) && !busy

  function create() {
    // The address field submits here too, past the disabled state of the button, so the check has
    // to be repeated.
    if (!ready) return
    // An address typed before switching to private stays in the state, and comes back on switching
    // again, but is not sent as the channel's address.
    const wanted = isPublic ? handle : ''
    void make({
      kind: 'channel',
      title,
      words: [name, about, handle],
      create: () => api.createChannel(title, wanted, about.trim(), isPublic, language),
      failed: channels.createFailed,
    })
  }

  // Both rows share one boolean. With `isPublic` false, the private row compares false with false
  // and is checked, while the public one is not; so exactly one is checked at a time.
  const type = (label: string, open: boolean) => (
    <ListRow
      title={label}
      accessibilityRole="radio"
      checked={isPublic === open}
      disabled={busy}
      onPress={() => setPublic(open)}
    />
  )
  // The name's error shows at exactly one character: an untouched field has length 0 and isn't
  // scolded, and from 2 on the title is long enough. The address field is taken out for a private
  // channel, but its text lives in this component and survives that.
  return (
    <Screen narrow title={channels.newTitle}>
      <Txt tone="muted">{channels.newLead}</Txt>
      <ListGroup
        header={channels.nameLabel}
        footer={title.length === 1 && text.dbErrors.bad_title}
        footerTone="danger"
      >
        <ListField
          value={name}
          onChangeText={setName}
          placeholder={channels.namePlaceholder}
          accessibilityLabel={channels.nameLabel}
          maxLength={LONGEST.conversation}
          autoFocus={worksWithoutFinger()}
        />
      </ListGroup>
      <ListGroup
        inset={ROW_PAD}
        header={channelType.title}
        footer={isPublic ? channelType.publicCopy : channelType.privateCopy}
      >
        {type(channelType.public, true)}
        {type(channelType.private, false)}
      </ListGroup>
      {isPublic && (
        <AddressField
          header={channels.handleLabel}
          value={address}
          onChange={setAddress}
          onSubmit={create}
          placeholder="mychannel"
          hint={channels.handleHint}
          explains={false}
        />
      )}
      <ListGroup footer={channels.languageHint}>
        <ListRow
          icon="language"
          tint={TILE_COLOR.indigo}
          title={channels.languageLabel}
          value={channelLanguageNames[language]}
          disabled={busy}
          onPress={() => chooseLanguage(text, setLanguage)}
        />
      </ListGroup>
      <ListGroup header={channels.aboutLabel} footer={channels.newNote}>
        <ListField
          multiline
          minHeight={ABOUT_HEIGHT}
          value={about}
          onChangeText={setAbout}
          placeholder={channels.aboutPlaceholder}
          accessibilityLabel={channels.aboutLabel}
          maxLength={ABOUT_LENGTH}
        />
      </ListGroup>
      <PrimaryButton label={channels.create} disabled={!ready} loading={busy} onPress={create} />
    </Screen>
  )
}
