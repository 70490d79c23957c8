/*
 * Runs the camera from the live view through taking a photo or film to the question whether to
 * keep it. Camera owns the result, Finder works the shutter, and both share the ref that says
 * something is being taken. A finished shot comes back through keep and replaces the finder with a
 * preview; from there it is handed to onDone or discarded for another try. Closing, failure and a
 * hidden window all ask that ref first, so that a film in progress is ended and delivered, not
 * lost.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import { desktopWindowState, watchDesktopWindow } from '@/lib/desktop/desktop'
import { notice } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import type { CameraWish, Shot } from '@/lib/media/camera-asked'
import { every } from '@/lib/timers'
import { stack } from '@/router/router'
import { topOf } from '@/router/stack'
import { useRestInTray } from '@/ui/films/use-film'
import { AppModal } from '@/ui/kit/AppModal'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { TabStop } from '@/ui/kit/TabStop'
import css from './Camera.module.css'
import { startFilm, takePhoto, useCamera } from './live-picture'

/**
 * onDone gets null when nothing was taken, be it by cancelling or because the camera failed.
 */
type Props = { wish: CameraWish; onDone: (shot: Shot | null) => void }

/** Shows what the camera sees, takes a photo or a film, and asks whether it is good. */
export function Camera({ wish, onDone }: Props) {
  const { camera, common } = useI18n().text
  const [shot, setShot] = useState<Shot | null>(null)
  /** Ends what is being taken, which then comes by itself; null while nothing is. */
  const taking = useRef<(() => void) | null>(null)
  // While something is being taken, the failure just ends it and leaves the rest to keep. If a
  // film still comes of it, that is shown; if nothing comes, keep notices the ended track and
  // calls this again, now with the ref cleared.
  const fail = (denied: boolean) => {
    if (taking.current) return taking.current()
    onDone(null)
    if (denied) notice(camera.denied, camera.deniedCopy)
    else notice(camera.unavailable, camera.unavailableCopy)
  }
  // The camera is asked for only while there is no shot, so it is not wanted during the preview
  // and is again after a retry.
  const live = useCamera(!shot, wish.films, fail)
  const cancel = () => onDone(null)
  const again = () => {
    // Has to be cleared by hand, since keep leaves it set for a shot that arrived. Otherwise the
    // shutter of the next finder would think it was still busy and ignore the press.
    taking.current = null
    setShot(null)
  }
  const leave = useEffectEvent(cancel)

  function keep(taken: Shot | null) {
    // Until it shows it counts as being taken: a window that closes now would throw it away.
    if (taken) return setShot(taken)
    // Nothing came of it. What had to wait during the taking is made up for now: a window hidden
    // meanwhile cancels, and a video track that has ended is reported as a failure.
    taking.current = null
    if (desktopWindowState() === 'hidden') cancel()
    else if (live?.getVideoTracks().some(({ readyState }) => readyState === 'ended')) fail(false)
  }
  // Ends what is being taken and lets it arrive; only an idle finder is closed. A shot under
  // preview is kept.
  const rest = useEffectEvent(() => {
    if (taking.current) taking.current()
    else if (!shot) cancel()
  })
  // A window that is closed into the tray must not go on filming, and what was taken stays for when it is back.
  useEffect(() => watchDesktopWindow(state => state === 'hidden' && rest()), [])
  // It stands in no screen: a call that is taken would open beneath it.
  useEffect(() => {
    // Remembers the screen on top when the camera opened. Once another one takes its place, the
    // camera closes with nothing taken.
    const { key } = topOf(stack.get())
    return stack.subscribe(() => {
      if (topOf(stack.get()).key !== key) leave()
    })
  }, [])
  return (
    <AppModal animationType="fade" accessibilityLabel={camera.modePhoto} onRequestClose={cancel}>
      <div className={css.camera}>
        {shot ? (
          <Taken shot={shot} onAgain={again} onTake={() => onDone(shot)} />
        ) : live ? (
          <Finder stream={live} wish={wish} taking={taking} onShot={keep} onFail={() => fail(false)} />
        ) : (
          <span className={css.wait}>
            <Spinner size={28} />
          </span>
        )}
        <div className={css.top}>
          <Pressable className={css.round} accessibilityLabel={common.cancel} onPress={cancel}>
            <Icon name="close" size={24} />
          </Pressable>
        </div>
      </div>
    </AppModal>
  )
}

type FinderProps = {
  stream: MediaStream
  wish: CameraWish
  taking: RefObject<(() => void) | null>
  onShot: (shot: Shot | null) => void
  onFail: () => void
}

