/*
 * Edits the settings of one invite link or makes a new one, with the same form for both. For an
 * existing link, `Known` first fetches its current state, since the form copies its fields once
 * and would not pick up later values. Saving turns the fields into settings, sends them as an
 * update or through `createLinkOnce`, and then leaves for the list. The primary link shows only
 * the approval switch; name, expiry and limit belong to the others.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { notice } from '@/lib/dialogs'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { inviteUrl, shortLink } from '@/lib/links/invite'
import type { Invite, InviteSettings } from '@/lib/messenger/areas/invites'
import { serverNow } from '@/lib/server-time'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { useStillHere } from '@/router/router'
import { JoinByRequest } from '@/ui/conversation/JoinByRequest'
import { useInvites } from '@/ui/conversation/useInvites'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { useAttempt } from '@/ui/kit/useAttempt'
import { useUnsaved } from '@/ui/kit/useUnsaved'
import { createLinkOnce } from './create-link'
import { hasExpired, useLinkWords } from './link-words'

const NAME_LENGTH = 32
/**
 * In milliseconds, to be added to a time stamp: the week below comes to 168 × 3,600,000 =
 * 604,800,000.
 */
const HOUR = 3_600_000

/** In the order to show. */
const TERMS = { never: null, hour: HOUR, day: 24 * HOUR, week: 168 * HOUR }
/**
 * `keep` stands for the expiry the link already has, which need not match one of the fixed spans.
 */
type Term = 'keep' | keyof typeof TERMS
const terms = Object.keys(TERMS) as (keyof typeof TERMS)[]

/**
 * `null` means no limit.
 */
const LIMITS: readonly (number | null)[] = [null, 1, 10, 100]

type Props = {
  conversationId: string
  /** The link's id; `new` for one to be made. */
  edit: string
  title: string
}

export const LinkEditor = (props: Props) =>
  props.edit === 'new' ? <Form {...props} link={null} /> : <Known {...props} />

/** Waits for the link as it is now, and leaves where there is none: its form would make another one. */
function Known(props: Props) {
  const api = useMessenger()
  const { common } = useI18n().text
  const { conversationId: id, edit } = props
  const [link, setLink] = useState<Invite | null>(null)
  const stillHere = useStillHere()

  useEffect(() => {
    // Cleared on cleanup, so an answer for an earlier link or a closed screen neither fills the
    // form nor shows an error.
    let here = true
    async function load() {
      const found = (await api.listInvites(id)).find(each => each.id === edit && !each.revokedAt)
      // Thrown so that a missing or revoked link takes the same way out as a failed request: back
      // to the list, with a notice.
      if (!found) throw new Error('invite_invalid')
      if (here) setLink(found)
    }
    load().catch(error => {
      if (!here) return
      // Goes back only if the person is still on this screen; otherwise it would take them away
      // from wherever they went meanwhile.
      if (stillHere()) goBack({ pathname: '/invites/[id]', params: { id } })
      notice(common.error, errorText(error, common.retry))
    })
    return () => {
      here = false
    }
  }, [api, id, edit, common, stillHere])

  if (link) return <Form {...props} link={link} />
  return (
    <Screen narrow title={props.title}>
      <Loading />
    </Screen>
  )
}

