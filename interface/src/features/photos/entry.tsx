import { lazyView } from '@/ui/kit/lazy-view'

// Photos over the whole window, and the editor that crops them and draws on them.

export const PhotoViewer = lazyView(async () => (await import('./viewer/PhotoViewer')).PhotoViewer)

export const PhotoEditModal = lazyView(async () => (await import('./editor/PhotoEditModal')).PhotoEditModal)
