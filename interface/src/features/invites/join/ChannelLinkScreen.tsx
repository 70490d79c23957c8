/*
 * Looks up a channel or group by its handle and then either leaves for another screen or shows a
 * preview in place. Someone who has joined goes to the chat, at the given post if there is one.
 * Others get the preview here, or beside the chat list where the layout is split. Until that is
 * settled the screen shows loading, a network failure with a retry, or that nothing was found.
 */
import { useEffect, useRef } from 'react'
import { ChannelPreview } from '@/features/feed/entry'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import { useSplitChats } from '@/lib/layout'
import type { ChannelCard } from '@/lib/messenger/areas/channels'
import { useMessenger } from '@/providers/messenger/context'
import { createFollowed, useFollowed } from '@/providers/messenger/followed'
import { goBack } from '@/router/back'
import { router, useFocused } from '@/router/router'
import { useOpenConversation } from '@/ui/conversation/useOpenConversation'
import { EmptyState } from '@/ui/kit/EmptyState'
import { Screen } from '@/ui/kit/Screen'
import { Failed, Loading } from '@/ui/kit/states'

const cards = createFollowed<ChannelCard>({ ask: (api, handle) => api.findChannel(handle) })

type Props = {
  handle: string
  /** The message to show once the chat is open. */
  post?: string
}

/** A public channel or group by its address: its chat for those who are in it, else a look into it. */
export function ChannelLinkScreen({ handle, post }: Props) {
  const api = useMessenger()
  const { channels, invite } = useI18n().text
  const split = useSplitChats()
  const focused = useFocused()
  const { value: card, fresh, error, loading, reload } = useFollowed(cards, handle, !api.placeholder)
  const open = useOpenConversation()

  // What was known of an earlier visit may be over.
  const known = fresh ? card : null
  // A preview stays on this screen in just one case: a fresh card, not joined, without the split
  // layout.
  const moves = known !== null && (known.joined || split)
  const moved = useRef(false)
  // Without a dependency list this runs after every render, and the ref is what keeps it to one
  // navigation. An unfocused screen waits, so it does not pull the person away from what lies on
  // top of it.
  useEffect(() => {
    if (!moves || !focused || moved.current) return
    moved.current = true
    if (known.joined) open(known.id, post)
    else router.dismissTo({ pathname: '/(tabs)/chats', params: { preview: known.handle } })
  })

  if (known && !moves)
    return <ChannelPreview handle={handle} card={known} onSubscribed={id => open(id, post)} />
  // A known card that is about to move falls through to here and shows loading, so nothing flashes
  // up before the navigation.
  const back = { label: invite.back, onPress: () => goBack() }
  return (
    <Screen title={`@${handle}`}>
      {isNetworkError(error) && !known ? (
        <Failed error={error} onRetry={reload} />
      ) : known || loading || (card && error === null) ? (
        <Loading />
      ) : (
        <EmptyState
          icon="megaphone-outline"
          title={channels.notFound}
          copy={channels.notFoundCopy}
          action={back}
        />
      )}
    </Screen>
  )
}
