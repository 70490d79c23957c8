/*
 * Plays the desktop shell and checks which toasts its download events turn into. The stubbed
 * bridge catches the callback that the watcher registers, so a test sends events through `tell`
 * and reads the toasts in `shown`. The bridge is read once, when watching starts, so the stub has
 * to be in place before that.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { watchDesktopDownloads } from './desktop-downloads'
import { setToastHost, type ToastRequest } from './toast'

afterEach(() => vi.unstubAllGlobals())

const texts = () => ({
  downloading: 'Downloading “{name}” {percent}',
  downloaded: '“{name}” is here',
  failed: 'No “{name}”{other}',
  reveal: 'Show',
})

function watch(bridge: object) {
  const shown: ToastRequest[] = []
  setToastHost(toast => toast && shown.push(toast))
  let tell = (_: object) => {}
  const onDownload = (callback: typeof tell) => {
    tell = callback
    return () => {}
  }
  vi.stubGlobal('window', { velmoDesktop: { onDownload, ...bridge } })
  watchDesktopDownloads(texts)
  return { shown, tell: (event: object) => tell(event) }
}

test('a download is one toast, and a file keeps its odd name', () => {
  const { shown, tell } = watch({})
  const name = "$& {percent} {name} $'"
  tell({ name, state: 'progressing', received: 1000, total: 1000 })
  tell({ name, state: 'progressing', received: 1000, total: 0 })
  tell({ name, state: 'failed' })
  tell({ name, state: 'completed' })
  // 1000 of 1000 would be 100 %, but the text stops at 99. A total of 0 leaves the percentage out,
  // and trimming takes the space before it. `{other}` has no value and goes empty, and `completed`
  // without a path shows nothing.
  expect(shown.map(({ text }) => text)).toEqual([
    `Downloading “${name}” 99 %`,
    `Downloading “${name}”`,
    `No “${name}”`,
  ])
  expect(new Set(shown.map(({ id }) => id))).toEqual(new Set([`download:${name}`]))
  expect(shown.map(({ sticky }) => sticky ?? false)).toEqual([true, true, false])
})

test('a file that has arrived can be shown where the shell can do it', () => {
  const revealDownload = vi.fn()
  const { shown, tell } = watch({ revealDownload })
  tell({ name: 'a.pdf', state: 'completed', path: '/home/a.pdf' })
  shown[0]!.action!.onPress()
  expect(revealDownload).toHaveBeenCalledWith('/home/a.pdf')
  const older = watch({})
  older.tell({ name: 'a.pdf', state: 'completed', path: '/home/a.pdf' })
  expect(older.shown[0]!.action).toBeUndefined()
})
