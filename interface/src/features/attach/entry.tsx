import { cameraAsked } from '@/lib/media/camera'
import { useStore } from '@/lib/store'
import { lazyView } from '@/ui/kit/lazy-view'

// Choosing, taking and sending photos, films and files. All of it that belongs to a chat stands in `chat-part`.

const Camera = lazyView(async () => (await import('./Camera')).Camera)

/** Answers whoever asks `lib/media/camera` for a picture. */
export function CameraHost() {
  const asked = useStore(cameraAsked)
  return asked && <Camera wish={asked.wish} onDone={asked.done} />
}
