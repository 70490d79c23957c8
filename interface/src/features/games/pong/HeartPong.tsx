/*
 * Runs a round of heart pong. React holds the phase, the scores and the texts, while createMotion
 * moves the elements behind the refs frame by frame without a render. Starting leads from ready or
 * over to play, and a miss leads to over; hits and misses come back through the two callbacks.
 * Over then compares the result with the earlier best and the target, and can send it to the chat.
 */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { useSafeBottom } from '@/lib/layout'
import { useMessenger } from '@/providers/messenger/context'
import { goBack } from '@/router/back'
import { useStillHere } from '@/router/router'
import { usePalette } from '@/theme/provider'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import { useAttempt } from '@/ui/kit/useAttempt'
import { gameLink, tellChat } from '../invitations'
import { HeartArt, HeartHalf, PaddleArt } from '../pieces/Heart'
import { keepBest, readBest } from './best'
import css from './HeartPong.module.css'
import { createMotion, type Motion } from './motion'
import { HEART, PADDLE } from './physics'
import { type Phase, useControls } from './use-controls'

type Props = {
  /** Where the score can be sent. */
  chatId?: string
  /** The score to beat. */
  target?: number
}

/** A heart to keep in the air: every hit is a point, and makes it faster. */
export function HeartPong({ chatId, target }: Props) {
  const { text, fill } = useI18n()
  const { games } = text
  const { brandGradient } = usePalette()
  const safeBottom = useSafeBottom()
  // The phase decides what is drawn: the intro in ready, the points in play, the broken heart and
  // the result in over.
  const [phase, setPhase] = useState<Phase>('ready')
  const [score, setScore] = useState(0)
  // Passed as a function, so storage is read on the first render and not on each hit.
  const [best, setBest] = useState(readBest)
  // The best from before the round. By the time the result shows, best already includes it and
  // could no longer tell a new record.
  const [before, setBefore] = useState(0)
  // The array is new on each render but the refs in it are not, so the effect below that lists
  // them doesn't run again.
  const [heart, paddle, ripple, points] = [
    useRef<HTMLDivElement>(null),
    useRef<HTMLDivElement>(null),
    useRef<HTMLDivElement>(null),
    useRef<HTMLDivElement>(null),
  ]
  const field = useRef<HTMLDivElement>(null)
  const motion = useRef<Motion>(null)

  // Lets the motion read the latest inset whenever it measures, without being rebuilt when the
  // inset changes.
  const bottom = useEffectEvent(() => safeBottom)
  // Runs once the elements exist and before the first paint. The returned end serves as cleanup:
  // it stops the frames and the measuring on leaving.
  useLayoutEffect(() => {
    const hit = (reached: number) => {
      haptics.tap()
      setScore(reached)
    }
    const lost = (reached: number) => {
      haptics.tap()
      // Read before it is written, or the old best would be lost. With 12 known and 15 reached, 15
      // is stored, before is 12 and best is 15. With 9 reached nothing is stored and best stays
      // 12.
      const known = readBest()
      if (reached > known) keepBest(reached)
      setBefore(known)
      setBest(Math.max(known, reached))
      setPhase('over')
    }
    const parts = {
      heart: heart.current!,
      paddle: paddle.current!,
      ripple: ripple.current!,
      score: points.current!,
    }
    const made = createMotion(field.current!, parts, () => bottom(), { hit, lost })
    motion.current = made
    return made.end
  }, [heart, paddle, ripple, points])

  const start = () => {
    // Refuses while the field has no width, and the phase then stays as it is. Over uses this same
    // function to play again.
    if (!motion.current?.start()) return
    haptics.select()
    setScore(0)
    setPhase('play')
  }
  // The controls get the ref and not the motion, which is only created after this render.
  useControls(motion, phase, start)

  return (
    <main className={css.screen} aria-label={games.pong}>
      <span className={css.blob} />
      <span className={css.blob} />
      <div ref={field} className={css.field}>
        <div ref={points} className={css.points} hidden={phase !== 'play'} aria-hidden>
          {score}
        </div>
        <div ref={ripple} className={css.ripple} />
        <div ref={paddle} className={css.moving}>
          <PaddleArt {...PADDLE} colors={brandGradient} />
        </div>
        <div ref={heart} className={css.moving} data-phase={phase}>
          {phase === 'over' ? (
            <>
              <span className={css.left}>
                <HeartHalf size={HEART} side="left" />
              </span>
              <span className={css.right}>
                <HeartHalf size={HEART} side="right" />
              </span>
            </>
          ) : (
            <span className={phase === 'ready' ? css.bobs : undefined}>
              <HeartArt size={HEART} mood={score ? 'wink' : 'happy'} />
            </span>
          )}
        </div>
        <header className={css.top}>
          <Pressable className={css.close} accessibilityLabel={games.close} onPress={() => goBack('/')}>
            <Icon name="close" size={22} />
          </Pressable>
          <span className={css.best}>{fill(games.best, { score: best })}</span>
        </header>
        {phase === 'ready' && (
          <div className={css.intro}>
            <Txt variant="title" role="heading" aria-level={1}>
              {games.pong}
            </Txt>
            <Txt tone="muted">{games.pongAbout}</Txt>
            {target !== undefined && (
              <span className={css.target}>{fill(games.beat, { score: target })}</span>
            )}
            <Txt variant="headline" tone="accent">
              {games.tapToStart}
            </Txt>
            <Txt variant="caption" tone="muted">
              {games.hintWeb}
            </Txt>
          </div>
        )}
        {phase === 'over' && <Over {...{ score, best, before, target, chatId }} onAgain={start} />}
      </div>
    </main>
  )
}

