import { addToChat, sendAsFile } from '@/features/attach/entry'
import { attempt } from '@/lib/attempt'
import type { SharedItem } from '@/lib/hand-off/shared'
import { accountScope } from '@/lib/messenger/account-scope'
import { request } from '@/lib/net/request'
import type { ChatBody } from '@/ui/chat/chat-body'
import { writeBehind } from '@/ui/chat/writing'

type SharedFile = Exclude<SharedItem, { kind: 'text' }>

/** Null: it can't be read, or not any more. */
async function read({ path, name = 'file' }: SharedFile): Promise<File | null> {
  const address = /^(file|blob):/.test(path) ? path : `file://${path}`
  try {
    const bytes = await (await request(address)).blob()
    return new File([bytes], name, { type: bytes.type })
  } catch {
    return null
  }
}

/**
 * Texts alone are sent at once. With photos or films they go behind what is being written, to be looked over with them.
 */
export async function deliver(body: ChatBody, items: readonly SharedItem[]) {
  const { share, chat, common } = body.text()
  const stillMine = accountScope(body.api())
  body.scrollToNewest()
  const isMedia = ({ kind }: SharedItem) => kind === 'image' || kind === 'video'
  const waits = items.some(isMedia)
  const words: string[] = []
  const media: File[] = []

  async function take(item: SharedItem) {
    if (item.kind === 'text') {
      if (waits) words.push(item.text.trim())
      else void body.now().session.send(item.text, null)
      return
    }
    const file = await read(item)
    if (!file) throw new Error(chat.fileOpenFailed)
    if (!stillMine()) return
    if (isMedia(item)) media.push(file)
    else await sendAsFile(body, file)
  }
  for (const item of items) await attempt(() => take(item), { title: share.failed, otherwise: common.retry })
  if (!stillMine()) return
  const text = words.filter(Boolean).join('\n')
  if (text) writeBehind(body.chatKey, text)
  if (media.length) await addToChat(body, media)
}
