import { squareAsked } from '@/lib/media/square-cut'
import { useStore } from '@/lib/store'
import { lazyView } from '@/ui/kit/lazy-view'

// Photos over the whole window, and the editor that crops them and draws on them.

export const PhotoViewer = lazyView(async () => (await import('./viewer/PhotoViewer')).PhotoViewer)

export const PhotoEditModal = lazyView(async () => (await import('./editor/PhotoEditModal')).PhotoEditModal)

/** Answers whoever asks `lib/media/square-cut` for a square photo. */
export function SquareCutHost() {
  const asked = useStore(squareAsked)
  if (!asked) return null
  const { photo, done } = asked
  return (
    <PhotoEditModal
      // As it is it will do when it is square already.
      photo={{ ...photo, unsent: true }}
      initialMode="crop"
      initialRatio="1:1"
      onClose={() => done(null)}
      onDone={done}
    />
  )
}
