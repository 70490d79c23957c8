import { cutAsked } from '@/lib/media/cut-square'
import { useStore } from '@/lib/store'
import { lazyView } from '@/ui/kit/lazy-view'

// Photos over the whole window, and the editor that crops them and draws on them.

export const PhotoViewer = lazyView(async () => (await import('./viewer/PhotoViewer')).PhotoViewer)

export const PhotoEditModal = lazyView(async () => (await import('./editor/PhotoEditModal')).PhotoEditModal)

/** Answers whoever asks `lib/media/cut-square`. */
export function SquareHost() {
  const asked = useStore(cutAsked)
  return (
    asked && (
      <PhotoEditModal
        square
        initialMode="crop"
        photo={{ uri: asked.uri, width: 0, height: 0, unsent: true }}
        onClose={() => asked.done(null)}
        onDone={({ uri }) => asked.done(uri)}
      />
    )
  )
}