type OverProps = Props & { score: number; best: number; before: number; onAgain: () => void }

function Over({ score, best, before, target, chatId, onAgain }: OverProps) {
  const { text, fill } = useI18n()
  const { games } = text
  const api = useMessenger()
  const { attempt, busy } = useAttempt()
  const stillHere = useStillHere()
  // Equalling the old best is no record, so a first round that ends at 0 isn't one either.
  const isBest = score > before
  // The target must be passed, not just reached. With a target of 10 and a score of 7 the text
  // says that 10 - 7 + 1 = 4 are left.
  const beaten = target !== undefined && score > target
  // A score of 0 is not offered for sending. Without the send button, playing again becomes the
  // main one.
  const canSend = chatId && score > 0

  // Only called when canSend holds, hence the assertion on chatId. If the message fails, the
  // rejection goes to attempt, and neither the success tap nor the way back happens.
  const send = async () => {
    await tellChat(api, chatId!, `${fill(games.share, { score })} ${gameLink('pong', score)}`)
    haptics.success()
    // Sending takes time; someone who has left the page meanwhile must not be taken back a second
    // step.
    if (stillHere()) goBack('/')
  }
  return (
    <div className={css.over} role="status">
      <HeartArt size={56} mood={isBest || beaten ? 'wink' : 'sad'} />
      <span className={css.reached}>{score}</span>
      <Txt
        variant="calloutStrong"
        className={isBest ? css.newBest : undefined}
        tone={isBest ? undefined : 'muted'}
      >
        {isBest ? games.newBest : fill(games.best, { score: best })}
      </Txt>
      {target !== undefined && (
        <Txt tone="muted">
          {beaten
            ? fill(games.beaten, { score: target })
            : fill(games.notBeaten, { left: target - score + 1, score: target })}
        </Txt>
      )}
      {canSend && (
        <PrimaryButton
          label={games.send}
          loading={busy !== null}
          onPress={() => void attempt(send, { title: '', otherwise: games.sendFailed, mark: 'send' })}
        />
      )}
      {canSend ? (
        <Pressable className={css.again} onPress={onAgain}>
          {games.again}
        </Pressable>
      ) : (
        <PrimaryButton label={games.again} onPress={onAgain} />
      )}
      {!chatId && (
        <Txt variant="caption" tone="muted">
          {games.getApp}
        </Txt>
      )}
    </div>
  )
}
