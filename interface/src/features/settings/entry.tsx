import { useEffect } from 'react'
import { useWideNav } from '@/lib/layout'
import { router, useFocused } from '@/router/router'
import { lazyScreen } from '@/ui/kit/lazy-view'
import type { Section } from './SettingsScreen'

// How the app looks, sounds and behaves, who may see and reach a person, and where their account is open. Every row takes
// effect at once: what belongs to this device is stored by the module that uses it, the rest is asked of the server.

const SettingsScreen = lazyScreen<{ section: Section }>(
  async () => (await import('./SettingsScreen')).SettingsScreen,
)

export const SettingsTab = () => <SettingsScreen section="main" />
export const NotificationSettings = () => <SettingsScreen section="notifications" />
export const PrivacySettings = () => <SettingsScreen section="privacy" />
export const ChatSettings = () => <SettingsScreen section="chats" />
export const DataSettings = () => <SettingsScreen section="data" />

/** The tab's rows as a screen of their own. A wide window has the tab always at hand. */
export function PushedSettings() {
  const wide = useWideNav()
  const focused = useFocused()
  useEffect(() => {
    if (wide && focused) router.replace('/(tabs)/settings')
  }, [wide, focused])
  return wide ? null : <SettingsTab />
}

export const AppearanceScreen = lazyScreen(
  async () => (await import('./appearance/AppearanceScreen')).AppearanceScreen,
)
export const WallpaperScreen = lazyScreen(
  async () => (await import('./wallpaper/WallpaperScreen')).WallpaperScreen,
)
export const ReactionsScreen = lazyScreen(async () => (await import('./ReactionsScreen')).ReactionsScreen)
export const SoundsScreen = lazyScreen(async () => (await import('./SoundsScreen')).SoundsScreen)
export const TabsScreen = lazyScreen(async () => (await import('./TabsScreen')).TabsScreen)
export const FeedTabsScreen = lazyScreen(async () => (await import('./FeedTabsScreen')).FeedTabsScreen)
export const BlockedScreen = lazyScreen(async () => (await import('./BlockedScreen')).BlockedScreen)
export const DevicesScreen = lazyScreen(async () => (await import('./DevicesScreen')).DevicesScreen)
