import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef } from 'react'
import css from './mini-app.module.css'
import { type MiniAppEvent, parseMiniAppEvent } from './protocol'

export type FrameHandle = { send(eventType: string, eventData?: object): void }

type Props = {
  /** Another one needs another frame: in the same one it would add a step to the browser's history. */
  url: string
  onEvent: (event: MiniAppEvent) => void
  onLoaded: () => void
  /** It talks without end, which would leave no time for anything else, not even to close it. */
  onFlood: () => void
  ref: Ref<FrameHandle>
}

const SANDBOX =
  'allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox allow-modals allow-pointer-lock allow-downloads'
const PERMISSIONS =
  "autoplay; fullscreen; clipboard-write; gamepad; camera 'none'; microphone 'none'; geolocation 'none'; payment 'none'"

const MOST_MESSAGES = 2000
// Long enough that a slow machine, which hears fewer of them in a second, notices too.
const WITHIN_MS = 3000

/** A bot's page, which reaches nothing of ours but by messages. */
export function MiniAppFrame({ url, onEvent, onLoaded, onFlood, ref }: Props) {
  const frame = useRef<HTMLIFrameElement>(null)
  const speaks = useRef(false)
  const heard = useRef({ count: 0, since: 0 })
  const { origin } = new URL(url)

  const hear = useEffectEvent(({ source, origin: from, data }: MessageEvent) => {
    if (!source || source !== frame.current?.contentWindow || from !== origin) return
    speaks.current = true
    const now = performance.now()
    if (now - heard.current.since > WITHIN_MS) heard.current = { count: 0, since: now }
    heard.current.count += 1
    if (heard.current.count > MOST_MESSAGES) return onFlood()
    const event = parseMiniAppEvent(data)
    if (event) onEvent(event)
  })
  useEffect(() => {
    const listen = (event: MessageEvent) => hear(event)
    window.addEventListener('message', listen)
    return () => window.removeEventListener('message', listen)
  }, [])

  useImperativeHandle(
    ref,
    () => ({
      send(eventType, eventData) {
        // Until the page has spoken, another document may stand there, and browsers complain of each message.
        if (!speaks.current) return
        const message = JSON.stringify({ eventType, eventData: eventData ?? null })
        frame.current?.contentWindow?.postMessage(message, origin)
      },
    }),
    [origin],
  )

  return (
    <iframe
      ref={frame}
      className={css.frame}
      title="mini-app"
      src={url}
      sandbox={SANDBOX}
      allow={PERMISSIONS}
      referrerPolicy="strict-origin"
      onLoad={onLoaded}
    />
  )
}
