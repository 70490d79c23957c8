/*
 * Drives one browser page over Chromium's debugging protocol and gives it the methods and events
 * the host expects of Electron's web contents. Opening the target yields a session. Protocol
 * events from it and from the sessions of its frames and workers pass through one switch, which
 * updates the cached frames, contexts, requests and flags and emits the host's events. Calls in
 * the other direction become protocol commands on the page's session. Getters answer at once from
 * the cached state, so it is only as fresh as the last event received.
 */
import { readFileSync } from 'node:fs'
import type { BrowserWindowConstructorOptions, WebContents as HostWebContents } from 'electron'
import { command, forgetSession, onBrowser, order } from './chromium'
import { DownloadItem } from './download-item'
import { createEvent, Emitter } from './emitter'
import { ipcMain } from './messages'
import { session } from './network'
import { LINE, pageScript } from './page-script'
import { answerRequest, patternsOf, toHost, toPage } from './requests'
import { openTarget } from './targets'

/**
 * Gives the numeric code that 'did-fail-load' carries beside the error text. A text that isn't
 * listed is reported as -2.
 */
const ERROR_CODES: Record<string, number> = { 'net::ERR_ABORTED': -3, 'net::ERR_NAME_NOT_RESOLVED': -105 }

/**
 * One object stands for a frame for as long as its id is known. Its url and parent are changed in
 * place, so an event that holds the frame sees later navigations too.
 */
type Frame = { frameTreeNodeId: string; url: string; parent: Frame | null }
// biome-ignore lint/suspicious/noExplicitAny: the protocol's events have a shape of their own each
type Params = any
type OpenHandler = Parameters<HostWebContents['setWindowOpenHandler']>[0]
type PageMessage = { kind: string; channel: string; values: unknown[]; id?: string }

export class WebContents extends Emitter {
  readonly session = session.defaultSession
  /**
   * Settles when the target exists, its session is attached and the first commands have been
   * answered. Methods that await it may be called straight after construction.
   */
  readonly opened: Promise<void>
  #target = ''
  #page = ''
  /** The page's own session and those of its frames and workers. */
  readonly #sessions = new Set<string>()
  /**
   * Keyed by the protocol's frame id. The main frame's id is the target's id, which is why events
   * are compared with #target to tell whether they concern the page as a whole.
   */
  readonly #frames = new Map<string, Frame>()
  /**
   * Maps a session and a script context to the id of its frame. The key joins both, as in 'S1 3',
   * because context numbers from different sessions may coincide.
   */
  readonly #contexts = new Map<string, string>()
  /**
   * Remembers the address of each request under way, because the protocol's failure event names
   * only the request's id. Entries go when loading finishes or fails.
   */
  readonly #requests = new Map<string, { url: string; document: boolean }>()
  #loading = true
  #crashed = false
  #destroyed = false
  #zoomFactor = 1
  /**
   * True between a navigation started by the host and the first document request of the main
   * frame, which uses it up. It spares the host a 'will-navigate' for what it asked for itself.
   */
  #byHost = false
  #openHandler: OpenHandler = () => ({ action: 'deny' })
  #history = { currentIndex: 0, entries: [] as { id: number }[] }
  #debugging = false

  constructor(readonly options: BrowserWindowConstructorOptions) {
    super([
      'did-start-navigation',
      'will-navigate',
      'before-input-event',
      'will-prevent-unload',
      'did-fail-load',
      'did-finish-load',
      'dom-ready',
      'render-process-gone',
      'unresponsive',
      'responsive',
      'console-message',
      'context-menu',
      'destroyed',
    ])
    this.opened = this.#open()
    // Keeps a failed opening from ending as an unhandled rejection when nobody is waiting. Those
    // who await the promise still get the error, since this handler hangs on a separate branch.
    this.opened.catch(() => {})
  }

