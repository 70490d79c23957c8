/*
 * Builds the settings page of one group or channel out of sections that appear by right, kind and
 * role. The name and description are drafts held by `useWords` and go out together through the
 * save button, while switches, type and orbit are sent as soon as they are touched. Most sections
 * get the same `conversation` and `actions`, so a change started in one is known to the others
 * through `busy`. Results come back as a new `conversation` from the parent, by way of `reload` or
 * `learn`.
 */
import { useI18n } from '@/i18n/i18n'
import { CHANNEL_LANGUAGES, channelLanguageNames } from '@/lib/media-kinds/channel-languages'
import { LONGEST } from '@/lib/messenger/lengths'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { may } from '@/lib/messenger/rights'
import { router } from '@/router/router'
import { chooseLanguage } from '@/ui/conversation/choose-language'
import { JoinByRequest } from '@/ui/conversation/JoinByRequest'
import { type ConversationActions, useConversationActions } from '@/ui/conversation/useConversationActions'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD, TILE_COLOR } from '@/ui/kit/list-metrics'
import { Pressable } from '@/ui/kit/Pressable'
import { Screen } from '@/ui/kit/Screen'
import { Spinner } from '@/ui/kit/Spinner'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { BrowseSection } from './BrowseSection'
import { Face } from './Face'
import { MirrorSection } from './MirrorSection'
import { Orbits } from './Orbits'
import { SwitchRow } from './SwitchRow'
import css from './settings.module.css'
import { useOrbit } from './useOrbit'
import { type Learn, useWords } from './useWords'
import { Ways } from './Ways'

/**
 * Caps what the description field accepts; the cap for the name comes from the shared `LONGEST`
 * instead.
 */
const ABOUT_LENGTH = 300
const ABOUT_HEIGHT = 88

type Props = { conversation: ConversationView; reload: () => Promise<unknown>; learn: Learn }

export function Settings({ conversation, reload, learn }: Props) {
  const { about, common } = useI18n().text
  // Made once for the whole page. `busy` holds the mark of the running change, and a row compares
  // it with its own mark to know whether to show progress.
  const actions = useConversationActions(conversation, reload)
  const words = useWords(conversation, reload, learn)
  // The draft stops counting as unsaved while a save runs. If that save fails the typed words are
  // still there, `saving` drops and they count again.
  useUnsaved(words.changed && !words.saving)
  // Called whether or not the picker is shown, since hooks may not be conditional. `Face` gets the
  // same value, so picture and picker agree on a choice that is still on its way.
  const orbit = useOrbit(conversation, reload, learn)
  const isChannel = conversation.kind === 'channel'
  const info = may(conversation, 'info')
  // Who loses the right while typing may still copy it out.
  const writes = info || words.changed
  const section = { conversation, actions }
  // A `decoration` of null still shows the orbit picker, because null means none is chosen; only
  // undefined hides it. `Ways` is rendered without a condition, as it checks the rights for its
  // rows itself.
  return (
    <Screen
      narrow
      title={isChannel ? about.channelSettings : about.groupSettings}
      right={
        writes && (
          <Pressable
            className={css.save}
            hitSlop={8}
            disabled={!words.canSave}
            accessibilityLabel={common.save}
            aria-busy={words.saving || undefined}
            onPress={() => void words.save()}
          >
            {words.saving ? <Spinner /> : common.save}
          </Pressable>
        )
      }
    >
      {info && <Face {...section} orbit={orbit.orbit} reload={reload} />}
      {info && conversation.decoration !== undefined && <Orbits isChannel={isChannel} {...orbit} />}
      {writes && <Words isChannel={isChannel} {...words} />}
      {info && !isChannel && <GroupType {...section} />}
      <Ways {...section} />
      {actions.primary && (
        <JoinByRequest on={actions.primary.needsApproval} onChange={() => void actions.toggleApproval()} />
      )}
      {info && <Rules {...section} />}
      {info && isChannel && conversation.isPublic === true && <PublicChannel {...section} />}
      {conversation.myRole === 'owner' && <Removal {...section} />}
    </Screen>
  )
}

/**
 * Shows the drafts of `useWords` and keeps no state of its own. Enter in the name field saves the
 * description too, and needs no check here because `save` returns at once when `canSave` is false.
 */
function Words({ isChannel, title, about, save }: ReturnType<typeof useWords> & { isChannel: boolean }) {
  const { channels, about: texts } = useI18n().text
  return (
    <>
      <ListGroup header={channels.nameLabel}>
        <ListField
          value={title.value}
          onChangeText={title.type}
          placeholder={isChannel ? channels.namePlaceholder : undefined}
          accessibilityLabel={channels.nameLabel}
          maxLength={LONGEST.conversation}
          autoCorrect={false}
          enterKeyHint="done"
          onSubmitEditing={() => void save()}
        />
      </ListGroup>
      <ListGroup header={channels.aboutLabel} footer={texts.descriptionFooter}>
        <ListField
          multiline
          minHeight={ABOUT_HEIGHT}
          value={about.value}
          onChangeText={about.type}
          placeholder={isChannel ? channels.aboutPlaceholder : undefined}
          accessibilityLabel={channels.aboutLabel}
          maxLength={ABOUT_LENGTH}
        />
      </ListGroup>
    </>
  )
}

type SectionProps = { conversation: ConversationView; actions: ConversationActions }

/**
 * Switches a group between open and closed at once, without the save button. The checked row
 * follows the stored `isPublic`, so it moves only when a new `conversation` arrives.
 */
