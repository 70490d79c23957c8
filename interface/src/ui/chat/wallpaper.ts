export type Wallpaper = { kind: 'default' }

const DEFAULT: Wallpaper = { kind: 'default' }

/** What lies behind the messages; for now always the theme's own background. */
export const useWallpaper = () => ({ wallpaper: DEFAULT })
