import { lazyScreen, lazySheet } from '@/ui/kit/lazy-view'

// Running a group or a channel: its face and rules, who helps and what each helper may do, and who is kept out.
// Every screen asks `lib/messenger/rights` what to offer; the server decides by the same rules.

/** The route `manage/[id]`. */
export const SettingsScreen = lazyScreen(
  async () => (await import('./settings/SettingsScreen')).SettingsScreen,
)

/** The route `members/[id]`: everybody, those who run it, or whom to choose from. */
export const MembersScreen = lazyScreen(async () => (await import('./members/MembersScreen')).MembersScreen)

/** The route `rights/[id]`. */
export const RightsScreen = lazyScreen(async () => (await import('./members/RightsScreen')).RightsScreen)

/** The route `bans/[id]`. */
export const BansScreen = lazyScreen(async () => (await import('./members/BansScreen')).BansScreen)

/** For how long somebody is blocked, and why. */
export const BanSheet = lazySheet(async () => (await import('./members/BanSheet')).BanSheet)

/** The routes `channel-type/[id]` and `handle/[id]`. */
export const TypeScreen = lazyScreen(async () => (await import('./type/TypeScreen')).TypeScreen)
export const HandleScreen = lazyScreen(async () => (await import('./type/HandleScreen')).HandleScreen)
