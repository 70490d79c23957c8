import { addToChat, sendAsFile } from '@/features/attach/entry'
import { attempt } from '@/lib/attempt'
import { LONGEST_MESSAGE, type SharedItem } from '@/lib/hand-off/shared'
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
 * Texts alone are sent at once, as are those that would be too long under a photo. Otherwise they go with photos and films
 * behind what is being written, to be looked over.
 */
export async function deliver(body: ChatBody, items: readonly SharedItem[]) {
  const { share, chat, common } = body.text()
  const stillMine = accountScope(body.api())
  body.scrollToNewest()
  const isMedia = ({ kind }: SharedItem) => kind === 'image' || kind === 'video'
  const words = items.flatMap(item => (item.kind === 'text' && item.text.trim()) || []).join('\n')
  const waits = items.some(isMedia) && words.length <= LONGEST_MESSAGE
  const media: File[] = []

  async function take(item: SharedItem) {
    if (item.kind === 'text') {
      if (!waits) void body.now().session.send(item.text, null)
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
  if (waits && words) writeBehind(body.chatKey, words)
  if (media.length) await addToChat(body, media)
}
