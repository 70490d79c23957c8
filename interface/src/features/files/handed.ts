import { onAccountLeft } from '@/lib/messenger/account-scope'
import type { MessageView } from '@/lib/messenger/records/message'
import { randomLetters } from '@/lib/random-letters'
import type { ChatBody } from '@/ui/chat/chat-body'

/** A file on its way to the viewer, which knows it by a short key. */
export type HandedFile = {
  url: string
  name: string
  mime: string
  /** Where it came from: the viewer keeps to what holds there. */
  from?: { body: ChatBody; message: MessageView }
}

const MOST = 20

const handed = new Map<string, HandedFile>()
onAccountLeft(() => handed.clear())

/** Answers the key. Only the newest files are kept. */
export function handFile(file: HandedFile): string {
  const key = randomLetters()
  handed.set(key, file)
  if (handed.size > MOST) handed.delete(handed.keys().next().value!)
  return key
}

export const fileOf = (key: string): HandedFile | null => handed.get(key) ?? null
