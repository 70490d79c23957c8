/** The global name under which the browser hands the page its line to the stand-in. */
export const LINE = '__velmoHost'

/**
 * Runs in each new document before the page's own scripts: the host's half of the bridge scripts, and the
 * gate before whatever needs a permission. It is sent as text, so it uses nothing from outside.
 */
export function hostInPage(line: string, platform: string, argv: string[] = []) {
  type Message = { id?: string; value?: unknown; error?: string; channel?: string; values?: unknown[] }
  const scope = globalThis as unknown as Record<string | symbol, unknown>
  const post = scope[line] as ((text: string) => void) | undefined
  // Taken away before the page's scripts run, so that they don't find the raw line under this
  // name; post keeps it for the code below.
  delete scope[line]
  // Without a line nobody could answer, so nothing gets gated, and pageScript skips the preload
  // because host is undefined.
  if (!post) return
  // An answer to an earlier document of this frame must not pass for one to this document.
  const own = Math.random().toString(36)
  const waiting = new Map<string, { resolve(value: unknown): void; reject(error: Error): void }>()
  const listeners = new Map<string, CallableFunction[]>()
  let asked = 0

  const ask = (kind: string, channel: string, values: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      // The counter makes ids differ within a document, so answers may come back in any order and
      // still settle the right promise.
      asked += 1
      const id = `${own}-${asked}`
      waiting.set(id, { resolve, reject })
      post(JSON.stringify({ kind, channel, values, id }))
    })

  // Symbol.for uses the global registry, so a script evaluated in this document can find the entry
  // by the same text. A message without an id is an event for its channel's listeners; one with an
  // id settles a promise made by ask.
  Object.defineProperty(globalThis, Symbol.for(line), {
    value({ id, value, error, channel, values = [] }: Message) {
      if (id === undefined) {
        for (const listener of listeners.get(channel!) ?? []) listener({}, ...values)
        return
      }
      // An id that this document never gave out finds no asker, and the optional calls below drop
      // it.
      const asker = waiting.get(id)
      waiting.delete(id)
      if (error === undefined) asker?.resolve(value)
      else asker?.reject(new Error(error))
    },
  })

  const refuse = () => {
    throw new DOMException('Permission denied', 'NotAllowedError')
  }
  // Replaces a method with one that asks the host first, then runs the native method with the
  // caller's own this and arguments, or falls back to otherwise. The wrapper is async, so a throw
  // in otherwise reaches the page as a rejection.
  const gate = (
    owner: object | undefined,
    name: string,
    permission: string,
    otherwise: () => unknown,
    detailsOf: (wish: never) => unknown[] = () => [],
  ) => {
    const methods = owner as Record<string, (...values: unknown[]) => unknown> | undefined
    const own = methods?.[name]
    // An interface that the document lacks stays absent, so the page's own feature tests keep
    // their meaning.
    if (!own) return
    methods[name] = async function (this: unknown, ...values: unknown[]) {
      const granted = await ask('permission', permission, detailsOf(values[0] as never))
      return granted ? own.apply(this, values) : otherwise()
    }
  }
  const { mediaDevices: media, clipboard, permissions, storage, wakeLock } = navigator
  // The wish { audio: true } is sent as ['audio'], and a call without constraints as an empty
  // list.
  gate(media, 'getUserMedia', 'media', refuse, (wish: MediaStreamConstraints = {}) => [
    (['audio', 'video'] as const).filter(type => wish[type]),
  ])
  gate(wakeLock, 'request', 'screen-wake-lock', refuse)
  for (const name of ['write', 'writeText']) gate(clipboard, name, 'clipboard-sanitized-write', refuse)
  for (const name of ['read', 'readText']) gate(clipboard, name, 'clipboard-read', refuse)
  // Here a refusal is a normal result and no error: persist resolves to false, and
  // requestPermission below to 'denied'.
  gate(storage, 'persist', 'persistent-storage', () => false)
  gate(globalThis.Notification, 'requestPermission', 'notifications', () => 'denied')
  gate(globalThis.Element?.prototype, 'requestFullscreen', 'fullscreen', refuse)
  if (media) {
    const display = media.getDisplayMedia.bind(media)
    media.getDisplayMedia = async (wanted = {}) => {
      // Video counts as wanted unless it is false, audio only when named, so a call without
      // arguments sends [true, false].
      const granted = await ask('display', '', [wanted.video !== false, Boolean(wanted.audio)])
      if (!granted) throw new DOMException('Error starting capture', 'AbortError')
      return display(wanted)
    }
  }

  if (permissions) {
    const query = permissions.query.bind(permissions)
    const devices: Record<string, string> = { microphone: 'audio', camera: 'video' }
    permissions.query = async wish => {
      // 'microphone' is checked as 'media' with ['audio'], while 'notifications' goes under its
      // own name, with an undefined type that JSON turns into null.
      const type = devices[wish.name]
      const granted = await ask('check', type ? 'media' : wish.name, [type])
      // The native status object is kept, and an own property hides the state of its prototype.
      // The answer is a plain yes or no, so 'prompt' never appears.
      return Object.defineProperty(await query(wish), 'state', { value: granted ? 'granted' : 'denied' })
    }
  }

  /** The page gets copies, as from the real host's isolated world. */
  const copy = (value: unknown): unknown => {
    if (typeof value === 'function') return (...values: unknown[]) => copy(value(...values))
    if (value instanceof Promise) return value.then(copy)
    if (Array.isArray(value)) return value.map(copy)
    if (value === null || typeof value !== 'object') return value
    // Own enumerable string keys are all that is carried over, so an instance of a class arrives
    // without its prototype's methods.
    return Object.freeze(Object.fromEntries(Object.entries(value).map(([key, part]) => [key, copy(part)])))
  }
  const electron = {
    contextBridge: {
      // Left neither writable nor configurable, so the page can't replace or delete the bridge.
      exposeInMainWorld: (name: string, value: unknown) =>
        Object.defineProperty(globalThis, name, { value: copy(value), enumerable: true }),
    },
    ipcRenderer: {
      invoke: (channel: string, ...values: unknown[]) => ask('invoke', channel, values),
      send: (channel: string, ...values: unknown[]) =>
        post(JSON.stringify({ kind: 'send', channel, values })),
      on: (channel: string, listener: CallableFunction) =>
        listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
    },
  }
  const load = (name: string) => {
    if (name !== 'electron') throw new Error(`module not found: ${name}`)
    return electron
  }
  return { load, process: { env: {}, platform, argv } }
}

/** Only the top frame gets the window's bridge script. */
export function pageScript(preload: string, argv: string[]): string {
  // The outer braces keep host out of the page's global scope, and JSON.stringify turns the
  // arguments into valid literals whatever quotes they hold. The line break after preload stops a
  // closing line comment there from swallowing the brackets.
  return `{
    const host = (${hostInPage})(${JSON.stringify(LINE)}, ${JSON.stringify(process.platform)}, ${JSON.stringify(argv)})
    if (host && globalThis === top) ((require, process, exports, module) => { ${preload}
    })(host.load, host.process, {}, {})
  }`
}
