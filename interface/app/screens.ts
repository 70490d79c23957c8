import { routeNames } from '@/router/routes'
import { TAB_SHELL } from '@/router/screens'

type Load = () => Promise<{ default: React.ComponentType }>

const files = import.meta.glob<{ default: React.ComponentType }>([
  './**/*.tsx',
  '!./_layout.tsx',
  '!./**/*.test.tsx',
])
const later: Load = () => import('@/ui/later/LaterScreen')

const fileOf = (name: string) => files[`./${name}.tsx`]

/** The loader of every screen. A route file is found by its name; a route without one shows a plain screen. */
export const screens: Record<string, Load> = Object.fromEntries(
  [TAB_SHELL, ...routeNames].map(name => [name, fileOf(name) ?? later]),
)