function Finder({ stream, wish, taking, onShot, onFail }: FinderProps) {
  const { camera } = useI18n().text
  const view = useRef<HTMLVideoElement>(null)
  // The chosen mode, not whether a film is running: that is told by end.
  const [filming, setFilming] = useState(false)
  // The function that stops the running film; null while none runs. It is state besides the shared
  // ref because the foot is drawn differently during a film.
  const [end, setEnd] = useState<(() => void) | null>(null)
  useEffect(() => {
    view.current!.srcObject = stream
  }, [stream])
  // Stops the film if the finder goes away. The cleanup also runs when end returns to null, so
  // stop can be called again for a film that is already over.
  useEffect(() => () => end?.(), [end])

  async function press() {
    haptics.tap()
    // The order matters: during a film the ref is set too, so testing it first would make the
    // second press do nothing instead of stopping.
    if (end) return end()
    if (taking.current) return
    if (filming) return film()
    // A photo cannot be cut short, so its entry does nothing and merely marks the finder as busy.
    // It is set before the await, so a quick second press is already turned away.
    taking.current = () => {}
    give(await takePhoto(view.current!))
  }
  // Both photo and film end here. After unmounting, the video ref is null and the result is
  // dropped, so a closed camera does not report a shot.
  function give(shot: Shot | null) {
    setEnd(null)
    // It may have been closed meanwhile.
    if (view.current) onShot(shot)
  }
  function film() {
    try {
      // If this throws, the ref is still null, so the failure closes the camera at once and does
      // not wait for a film that never began.
      const stop = startFilm(stream, wish.longestMs, give)
      taking.current = stop
      // React would take a bare function for an updater and call it, which would stop the film as
      // soon as it started. Hence the wrapper that returns it.
      setEnd(() => stop)
    } catch {
      // The camera is gone, and nobody has said so.
      onFail()
    }
  }
  const modes = [
    [false, camera.modePhoto],
    [true, camera.modeVideo],
  ] as const
  return (
    <>
      <video ref={view} className={css.view} autoPlay playsInline muted />
      <div className={css.foot}>
        {end && <Elapsed />}
        {wish.films && !end && (
          <TabStop role="radiogroup" className={css.modes}>
            {modes.map(([mode, label]) => (
              <Pressable
                key={label}
                className={css.mode}
                accessibilityRole="radio"
                aria-checked={mode === filming}
                onPress={() => setFilming(mode)}
              >
                {label}
              </Pressable>
            ))}
          </TabStop>
        )}
        <Pressable
          className={`${css.shutter} ${filming ? css.film : ''} ${end ? css.running : ''}`}
          accessibilityLabel={filming ? camera.modeVideo : camera.modePhoto}
          aria-pressed={end !== null}
          onPress={() => void press()}
        />
      </div>
    </>
  )
}

function Elapsed() {
  const { callDuration } = useFormat()
  const [seconds, count] = useState(0)
  // Counts ticks from the moment the film began, as this is mounted only while one runs. It is for
  // display and does not decide when the film ends.
  useEffect(() => every(1000, () => count(now => now + 1)), [])
  return <span className={css.time}>{callDuration(seconds)}</span>
}

/**
 * A component of its own so that the tray hook gets a ref to a video that is really there, and
 * none is needed for photos.
 */
function TakenFilm({ address }: { address: string }) {
  const film = useRef<HTMLVideoElement>(null)
  useRestInTray(film)
  return (
    // biome-ignore lint/a11y/useMediaCaption: it was recorded a moment ago
    <video ref={film} className={css.view} src={address} controls autoPlay loop playsInline />
  )
}

type TakenProps = { shot: Shot; onAgain: () => void; onTake: () => void }

/**
 * A shot without a duration is a photo and is drawn as an image. The test is for undefined, so
 * even a film of 0 ms still gets the player.
 */
function Taken({ shot: { file, durationMs }, onAgain, onTake }: TakenProps) {
  const { common, crash } = useI18n().text
  const [address, show] = useState('')
  useEffect(() => {
    // The address keeps the file in memory until it is revoked, so it is given back when the file
    // changes or the preview closes.
    const url = URL.createObjectURL(file)
    show(url)
    return () => URL.revokeObjectURL(url)
  }, [file])
  return (
    <>
      {address &&
        (durationMs === undefined ? (
          <img className={css.view} src={address} alt="" />
        ) : (
          <TakenFilm address={address} />
        ))}
      <TabStop className={css.foot} takesFocus>
        <div className={css.choice}>
          <Pressable className={css.answer} onPress={onAgain}>
            <Icon name="refresh" size={20} />
            {crash.again}
          </Pressable>
          <Pressable className={`${css.answer} ${css.take}`} onPress={onTake}>
            <Icon name="checkmark" size={20} />
            {common.done}
          </Pressable>
        </div>
      </TabStop>
    </>
  )
}
