/*
 * Downloads a film from a chat, prepares its beginning and stores it among the person's GIFs, with
 * a toast from start to end. The account is remembered first and checked after each long stretch,
 * so that a switch meanwhile neither stores the GIF nor reports success.
 */
import { attempt } from '@/lib/attempt'
import { downloadForSave, prepareMyGif } from '@/lib/gifs/make'
import { MY_GIF_MAX_MS } from '@/lib/gifs/mine'
import { probeGifSource } from '@/lib/gifs/source'
import { haptics } from '@/lib/haptics'
import { accountScope } from '@/lib/messenger/account-scope'
import type { Attachment } from '@/lib/messenger/records/message'
import { showToast } from '@/lib/toast'
import { keepGif } from '@/providers/messenger/gifs'
import type { ChatBody } from '@/ui/chat/chat-body'
import { inWords } from './failure'

const TOAST = 'keep-gif'

/** Puts a film of a message among the person's own GIFs. */
export async function keepFromChat(body: ChatBody, film: Attachment) {
  const text = body.text()
  const api = body.api()
  const stillMine = accountScope(api)
  async function keep() {
    const source = await downloadForSave(film)
    try {
      const gif = await probeGifSource(source)
      // An unknown duration of 0 counts as the limit; a longer film keeps its first part.
      const length = Math.min(MY_GIF_MAX_MS, gif.durationMs || MY_GIF_MAX_MS) / 1000
      const file = await prepareMyGif(gif, { start: 0, length })
      if (stillMine()) await keepGif(api, file)
    } finally {
      // This runs after a failure as well, so the object URL isn't left behind.
      if (source.file) URL.revokeObjectURL(source.uri)
    }
  }
  showToast({ id: TOAST, text: text.myGifs.saving, sticky: true })
  // `inWords` has to be inside, so that the attempt receives the text for the person.
  const kept = await attempt(() => inWords(text, keep), { title: '', otherwise: text.myGifs.failed })
  if (!kept || !stillMine()) return showToast(null)
  haptics.success()
  showToast({ id: TOAST, text: text.myGifs.saved })
}
