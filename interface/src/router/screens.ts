import type { ComponentType, ReactNode } from 'react'
import { isTab, type RouteName } from './routes'

type Load = () => Promise<{ default: ComponentType }>
export type BoundaryProps = { children: ReactNode; beforeRetry: () => Promise<void> }

type Loaded = { Screen: ComponentType } | { error: unknown }

let files: Record<string, Load> = {}
let Boundary: ComponentType<BoundaryProps>
const loaded = new Map<string, Loaded>()
const loading = new Map<string, Promise<void>>()

/** The layout that holds the tab screens. */
export const TAB_SHELL = '(tabs)/_layout'

/** Tells the router where the screens are, by the names of their route files, and what catches a broken one. */
export function provideScreens(table: Record<string, Load>, boundary: ComponentType<BoundaryProps>) {
  files = table
  Boundary = boundary
}

export const screenBoundary = () => Boundary

async function fetchFile(file: string) {
  try {
    const module = await files[file]!()
    loaded.set(file, { Screen: module.default })
  } catch (error) {
    loaded.set(file, { error })
  }
  loading.delete(file)
}

function load(file: string): Promise<void> | undefined {
  if (loaded.has(file)) return
  const running = loading.get(file) ?? fetchFile(file)
  loading.set(file, running)
  return running
}

/** Undefined when the screen can be drawn at once; a failed load counts, its screen then tells. */
export function loadRoute(route: RouteName): Promise<unknown> | undefined {
  const waits = [isTab(route) ? load(TAB_SHELL) : undefined, load(route)].filter(wait => wait !== undefined)
  return waits.length ? Promise.all(waits) : undefined
}

/** Before somebody opens it. A failure is forgotten, so that whoever does asks once more. */
export async function warmRoute(route: RouteName) {
  await loadRoute(route)
  if (hasFailed(route)) loaded.delete(route)
}

/** Throws what kept the screen from loading. */
export function screenOf(file: string): ComponentType {
  const found = loaded.get(file)
  if (!found) throw new Error(`${file} is drawn before it has loaded`)
  if ('error' in found) throw found.error
  return found.Screen
}

const hasFailed = (file: string) => 'error' in (loaded.get(file) ?? {})

/** Before a screen is tried again: a file that failed is asked for once more. */
export async function loadAgain(file: string): Promise<void> {
  if (!hasFailed(file)) return
  loaded.delete(file)
  await load(file)
  // A newer build has other file names. The reload finds them and comes back to this screen.
  if (hasFailed(file) && navigator.onLine) location.reload()
}
