/*
 * Plays a list of stories one by one, moving on by timer, tap or arrow key and leaving after the
 * last. A story's time starts once its photo has answered, well or not, and runs only while the
 * player is in front, not held and not removing anything. `useHold` and `useTurns` supply the
 * pause and the restart of the progress bar, and `Photo` reports when a picture is ready. A story
 * is marked as seen only if its picture decoded and was really in view.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { lockSnapshot } from '@/lib/lock/lock'
import type { StoryItem } from '@/lib/messenger/areas/stories'
import { serverNow } from '@/lib/server-time'
import { useStore } from '@/lib/store'
import { later, whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { reloadStories, seeStory } from '@/providers/messenger/stories'
import { IconButton } from '@/ui/kit/IconButton'
import { topModal } from '@/ui/kit/modal-stack'
import { useOutOfSight } from '@/ui/kit/out-of-sight'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import css from './StoryScreen.module.css'

/**
 * Counted afresh after every pause: a story held at four seconds gets five whole ones when let go.
 */
const SHOWN_MS = 5000
const HOLD_MS = 200
const HOUR = 3_600_000
const LIFE = 24 * HOUR

/**
 * Made 2 hours and 10 minutes ago, a story has 21.8 hours left and shows 22. The lower bound keeps
 * the last half hour, and anything past its end, at 1.
 */
export const hoursLeft = (createdAt: string, now: number) =>
  Math.max(1, Math.round((Date.parse(createdAt) + LIFE - now) / HOUR))

/** A finger or button that holds the story; whatever ends that, and wherever, lets it go on. */
function useHold() {
  const [held, setHeld] = useState(false)
  useEffect(() => {
    if (!held) return
    // One signal removes all four listeners at once. They sit on the window because the pointer
    // may be lifted far from where it went down.
    const over = new AbortController()
    const end = () => setHeld(false)
    for (const each of ['pointerup', 'pointercancel', 'blur'])
      window.addEventListener(each, end, { signal: over.signal })
    // A move with no button down means that the release itself was missed.
    const moved = ({ buttons }: PointerEvent) => buttons || end()
    window.addEventListener('pointermove', moved, { signal: over.signal })
    return () => over.abort()
  }, [held])
  return { held, hold: () => setHeld(true) }
}

/** Raised each time that `on` begins anew. */
function useTurns(on: boolean) {
  // Set during rendering, so React renders again before anything is painted, and the comparison
  // keeps this from looping. Only a rise adds to `turn`: on, off, on gives 1, 1, 2.
  const [last, note] = useState({ on: false, turn: 0 })
  if (last.on !== on) note({ on, turn: last.turn + Number(on) })
  return last.turn
}

type Props = { stories: readonly StoryItem[]; mine: boolean; onLeave: () => void }

