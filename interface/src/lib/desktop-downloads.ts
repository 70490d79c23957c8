import { desktopBridge } from './desktop/desktop'
import { showToast } from './toast'

type Texts = Record<'downloading' | 'downloaded' | 'failed' | 'reveal', string>

/** In one pass, so that a file called "{percent}" keeps its name. */
const fill = (template: string, values: Record<string, string>) =>
  template.replace(/\{(\w+)\}/g, (_, name) => values[name] ?? '').trim()

/** Tells how the desktop app's downloads go; `texts` is asked for every event, in the language of the moment. */
export function watchDesktopDownloads(texts: () => Texts): () => void {
  const { onDownload, revealDownload } = desktopBridge()
  const watch = onDownload?.(event => {
    const { downloading, downloaded, failed, reveal } = texts()
    const name = event.name ?? ''
    const toast = { id: `download:${name}`, patient: true }
    if (event.state === 'progressing') {
      const { received, total } = event
      const percent = total > 0 ? `${Math.min(99, Math.floor((100 * received) / total))} %` : ''
      showToast({ ...toast, text: fill(downloading, { name, percent }), sticky: true })
    }
    if (event.state === 'completed' && event.path) {
      const { path } = event
      const action = revealDownload && { label: reveal, onPress: () => revealDownload(path) }
      showToast({ ...toast, text: fill(downloaded, { name }), action })
    }
    if (event.state === 'failed') showToast({ ...toast, text: fill(failed, { name }) })
  })
  return watch ?? (() => {})
}
