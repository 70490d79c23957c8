import { loadAllTexts } from '@/i18n/start'
import { routeNames } from '@/router/routes'
import { TAB_SHELL } from '@/router/screens'

type Load = () => Promise<{ default: React.ComponentType }>

const files = import.meta.glob<{ default: React.ComponentType }>([
  './**/*.tsx',
  '!./_layout.tsx',
  '!./**/*.test.tsx',
])

/** What stands in the first picture has its texts already. */
const early = ['index', TAB_SHELL, '(tabs)/chats']

const withTexts =
  (load: Load): Load =>
  async () =>
    (await Promise.all([load(), loadAllTexts()]))[0]

function loaderOf(name: string): Load {
  const load = files[`./${name}.tsx`]!
  return early.includes(name) ? load : withTexts(load)
}

/** The loader of every screen. A route file is found by its name. */
export const screens: Record<string, Load> = Object.fromEntries(
  [TAB_SHELL, ...routeNames].map(name => [name, loaderOf(name)]),
)
