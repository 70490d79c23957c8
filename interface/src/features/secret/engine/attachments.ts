import { isTooLarge } from '@/lib/media/image-size'
import { openAside } from './files'
import type { Held } from './held'
import { liesIn } from './payload'
import type { HeldFile, SecretMessage } from './records'
import { sealMessage, withOne, without } from './sending'
import type { SecretTransport } from './transport'
import { fileReference, type SecretVault } from './vault'

type Options = { held: Held; vault: SecretVault; transport: SecretTransport }

/** Files of up to 20 MB are held whole in memory while they come. */
const AT_ONCE = 3

/** In a page of ours anything else could run as a script or a document of this address. */
const safeType = (mime: string) =>
  /^(image\/(png|jpeg|gif|webp|bmp|avif)|audio\/[\w.+-]+)$/.test(mime) ? mime : 'application/octet-stream'

export function createAttachments({ held, vault, transport }: Options) {
  const lanes: Promise<void>[] = Array.from({ length: AT_ONCE }, () => Promise.resolve())
  let turn = 0

  /** Takes off the server what nobody fetches any more; what fails is tried again with the next sync. */
  async function clear(chatId: string) {
    try {
      for (const path of held.chats.get(chatId)?.unneeded ?? []) {
        await transport.removeFile(path)
        await held.change(chatId, ({ unneeded }) => ({ chat: { unneeded: without(unneeded, path) } }))
      }
    } catch {}
  }

  async function download(wanted: SecretMessage) {
    const message = await vault.message(wanted.id)
    const file = message?.file
    if (!message || !file || file.local) return
    const keep = (fields: Partial<HeldFile>, data?: Uint8Array<ArrayBuffer>) =>
      held.changeMessage(message, (now, chat) => ({
        chat: {
          underway: without(chat.underway, now.id),
          unneeded: data ? withOne(chat.unneeded, file.path) : chat.unneeded,
        },
        messages: [{ ...now, file: { ...now.file!, ...fields } }],
        files: data ? [[now.id, data]] : [],
      }))
    try {
      if (!liesIn(message.chat, file.path)) throw new Error('The file lies elsewhere')
      const data = await transport.download(file.path)
      // What can't be opened is not worth keeping.
      await openAside(data, file.key, file.nonce)
      await keep({ local: fileReference(message.id), failed: false }, data)
      await clear(message.chat)
    } catch {
      await keep({ failed: true })
    }
  }

  return {
    /** Brings the sealed file of a message into the vault. */
    fetch(message: SecretMessage): Promise<void> {
      turn = (turn + 1) % AT_ONCE
      lanes[turn] = lanes[turn]!.then(() => download(message)).catch(() => {})
      return lanes[turn]!
    },

    clear,

    /** Brings the sealed file to the server and seals the message that names it; false when that failed. */
    async upload(message: SecretMessage): Promise<boolean> {
      const data = message.file?.local && (await vault.getFile(message.file.local))
      if (!data) return false
      const path = await transport.upload(message.chat, data).catch(() => null)
      if (!path) return false
      let used = false
      const name = held.changeMessage(message, (now, chat) => {
        used = true
        return sealMessage(chat, { ...now, file: { ...now.file!, path } })
      })
      await name.catch(() => {
        used = false
      })
      if (!used) await transport.removeFile(path).catch(() => {})
      return used
    },
  }
}

/** Opened files, each at an address that lasts until the views are dropped; a photo too large to draw has "". */
export function createViews(vault: SecretVault) {
  let views = new Map<string, Promise<string | null>>()

  async function open({ kind, file }: SecretMessage): Promise<string | null> {
    const data = file?.local && (await vault.getFile(file.local))
    if (!data) return null
    const plain = await openAside(data, file.key, file.nonce)
    // The server can't look at it.
    if (kind === 'photo' && isTooLarge(plain)) return ''
    return URL.createObjectURL(new Blob([plain], { type: safeType(file.mime) }))
  }

  return {
    viewUrl(message: SecretMessage): Promise<string | null> {
      if (!message.file?.local) return Promise.resolve(null)
      const known = views.get(message.id)
      if (known) return known
      const opening = open(message)
      const mine = views
      mine.set(message.id, opening)
      opening.catch(() => mine.delete(message.id))
      return opening
    },
    dropViews() {
      const old = views
      views = new Map()
      for (const view of old.values()) {
        view.then(
          address => address && URL.revokeObjectURL(address),
          () => {},
        )
      }
    },
  }
}
