import { lazyView } from '@/ui/kit/lazy-view'

// Who somebody is: the profiles of people, groups and channels.

/** The routes `about/[id]` and `person/[id]`, and what opens over a chat beside the list. */
export const AboutView = lazyView(async () => (await import('./profile/AboutView')).AboutView)
export const PersonView = lazyView(async () => (await import('./profile/PersonView')).PersonView)

/** Behind whoever wears an orbit. */
export const SpaceBackdrop = lazyView(
  async () => (await import('./profile/backdrop/SpaceBackdrop')).SpaceBackdrop,
)
