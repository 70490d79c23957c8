/*
 * Fetches one author's stories for the route and shows a spinner, the player or a notice,
 * depending on the answer. `useAuthorStories` holds the request and its result; `retry` sends it
 * again, which the notice offers after a network failure and also does by itself when the network
 * returns. Every way out, from the player, the notice or the escape key, goes through the same
 * `leave`.
 */
import { useContext, useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { isNetworkError } from '@/lib/errors/errors'
import type { StoryItem } from '@/lib/messenger/areas/stories'
import { onNetworkBack } from '@/lib/net-wake'
import { whenAnswered } from '@/lib/timers'
import { useAuth } from '@/providers/auth/auth'
import { useErrorText } from '@/providers/messenger/answers'
import { useMessenger } from '@/providers/messenger/context'
import { useEscapeSteps } from '@/router/back'
import { textOf } from '@/router/params'
import { PlaceContext, router, useParams } from '@/router/router'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { StoryPlayer } from './StoryPlayer'
import css from './StoryScreen.module.css'

/** Null while they are on their way; none after a failure. */
function useAuthorStories(author: string) {
  const api = useMessenger()
  // Serves only to run the effect again; its value is not sent anywhere.
  const [turn, setTurn] = useState(0)
  const [answer, setAnswer] = useState<{ stories: readonly StoryItem[]; error?: unknown } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each turn asks again
  useEffect(() => {
    // Back to null first, which shows the spinner and unmounts the player, so the next list starts
    // with a fresh position.
    setAnswer(null)
    return whenAnswered(
      api.authorStories(author),
      stories => setAnswer({ stories }),
      error => setAnswer({ stories: [], error }),
    )
  }, [api, author, turn])
  return { answer, retry: () => setTurn(turn + 1) }
}

/** One person's stories, one after the other. */
export function StoryScreen() {
  const author = textOf(useParams().author)
  const mine = useAuth().profile?.id === author
  // Names the place in which this screen is drawn, so `leave` closes exactly that one.
  const key = useContext(PlaceContext)?.key
  const { answer, retry } = useAuthorStories(author)
  // Whatever else may lie in front by then stays.
  const leave = () => {
    router.close(key ?? '')
    return true
  }
  useEscapeSteps([leave], true)
  return (
    <main className={css.screen}>
      {!answer && <Spinner size={32} />}
      {answer && answer.stories.length > 0 && (
        <StoryPlayer stories={answer.stories} mine={mine} onLeave={leave} />
      )}
      {answer?.stories.length === 0 && <Nothing error={answer.error} onRetry={retry} onLeave={leave} />}
    </main>
  )
}

function Nothing({ error, onRetry, onLeave }: { error: unknown; onRetry: () => void; onLeave: () => void }) {
  const { stories, chat, crash } = useI18n().text
  // Only a network failure gets its own words and a retry; an empty list and other failures pass
  // null on and offer none.
  const offline = isNetworkError(error)
  const trouble = useErrorText(offline ? error : null, stories.empty)
  const again = useEffectEvent(onRetry)
  // Listens only while offline. A retry sets the answer to null, which unmounts this notice and
  // ends the listening; another failure mounts it anew.
  useEffect(() => (offline ? onNetworkBack(() => again()) : undefined), [offline])
  return (
    <>
      <Txt className={css.nothing} role="status">
        {trouble ?? stories.empty}
      </Txt>
      {offline && (
        <Pressable className={css.again} onPress={onRetry}>
          {crash.again}
        </Pressable>
      )}
      <div className={css.corner}>
        <IconButton
          icon="close"
          tone="plain"
          className={css.tool}
          accessibilityLabel={chat.back}
          onPress={onLeave}
        />
      </div>
    </>
  )
}