function GroupType({ conversation, actions: { on, busy } }: SectionProps) {
  const { about } = useI18n().text
  // A missing `isPublic` counts as closed here.
  const isOpen = conversation.isPublic === true
  // The spinner sits on the row being switched to: with a closed group and `busy` at 'public', the
  // open row loads and the closed row keeps its check mark.
  const type = (title: string, open: boolean) => (
    <ListRow
      title={title}
      accessibilityRole="radio"
      checked={isOpen === open}
      loading={busy === 'public' && isOpen !== open}
      onPress={() => {
        // The action is a toggle, not a setter, so pressing the row that is already checked would
        // otherwise switch the group to the other type.
        if (isOpen !== open) void on?.togglePublic()
      }}
    />
  )
  return (
    <ListGroup
      inset={ROW_PAD}
      header={about.typeGroup}
      footer={isOpen ? about.openFooterGroup : about.closedFooterGroup}
    >
      {type(about.openGroup, true)}
      {type(about.closedGroup, false)}
    </ListGroup>
  )
}

/** What goes on in it, as switches. */
function Rules({ conversation, actions: { on, busy } }: SectionProps) {
  const { about, comments, postQueue, topics } = useI18n().text
  // Missing fields have different meanings: `canPost` and `commentsOff` leave the comments switch
  // visible and on, `adult` and `topicsOn` read as off, and a missing `suggestionsOn` hides its
  // switch.
  const { kind, canPost, commentsOff, suggestionsOn, adult, topicsOn } = conversation
  // Has to stay above the rows, which read handlers such as `on.toggleComments` directly, and
  // below the hook, which must run on each render.
  if (!on) return null
  const isChannel = kind === 'channel'
  // Spread into each switch so that it can compare `busy` with its `mark`: at 'topics', only the
  // topics switch loads and shows the opposite of its stored value.
  const row = { busy }
  return (
    <>
      <ListGroup>
        {isChannel && canPost !== false && (
          <SwitchRow
            {...row}
            mark="comments"
            icon="chatbubbles"
            tint={TILE_COLOR.green}
            title={comments.title}
            on={commentsOff !== true}
            onFlip={on.toggleComments}
          />
        )}
        {isChannel && suggestionsOn !== undefined && (
          <SwitchRow
            {...row}
            mark="suggestions"
            icon="mail"
            tint={TILE_COLOR.blue}
            title={postQueue.toggle}
            on={suggestionsOn}
            onFlip={on.toggleSuggestions}
          />
        )}
        <SwitchRow
          {...row}
          mark="adult"
          icon="eye-off"
          tint={TILE_COLOR.red}
          title={about.adult}
          on={adult === true}
          onFlip={on.toggleAdult}
        />
      </ListGroup>
      {!isChannel && (
        <ListGroup footer={topicsOn ? topics.turnOffCopy : topics.turnOnCopy}>
          <SwitchRow
            {...row}
            mark="topics"
            icon="albums"
            tint={TILE_COLOR.purple}
            title={topics.listTitle}
            on={topicsOn === true}
            onFlip={on.toggleTopics}
          />
        </ListGroup>
      )}
    </>
  )
}

/** How others come across it. */
function PublicChannel({ conversation, actions: { on, busy } }: SectionProps) {
  // The whole `text` is kept because `chooseLanguage` takes it as an argument.
  const { text } = useI18n()
  const { about, badges, channels } = text
  // `inFeed` counts as on unless it is false. The description and picture reach `BrowseSection`
  // only as a string saying whether each exists: a description without a picture gives
  // 'true,false', which compares by value between renders.
  const { id, language, inFeed, description, avatarUrl } = conversation
  // A language outside the list gives undefined, and the row then stays without a value; only a
  // `language` that is itself undefined hides the row.
  const known = CHANNEL_LANGUAGES.find(code => code === language)
  return (
    <>
      {language !== undefined && (
        <ListGroup footer={channels.languageHint}>
          <ListRow
            icon="language"
            tint={TILE_COLOR.indigo}
            title={channels.languageLabel}
            value={known && channelLanguageNames[known]}
            loading={busy === 'language'}
            onPress={() => chooseLanguage(text, code => void on?.setLanguage(code))}
          />
        </ListGroup>
      )}
      <BrowseSection conversationId={id} face={[Boolean(description), Boolean(avatarUrl)].join()}>
        <ListGroup footer={about.inFeedFooter}>
          <SwitchRow
            busy={busy}
            mark="feed"
            icon="compass"
            tint={TILE_COLOR.blue}
            title={about.inFeed}
            on={inFeed !== false}
            onFlip={() => on?.toggleFeed()}
          />
        </ListGroup>
      </BrowseSection>
      <MirrorSection conversationId={id} />
      <ListGroup>
        <ListRow
          icon="ribbon"
          tint={TILE_COLOR.orange}
          title={badges.channelTitle}
          onPress={() => router.push({ pathname: '/badge', params: { c: id } })}
        />
      </ListGroup>
    </>
  )
}

/**
 * The press goes straight to `on.remove`, so a confirmation or a move to another screen has to
 * come from that action. Without actions the row has no handler.
 */
function Removal({ conversation, actions: { on, busy } }: SectionProps) {
  const { about, channels } = useI18n().text
  const isChannel = conversation.kind === 'channel'
  return (
    <ListGroup footer={isChannel ? channels.deleteChannelHint : about.deleteGroupHint}>
      <ListRow
        danger
        chevron={false}
        title={isChannel ? channels.deleteChannel : about.deleteGroup}
        loading={busy === 'remove'}
        onPress={on?.remove}
      />
    </ListGroup>
  )
}
