import { cutAsked } from '@/lib/media/cut-square'
import { useStore } from '@/lib/store'
import { lazySheet } from '@/ui/kit/lazy-view'

// Photos over the whole window, and the editor that crops them and draws on them.

export const PhotoViewer = lazySheet(
  async () => (await import('./viewer/PhotoViewer')).PhotoViewer,
  ({ album, onClose }) => album && onClose,
)

export const PhotoEditModal = lazySheet(
  async () => (await import('./editor/PhotoEditModal')).PhotoEditModal,
  ({ photo, onClose }) => photo && onClose,
)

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