  async #open() {
    this.#target = await openTarget(this.options)
    const { sessionId } = await command('Target.attachToTarget', { targetId: this.#target, flatten: true })
    this.#page = sessionId
    // Listens before #watch sends its first command, so that no event these commands set off is
    // missed. Events of sessions outside the set are dropped, and the end of the target removes
    // the listener.
    const stop = onBrowser((method, params, from) => {
      if (from !== undefined && this.#sessions.has(from)) this.#receive(method, params, from)
      else if (method === 'Target.targetDestroyed' && params.targetId === this.#target) {
        stop()
        this.destroy()
      }
    })
    await this.#watch(sessionId, 'page')
  }

  /** Takes a page, frame or worker under control before it runs. */
  async #watch(own: string, type: string) {
    // Must come before the commands below: #receive is reached only for sessions in this set, and
    // enabling a part can bring events at once.
    this.#sessions.add(own)
    const { preload, additionalArguments = [] } = this.options.webPreferences ?? {}
    // Only the page itself gets the preload script. A frame gets the page script with an empty
    // bridge.
    const bridge = type === 'page' && preload ? readFileSync(preload, 'utf8') : ''
    const source = pageScript(bridge, additionalArguments)
    const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }
    // Workers get request interception and auto-attach alone. Pages and frames also report their
    // events, get the binding through which scripts call the host, and run the page script ahead
    // of each new document's own scripts.
    await Promise.all([
      order('Fetch.enable', { patterns: patternsOf(this.session) }, own),
      order('Target.setAutoAttach', attach, own),
      ...(type === 'page' || type === 'iframe'
        ? [
            ...['Page', 'Runtime', 'Network', 'Log', 'Inspector'].map(part =>
              order(`${part}.enable`, {}, own),
            ),
            order('Runtime.addBinding', { name: LINE }, own),
            order('Page.addScriptToEvaluateOnNewDocument', { source }, own),
          ]
        : []),
    ])
    // Children are attached in a paused state, so this releases them. It waits for all the
    // commands above, or the first scripts and requests could slip past the bridge and the
    // interception.
    await order('Runtime.runIfWaitingForDebugger', {}, own)
  }

