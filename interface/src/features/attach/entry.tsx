import { cameraAsked } from '@/lib/media/camera-asked'
import { useStore } from '@/lib/store'
import type { ChatBody } from '@/ui/chat/chat-body'
import { lazySheet } from '@/ui/kit/lazy-view'

// Choosing, taking and sending photos, films and files. All of it that belongs to a chat stands in `chat-part`.

const Camera = lazySheet(
  async () => (await import('./Camera')).Camera,
  ({ onDone }) =>
    () =>
      onDone(null),
)

/** Answers whoever asks `lib/media/camera` for a picture. */
export function CameraHost() {
  const asked = useStore(cameraAsked)
  return asked && <Camera wish={asked.wish} onDone={asked.done} />
}

/** Photos and films wait in the chat's album; anything else is sent at once. */
export const addToChat = async (body: ChatBody, files: readonly File[]) =>
  (await import('./adding')).addFiles(body, files)

/** What was picked, as photos and films with their sizes, for whoever has a place of their own for them. */
export const readPicked = async (files: readonly File[]) =>
  (await import('./picked')).readPicked(files.map(file => ({ file })))

/** As it is, and as an answer to nothing. */
export const sendAsFile = async (body: ChatBody, file: File) =>
  (await import('./adding')).sendAsFile(body, file, { replyTo: null })