function Form({ conversationId, title, link }: Props & { link: Invite | null }) {
  const api = useMessenger()
  const { text, locale } = useI18n()
  const { joinLinks, profile, common } = text
  const { until } = useLinkWords()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  const links = useRef<readonly Invite[] | null>(null)
  // Renewed on each render, because `create` is made once and reads the list through this ref when
  // saving. A plain variable would leave it with the list of the first render.
  links.current = useInvites(conversationId, link === null).value
  // Kept in state for the whole life of the form. It remembers an attempt whose answer got lost,
  // and a new one per render would forget that and could make a second link.
  const [create] = useState(() => createLinkOnce(api, conversationId, () => links.current))

  // The starting values, also used to tell whether something changed. An expired link starts at
  // `never`, since `keep` would only save the past date again.
  const before = {
    name: link?.title ?? '',
    asks: link?.needsApproval ?? false,
    term: (link?.expiresAt && !hasExpired(link) ? 'keep' : 'never') as Term,
    limit: link?.usageLimit ?? null,
  }
  const [name, setName] = useState(before.name)
  const [asks, setAsks] = useState(before.asks)
  const [term, setTerm] = useState(before.term)
  const [limit, setLimit] = useState(before.limit)
  const changed =
    name !== before.name || asks !== before.asks || term !== before.term || limit !== before.limit
  // Not while busy: `save` leaves the screen itself before its attempt is over, and that must not
  // count as dropping changes.
  useUnsaved(changed && busy === null)

  // Adds a limit set to some other number, so it can stay chosen: 25 gives no limit, 1, 10, 100
  // and 25.
  const limits = LIMITS.includes(before.limit) ? LIMITS : [...LIMITS, before.limit]
  const isPrimary = link?.primary === true

  // Counts from the server's time, so a wrong clock on the device does not shift the expiry. `day`
  // saved at 12:00 ends at 12:00 the day after; `never` has no span and gives null.
  function end(): string | null {
    if (term === 'keep') return link?.expiresAt ?? null
    const span = TERMS[term]
    return span ? new Date(serverNow() + span).toISOString() : null
  }
  // With approval on, no limit is sent, in line with the hidden choice below. The chosen number
  // stays in the state, so switching approval off again brings it back. For the primary link,
  // expiry and limit are left out altogether.
  const settings = (): InviteSettings =>
    isPrimary
      ? { title: '', needsApproval: asks }
      : { title: name.trim(), needsApproval: asks, expiresAt: end(), usageLimit: asks ? null : limit }

  const save = () =>
    attempt(
      async () => {
        // `void` turns the result of an update into undefined, so only a newly made link, known by
        // its token, leads to the notice at the end.
        const made = link ? void (await api.updateInvite(link.id, settings())) : await create(settings())
        haptics.tap()
        // The notice comes after leaving and does not depend on `stillHere`: someone who has
        // already gone elsewhere still learns that the link was made.
        if (stillHere()) goBack({ pathname: '/invites/[id]', params: { id: conversationId } })
        if (made) notice(joinLinks.created, shortLink(inviteUrl(made)))
      },
      { title: profile.saveFailed, mark: 'save' },
    )

  return (
    <Screen narrow title={title}>
      {!isPrimary && (
        <ListGroup header={joinLinks.name} footer={joinLinks.nameHint}>
          <ListField
            value={name}
            onChangeText={setName}
            placeholder={joinLinks.namePlaceholder}
            accessibilityLabel={joinLinks.name}
            maxLength={NAME_LENGTH}
            enterKeyHint="done"
            onSubmitEditing={() => void save()}
          />
        </ListGroup>
      )}
      <JoinByRequest on={asks} onChange={setAsks} />
      {!isPrimary && (
        <ListGroup header={joinLinks.expires} inset={ROW_PAD}>
          {before.term === 'keep' && (
            <Choice
              title={until(link!.expiresAt!)}
              chosen={term === 'keep'}
              onPress={() => setTerm('keep')}
            />
          )}
          {terms.map(each => (
            <Choice key={each} title={joinLinks[each]} chosen={term === each} onPress={() => setTerm(each)} />
          ))}
        </ListGroup>
      )}
      {!isPrimary && !asks && (
        <ListGroup header={joinLinks.limit} inset={ROW_PAD}>
          {limits.map(each => (
            <Choice
              key={each}
              title={each?.toLocaleString(locale) ?? joinLinks.noLimit}
              chosen={limit === each}
              onPress={() => setLimit(each)}
            />
          ))}
        </ListGroup>
      )}
      <PrimaryButton
        label={link ? common.save : joinLinks.create}
        loading={busy !== null}
        onPress={() => void save()}
      />
    </Screen>
  )
}

/**
 * One option of a group in which exactly the chosen value is marked; the row holds no state
 * itself.
 */
const Choice = ({ title, chosen, onPress }: { title: string; chosen: boolean; onPress: () => void }) => (
  <ListRow title={title} accessibilityRole="radio" checked={chosen} onPress={onPress} />
)
