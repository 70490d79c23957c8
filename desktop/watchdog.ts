import type { BrowserWindow } from 'electron'
import { passedSince } from '@/lib/timers'
import { isOurs } from './addresses'
import { confirms, type Shell, setInCall } from './shell'
import { systemLanguage } from './texts'

const RECOVER_WINDOW_MS = 600_000
const RECOVER_LIMIT = 3
const RELOAD_STEP_MS = 1000
const HANG_MS = 30_000
const PROBE_EVERY_MS = 60_000
const PROBE_TIMEOUT_MS = 30_000
const LOAD_ABORTED = -3

const RECOVER_TEXT = {
  en: {
    hung: 'Velmo is not responding',
    hungDetail: 'You can wait or reload the window. A call in progress will be interrupted by the reload.',
    reload: 'Reload',
    wait: 'Wait',
  },
  ru: {
    hung: 'Velmo не отвечает',
    hungDetail: 'Можно подождать или перезагрузить окно. Идущий звонок при перезагрузке прервётся.',
    reload: 'Перезагрузить',
    wait: 'Подождать',
  },
  kk: {
    hung: 'Velmo жауап бермей тұр',
    hungDetail:
      'Күтуге немесе терезені қайта жүктеуге болады. Қайта жүктегенде жүріп жатқан қоңырау үзіледі.',
    reload: 'Қайта жүктеу',
    wait: 'Күту',
  },
}

/**
 * Brings back a page that died or hangs, since it lives for days and rings for calls. A page that keeps
 * dying is left alone until the person shows the window, which loads it again.
 */
export function watchRenderer(shell: Shell, window: BrowserWindow) {
  if (shell.testRun) return
  const { webContents } = window
  let reloads: number[] = []
  let reload: NodeJS.Timeout | undefined
  let question: NodeJS.Timeout | undefined
  let deadline: NodeJS.Timeout | undefined
  let hung = false
  let asking = false
  let probing = false

  function recover(reason: string) {
    if (window.isDestroyed()) return
    shell.pageLost = true
    // The call died with the page, so closing the window hides it again.
    setInCall(shell, false)
    reloads = reloads.filter(time => passedSince(time) <= RECOVER_WINDOW_MS)
    clearTimeout(reload)
    if (reloads.length >= RECOVER_LIMIT) {
      console.error('страница падает раз за разом, больше не поднимаю:', reason)
      return
    }
    reloads.push(Date.now())
    console.error('страница упала, перезагружаю:', reason)
    reload = setTimeout(() => {
      // The person may have loaded it meanwhile, and typed something.
      if (shell.pageLost && !window.isDestroyed()) webContents.reload()
    }, RELOAD_STEP_MS * reloads.length)
  }

  webContents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
    if (isMainFrame && !isSameDocument) shell.pageLost = false
  })
  webContents.on('render-process-gone', (_, { reason, exitCode }) => {
    // The deadline must not declare the next page hung.
    clearTimeout(deadline)
    markAlive()
    probing = false
    shell.pageLost = true
    if (reason !== 'clean-exit') recover(`${reason} ${exitCode}`)
  })
  webContents.on('did-fail-load', (_, code, description, address, isMainFrame) => {
    if (isMainFrame && isOurs(address) && code !== LOAD_ABORTED) recover(`${code} ${description}`)
  })

  function markHung() {
    hung = true
    // A probe may find it hung once more while the person still reads the question.
    if (!asking) question ??= setTimeout(checkHang, HANG_MS)
  }
  function markAlive() {
    hung = false
    clearTimeout(question)
    question = undefined
  }
  webContents.on('unresponsive', markHung)
  webContents.on('responsive', markAlive)

  async function checkHang() {
    question = undefined
    if (window.isDestroyed() || webContents.isCrashed()) return
    if (window.isVisible() && !window.isMinimized() && window.isFocused()) {
      const text = RECOVER_TEXT[systemLanguage(shell.host.app)]
      asking = true
      const restart = await confirms(shell, {
        type: 'warning',
        message: text.hung,
        detail: text.hungDetail,
        buttons: [text.reload, text.wait],
      }).finally(() => {
        asking = false
      })
      if (window.isDestroyed() || !hung) return
      if (!restart) {
        markHung()
        return
      }
    }
    webContents.forcefullyCrashRenderer()
  }

  /** The host notices a hang only by input that isn't taken, and a hidden window gets none. */
  async function probe() {
    if (probing || webContents.isCrashed() || webContents.isLoadingMainFrame()) return
    probing = true
    const own = setTimeout(markHung, PROBE_TIMEOUT_MS)
    deadline = own
    try {
      await webContents.executeJavaScript('0')
      if (hung) markAlive()
    } catch {
      // A page that was replaced meanwhile answers nothing.
    }
    clearTimeout(own)
    // The late answer of an earlier page says nothing about the newest probe.
    if (deadline === own) probing = false
  }
  const probes = setInterval(probe, PROBE_EVERY_MS)
  window.on('closed', () => {
    clearInterval(probes)
    clearTimeout(question)
    clearTimeout(deadline)
    clearTimeout(reload)
  })
}