  /**
   * Creates the record on first mention, so the order in which frame events arrive doesn't matter:
   * a child may name a parent that hasn't been reported yet.
   */
  #frame(id: string): Frame {
    const frame = this.#frames.get(id) ?? { frameTreeNodeId: id, url: '', parent: null }
    this.#frames.set(id, frame)
    return frame
  }

  get mainFrame() {
    return this.#frame(this.#target)
  }

  #receive(method: string, params: Params, from: string) {
    // Tells the page's session from that of a frame with a session of its own. Without it, such a
    // frame's load or crash would be reported as the page's.
    const main = from === this.#page
    switch (method) {
      case 'Target.attachedToTarget':
        // Nobody awaits this, so events of other sessions are handled while the new one is being
        // set up.
        if (params.targetInfo.type !== 'page') this.#watch(params.sessionId, params.targetInfo.type)
        break
      case 'Target.detachedFromTarget':
        this.#sessions.delete(params.sessionId)
        break
      case 'Page.windowOpen':
        this.#openHandler({ url: toHost(params.url) } as never)
        break
      case 'Page.frameAttached':
        this.#frame(params.frameId).parent = this.#frame(params.parentFrameId)
        break
      case 'Page.frameNavigated':
        this.#frame(params.frame.id).url = toHost(params.frame.url)
        // The history is read again after each main frame navigation, because canGoBack and
        // canGoForward must answer without waiting.
        if (params.frame.id === this.#target) this.#readHistory()
        break
      case 'Page.navigatedWithinDocument':
        this.#frame(params.frameId).url = toHost(params.url)
        if (params.frameId === this.#target) this.#readHistory()
        break
      // Web addresses are left out here, since their document request pauses and #mayNavigate
      // raises the event then. An address such as 'tel:1' makes no such request and is told from
      // here.
      case 'Page.frameRequestedNavigation':
        // Chromium asks nobody about these; the shell hears of them all the same.
        if (params.frameId === this.#target && !/^(https?|about|blob):/.test(params.url))
          this.emit('will-navigate', createEvent({ url: params.url, isMainFrame: true }))
        break
      case 'Page.frameStartedLoading':
        if (params.frameId === this.#target) this.#loading = true
        break
      case 'Page.frameStoppedLoading':
        if (params.frameId === this.#target) this.#loading = false
        break
      // A dialog blocks the page's scripts until it is answered, so each one gets an answer. For
      // 'beforeunload', a listener that prevents the default lets the page be left. The event of
      // other dialogs is never emitted, so they are dismissed.
      case 'Page.javascriptDialogOpening': {
        const event = createEvent()
        if (params.type === 'beforeunload') this.emit('will-prevent-unload', event)
        order('Page.handleJavaScriptDialog', { accept: event.defaultPrevented }, from)
        break
      }
      case 'Page.domContentEventFired':
        if (main) this.emit('dom-ready', createEvent())
        break
      case 'Page.loadEventFired':
        if (main) this.emit('did-finish-load', createEvent())
        break
      case 'Inspector.targetCrashed':
        if (main) this.#crash()
        break
      case 'Runtime.executionContextCreated':
        this.#contexts.set(`${from} ${params.context.id}`, params.context.auxData?.frameId)
        break
      case 'Runtime.executionContextDestroyed':
        this.#contexts.delete(`${from} ${params.executionContextId}`)
        break
      // Plain values arrive as 'value', while objects and functions have a 'description' instead.
      // Logging 'a' and 3 gives the message 'a 3'.
      case 'Runtime.consoleAPICalled': {
        const words = params.args.map(({ value, description }: Params) => value ?? description)
        this.emit('console-message', createEvent({ message: words.join(' '), level: 'info' }))
        break
      }
      case 'Log.entryAdded':
        this.emit('console-message', createEvent({ message: params.entry.text, level: params.entry.level }))
        break
      case 'Runtime.bindingCalled':
        if (params.name === LINE) this.#hear(JSON.parse(params.payload), from, params.executionContextId)
        break
      // A paused request waits until it is continued, answered or failed. If #load throws, failing
      // it here keeps the page from waiting forever.
      case 'Fetch.requestPaused':
        this.#load(params, from).catch(() => {
          order('Fetch.failRequest', { requestId: params.requestId, errorReason: 'Failed' }, from)
        })
        break
      // A redirect comes again under the same id and overwrites the entry, so a later failure is
      // reported with the last address.
      case 'Network.requestWillBeSent': {
        const document = params.type === 'Document' && params.frameId === this.#target
        this.#requests.set(params.requestId, { url: toHost(params.request.url), document })
        break
      }
      case 'Network.loadingFinished':
        this.#requests.delete(params.requestId)
        break
      case 'Network.loadingFailed':
        this.#fail(params)
        break
    }
  }

  /**
   * Loading ends here because a dead page sends no further stop event. The crashed mark stays
   * until #startNavigation clears it.
   */
  #crash() {
    this.#crashed = true
    this.#loading = false
    forgetSession(this.#page)
    this.emit('render-process-gone', createEvent(), { reason: 'crashed', exitCode: 5 })
  }

  /**
   * Tells the session's error listener of any known request, but emits 'did-fail-load' only for
   * the main frame's document. An id that isn't on record is ignored. For example,
   * 'net::ERR_NAME_NOT_RESOLVED' on the document is emitted with -105.
   */
  #fail({ requestId, errorText }: Params) {
    const request = this.#requests.get(requestId)
    this.#requests.delete(requestId)
    if (!request) return
    const { url, document } = request
    this.session.webRequest.find('error', url)?.({ url, error: errorText })
    if (document)
      this.emit('did-fail-load', createEvent(), ERROR_CODES[errorText] ?? -2, errorText, url, true)
  }

  async #load(params: Params, from: string) {
    const { request, requestId, resourceType, frameId } = params
    // Only the main frame's document can be refused by the host. Frames, pictures and other
    // requests go straight to answerRequest.
    if (resourceType === 'Document' && frameId === this.#target && !this.#mayNavigate(toHost(request.url))) {
      await command('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, from)
      return
    }
    await answerRequest(this.session, params, from)
  }

  /**
   * Reads and clears the host's mark in one go, so it covers a single request. With the mark set,
   * loadURL or reload has already announced the start; otherwise listeners are asked first and the
   * start is announced only if none prevented it.
   */
  #mayNavigate(url: string): boolean {
    const byHost = this.#byHost
    this.#byHost = false
    if (byHost) return true
    const event = createEvent({ url, isMainFrame: true, isSameDocument: false })
    this.emit('will-navigate', event)
    if (!event.defaultPrevented) this.#startNavigation(url)
    return !event.defaultPrevented
  }

  #startNavigation(url: string) {
    this.#loading = true
    this.#crashed = false
    this.emit('did-start-navigation', createEvent({ url, isMainFrame: true, isSameDocument: false }))
  }

  /** What the page's scripts ask of the host; an answer goes back to the very document that asked. */
  async #hear({ kind, channel, values, id }: PageMessage, from: string, contextId: number) {
    // The context that called decides which frame is named as the sender, so a page can't choose
    // it through the message.
    const frame = this.#frame(this.#contexts.get(`${from} ${contextId}`) ?? '')
    const event = createEvent({ sender: this, senderFrame: frame })
    if (kind === 'send') {
      ipcMain.emit(channel, event, ...values)
      return
    }
    // Success and failure both become a message with the caller's id, so a rejected handler is
    // answered as well.
    const answer = await this.#answer(kind, channel, values, frame, event).then(
      value => ({ id, value }),
      error => ({ id, error: `Error invoking remote method '${channel}': ${error}` }),
    )
    this.#tell(answer, from, contextId)
  }

  /**
   * Routes a question by its kind. Whatever isn't 'invoke', 'permission' or 'check' is taken as a
   * request to share the display. The handlers answer through callbacks, which the promises wrap.
   */
  async #answer(kind: string, channel: string, values: unknown[], frame: Frame, event: object) {
    const { permissionRequest, permissionCheck, displayRequest } = this.session
    if (kind === 'invoke') return ipcMain.answer(channel, event, values)
    if (kind === 'permission') {
      const [mediaTypes] = values
      const details = {
        isMainFrame: !frame.parent,
        requestingUrl: frame.url,
        ...(channel === 'media' && { mediaTypes }),
      }
      return new Promise(resolve =>
        permissionRequest?.(this as never, channel as never, resolve, details as never),
      )
    }
    const securityOrigin = frame.url.replace(/^(\w+:\/\/[^/]*).*/, '$1')
    if (kind === 'check') {
      const details = { isMainFrame: !frame.parent, requestingUrl: frame.url, mediaType: values[0] }
      return permissionCheck?.(this as never, channel as never, securityOrigin, details as never)
    }
    const [videoRequested, audioRequested] = values
    const request = { frame, securityOrigin, videoRequested, audioRequested, userGesture: true }
    return new Promise(resolve =>
      displayRequest?.(request as never, streams => resolve(Boolean(streams?.video))),
    )
  }

  /**
   * The message is written into the expression as JSON. The optional call does nothing in a
   * document that has no receiver. Without a context id the expression runs in the page's main
   * document.
   */
  #tell(message: object, to = this.#page, contextId?: number) {
    const expression = `globalThis[Symbol.for('${LINE}')]?.(${JSON.stringify(message)})`
    order('Runtime.evaluate', { expression, contextId }, to)
  }

  async send(channel: string, ...values: unknown[]) {
    await this.opened
    this.#tell({ channel, values })
  }

  async loadURL(address: string) {
    await this.opened
    // Set before the command is sent, because the document request can pause before the command is
    // answered.
    this.#byHost = true
    this.#startNavigation(address)
    const { errorText } = await command('Page.navigate', { url: toPage(address) }, this.#page)
    if (errorText) throw new Error(`${errorText} loading '${address}'`)
  }

  reload() {
    this.#byHost = true
    this.#startNavigation(this.getURL())
    order('Page.reload', {}, this.#page)
  }

  async executeJavaScript(expression: string) {
    await this.opened
    // Fails at once after a crash instead of sending a script to a page that has ended.
    if (this.#crashed) throw new Error('The page has ended')
    // A promise is awaited inside the page and its result comes back as a copy, so the expression
    // should end in something that can be serialised.
    const asked = { expression, awaitPromise: true, returnByValue: true, userGesture: true }
    const { result, exceptionDetails } = await command('Runtime.evaluate', asked, this.#page)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  getURL = () => this.mainFrame.url
  isCrashed = () => this.#crashed
  isDestroyed = () => this.#destroyed
  isLoadingMainFrame = () => this.#loading
  setWindowOpenHandler(handler: OpenHandler) {
    this.#openHandler = handler
  }
  replaceMisspelling() {}
  undo() {
    this.#edit('undo')
  }
  redo() {
    this.#edit('redo')
  }
  /**
   * Sends a key event that names no key and only carries an editing command, so the browser's own
   * undo or redo acts on the focused field.
   */
  #edit(command: string) {
    order('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] }, this.#page)
  }

  bringToFront() {
    order('Page.bringToFront', {}, this.#page)
  }

  /** Works on a page that hangs, too. */
  forcefullyCrashRenderer() {
    order('Page.crash', {}, this.#page)
  }

  async downloadURL(address: string) {
    const item = new DownloadItem(address)
    await item.begin()
    // Listeners get the item after begin() and before receive(), so preventing the default stops
    // the download before that second step.
    const event = createEvent()
    this.session.emit('will-download', event, item, this)
    if (!event.defaultPrevented) await item.receive()
  }

  getZoomFactor = () => this.#zoomFactor
  /**
   * The level is the power of 1.2 that gives the factor: factor 1 is level 0, and 1.44 is level 2.
   */
  getZoomLevel = () => Math.log(this.#zoomFactor) / Math.log(1.2)
  setZoomLevel(level: number) {
    this.setZoomFactor(1.2 ** level)
  }
  /** The page sees a smaller window, as with the browser's own zoom. */
  setZoomFactor(factor: number) {
    this.#zoomFactor = Math.min(5, Math.max(0.25, factor))
    // The page is laid out in the window's size divided by the factor and drawn larger by the same
    // factor. A window of 1000 by 800 at 1.25 gives the page 800 by 640.
    const { width = 800, height = 600 } = this.options
    const size = {
      width: Math.round(width / factor),
      height: Math.round(height / factor),
      deviceScaleFactor: factor,
      mobile: false,
    }
    // At exactly 1 the override is removed, so the page follows the real window again rather than
    // a fixed size.
    if (factor === 1) order('Emulation.clearDeviceMetricsOverride', {}, this.#page)
    else order('Emulation.setDeviceMetricsOverride', size, this.#page)
  }

  async #readHistory() {
    // Without an answer the last known history is kept.
    this.#history = (await order('Page.getNavigationHistory', {}, this.#page)) ?? this.#history
  }

  #step(by: number) {
    // Past either end there is no entry, so the step does nothing. The index isn't moved here; the
    // navigation event that follows brings the new history.
    const entry = this.#history.entries[this.#history.currentIndex + by]
    if (entry) order('Page.navigateToHistoryEntry', { entryId: entry.id }, this.#page)
  }

  readonly navigationHistory = {
    canGoBack: () => this.#history.currentIndex > 0,
    canGoForward: () => this.#history.currentIndex < this.#history.entries.length - 1,
    goBack: () => this.#step(-1),
    goForward: () => this.#step(1),
  }

  /**
   * Attaching and detaching only turn a mark, since the page's session is open anyway. Callers use
   * the mark to tell whether somebody else holds the channel.
   */
  readonly debugger = {
    isAttached: () => this.#debugging,
    attach: () => {
      this.#debugging = true
    },
    detach: () => {
      this.#debugging = false
    },
    sendCommand: (method: string, params?: object) => command(method, params, this.#page),
  }

  destroy() {
    // Closing the target brings its destroyed event, which calls this method again. The mark, set
    // before the command, keeps 'destroyed' from being emitted twice.
    if (this.#destroyed) return
    this.#destroyed = true
    order('Target.closeTarget', { targetId: this.#target })
    this.emit('destroyed')
  }
}
