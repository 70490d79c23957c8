import { lazyScreen, lazyView } from '@/ui/kit/lazy-view'

// Ways in: the links of a group or channel and who asks to be let in, what such a link shows before one joins, and the
// link of each person. A link is a key: whoever logs or stores an address leaves the token out.

/** The routes `invites/[id]` and `requests/[id]`. */
export const InvitesScreen = lazyScreen(async () => (await import('./links/InvitesScreen')).InvitesScreen)
export const RequestsScreen = lazyScreen(
  async () => (await import('./requests/RequestsScreen')).RequestsScreen,
)

/** The routes that links lead to, for whoever is signed in: `j/[token]`, `u/[id]` and `c/[handle]`. */
export const JoinScreen = lazyScreen(async () => (await import('./join/JoinScreen')).JoinScreen)
export const PersonLinkScreen = lazyScreen(
  async () => (await import('./personal/PersonLinkScreen')).PersonLinkScreen,
)
export const ChannelLinkScreen = lazyScreen(
  async () => (await import('./join/ChannelLinkScreen')).ChannelLinkScreen,
)

/** The route `invite`: one's own link. */
export const OwnInviteScreen = lazyScreen(
  async () => (await import('./personal/OwnInviteScreen')).OwnInviteScreen,
)

/** The permanent link of a closed group or channel, with all that can be done with it. */
export const PermanentLink = lazyView(async () => (await import('./links/PermanentLink')).PermanentLink)
