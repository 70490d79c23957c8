import { lazyScreen, lazySheet, lazyView } from '@/ui/kit/lazy-view'

// Who people, groups and channels are: their pictures, their profiles, and the people one may write to.

/** The routes `about/[id]` and `person/[id]`, and what opens over a chat beside the list. */
export const AboutView = lazyScreen(async () => (await import('./profile/AboutView')).AboutView)
export const PersonView = lazyScreen(async () => (await import('./profile/PersonView')).PersonView)

/** Behind whoever wears an orbit. */
export const SpaceBackdrop = lazyView(
  async () => (await import('./profile/backdrop/SpaceBackdrop')).SpaceBackdrop,
)

export const AvatarViewer = lazySheet(
  async () => (await import('./gallery/AvatarViewer')).AvatarViewer,
  ({ onClose }) => onClose,
)

export const AvatarDots = lazyView(async () => (await import('./gallery/AvatarDots')).AvatarDots)

/** Beside a name. */
export const StarMark = lazyView(async () => (await import('./profile/StarMark')).StarMark)

export const AvatarStrip = lazyView(async () => (await import('./gallery/AvatarStrip')).AvatarStrip)

/** The tab, and the screen that stands in for it. */
export const PeopleScreen = lazyScreen(async () => (await import('./contacts/PeopleScreen')).PeopleScreen)
