/** What a phone's home screen can show for the app; their names are in the dictionary's `appearance.appIcons`. */
export const APP_ICONS = [
  'classic',
  'midnight',
  'graphite',
  'mint',
  'sunset',
  'rose',
  'gold',
  'newyear',
  'halloween',
] as const

type AppIcon = (typeof APP_ICONS)[number]
export const DEFAULT_APP_ICON: AppIcon = 'classic'

export const isAppIconId = (value: unknown): value is AppIcon => APP_ICONS.some(icon => icon === value)
