import { lazyView } from '@/ui/kit/lazy-view'
import { useAvatarGallery } from './gallery/use-gallery'

// Who people, groups and channels are: their pictures, their profiles, and the people one may write to.

export { useAvatarGallery }

export const AvatarViewer = lazyView(async () => (await import('./gallery/AvatarViewer')).AvatarViewer)

export const AvatarStrip = lazyView(async () => (await import('./gallery/AvatarStrip')).AvatarStrip)
