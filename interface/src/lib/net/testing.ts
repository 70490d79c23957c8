/*
 * Plays the browser's upload object by turning `send` into one `request` and reporting back
 * through the fields that `putBytes` reads.
 */
import { request } from './request'

/** For tests without a page: an `XMLHttpRequest` for uploads, on `fetch`. */
export class PageRequest {
  upload: { onprogress?: (event: { loaded: number; total: number }) => void } = {}
  onloadend = () => {}
  status = 0
  responseText = ''
  #address = ''
  #headers: Record<string, string> = {}
  #stop = new AbortController()

  open(_method: string, address: string) {
    this.#address = address
  }
  setRequestHeader(name: string, value: string) {
    this.#headers[name] = value
  }
  abort() {
    this.#stop.abort()
  }
  async send(body: Blob) {
    const { signal } = this.#stop
    const options = { method: 'PUT', headers: this.#headers, body, signal }
    // A failed or aborted request becomes null: status stays 0, which `putBytes` hands on as no
    // answer, and `onloadend` still runs.
    const answer = await request(this.#address, options).catch(() => null)
    if (answer) {
      this.upload.onprogress?.({ loaded: body.size, total: body.size })
      this.responseText = await answer.text()
      this.status = answer.status
    }
    this.onloadend()
  }
}