export function StoryPlayer({ stories, mine, onLeave }: Props) {
  const { text, fill } = useI18n()
  const api = useMessenger()
  // Begins with the first unseen story; when all are seen, `findIndex` gives -1 and the bound
  // makes it the first one.
  const [index, go] = useState(() =>
    Math.max(
      0,
      stories.findIndex(({ seen }) => !seen),
    ),
  )
  // Needs a list with at least one story, which `StoryScreen` checks before it mounts the player.
  const story = stories[index]!
  // Carries the id, so an answer for one story never counts for the next and nothing has to be
  // reset on a step.
  const [arrived, setArrived] = useState<{ id: string; well: boolean } | null>(null)
  const here = arrived?.id === story.id ? arrived : null
  const { held, hold } = useHold()
  const [removing, setRemoving] = useState(false)
  const { attempt } = useAttempt()

  const outOfSight = useOutOfSight()
  const locked = useStore(lockSnapshot, ({ locked, covered }) => locked || covered)
  const under = useStore(topModal) !== null
  // False while the page is out of sight, the lock is on or covering, or a modal is on top; timer,
  // seen mark and keys all depend on it.
  const inFront = !outOfSight && !locked && !under
  const seen = here !== null && inFront
  const runs = seen && !held && !removing
  // Serves as the key of the progress bar, so its animation starts over together with the timer.
  const turn = useTurns(runs)

  // Forward from the last story leaves; back from the first changes nothing, so its time simply
  // runs on.
  const next = () => (index + 1 < stories.length ? go(index + 1) : onLeave())
  const previous = () => go(Math.max(0, index - 1))
  const goOn = useEffectEvent(next)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each story has its own time
  useEffect(() => (runs ? later(SHOWN_MS, goOn) : undefined), [runs, index])
  // `here.well` leaves out a broken picture: its time runs and the player moves on, but it stays
  // unseen. Holding does not matter here.
  const counts = seen && here.well && !story.seen
  useEffect(() => {
    if (counts) seeStory(api, story.id)
  }, [api, counts, story.id])

  const byKey = useEffectEvent(({ key, defaultPrevented }: KeyboardEvent) => {
    // A key that another handler has already used is left alone.
    if (defaultPrevented || !inFront) return
    if (key === 'ArrowRight') next()
    if (key === 'ArrowLeft') previous()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => byKey(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])

  function remove() {
    const { stories: words, common } = text
    // Closes over the story that was on screen when the button was pressed, so the answer to the
    // question applies to that one. If the removal fails, the steps after it are skipped and the
    // player stays; if it works, the whole player closes even when other stories remain.
    const work = async () => {
      await api.removeStory(story.id)
      haptics.select()
      // Whoever has left before may have read the list too early.
      void reloadStories(api)
      onLeave()
    }
    const yes = async () => {
      // Stops the timer, so the player does not move on while the removal is under way.
      setRemoving(true)
      await attempt(work, { title: words.remove })
      setRemoving(false)
    }
    askConfirm(words.removeAsk, '', { label: words.remove, danger: true, onPress: yes }, common.cancel)
  }

  // The current photo and the one after it are mounted, and the last story stands alone. Keys by
  // id keep the preloaded element when its turn comes, so it is not loaded again.
  return (
    <>
      {stories.slice(index, index + 2).map(each => (
        <Photo
          key={each.id}
          url={each.url}
          current={each === story}
          broken={each === story && here?.well === false}
          onArrived={well => setArrived({ id: each.id, well })}
        />
      ))}
      {!here && <Spinner size={32} />}
      <div className={css.halves}>
        {[previous, next].map((step, side) => (
          <Pressable
            key={side}
            accessibilityRole="none"
            className={css.half}
            delayLongPress={HOLD_MS}
            onLongPress={hold}
            onPress={step}
          />
        ))}
      </div>
      <div className={css.top}>
        <div className={css.bars} aria-hidden>
          {stories.map(({ id }, i) => (
            <span key={id} className={css.bar} data-full={i < index || undefined}>
              {i === index && here && (
                <i key={turn} className={css.progress} data-rests={!runs || undefined} />
              )}
            </span>
          ))}
        </div>
        <div className={css.line}>
          <Txt variant="caption" className={css.expires}>
            {fill(text.stories.expires, { hours: hoursLeft(story.createdAt, serverNow()) })}
          </Txt>
          {story.views > 0 && <Txt variant="caption">{fill(text.stories.views, { count: story.views })}</Txt>}
          {mine && (
            <IconButton
              icon="trash-outline"
              tone="plain"
              size={40}
              className={css.tool}
              accessibilityLabel={text.stories.remove}
              disabled={removing}
              onPress={remove}
            />
          )}
          <IconButton
            icon="close"
            tone="plain"
            size={40}
            className={css.tool}
            accessibilityLabel={text.chat.back}
            onPress={onLeave}
          />
        </div>
      </div>
      {story.caption && (
        <Txt className={css.caption} dir="auto">
          {story.caption}
        </Txt>
      )}
    </>
  )
}

type PhotoProps = { url: string; current: boolean; broken: boolean; onArrived: (well: boolean) => void }

/** Loads before its turn comes, and tells once it is both there and wanted. */
function Photo({ url, current, broken, onArrived }: PhotoProps) {
  const box = useRef<HTMLDivElement>(null)
  // `onArrived` is a new function on each render; through the effect event the effect depends on
  // `current` alone.
  const tell = useEffectEvent(onArrived)
  useEffect(() => {
    if (!current) return
    // Relies on `Picture` rendering an `img` straight away, since it is looked up as soon as the
    // photo becomes current.
    const image = box.current!.querySelector('img')!
    // `decode` resolves once the picture can be painted without delay and rejects when it cannot
    // be loaded or decoded.
    return whenAnswered(
      image.decode(),
      () => tell(true),
      () => tell(false),
    )
  }, [current])
  return (
    <div ref={box} className={css.photo} data-hidden={!current || broken || undefined}>
      <Picture src={url} />
    </div>
  )
}
