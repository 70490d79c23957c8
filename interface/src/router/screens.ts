import type { ComponentType, ReactNode } from 'react'
import { patiently, SlowCode, whyMissing } from '@/lib/late-code'
import { createStore, useStore } from '@/lib/store'
import { isTab, type RouteName } from './routes'

type Load = () => Promise<{ default: ComponentType }>
export type BoundaryProps = { children: ReactNode; beforeRetry: (asked: boolean) => Promise<void> }

type Loaded = { Screen: ComponentType } | { error: unknown }

let files: Record<string, Load> = {}
let views: { Boundary: ComponentType<BoundaryProps>; Coming: ComponentType }
const loaded = createStore<Readonly<Record<string, Loaded | undefined>>>({})
const loading = new Map<string, Promise<void>>()

/** The layout that holds the tab screens. */
export const TAB_SHELL = '(tabs)/_layout'

/**
 * Tells the router where the screens are, by the names of their route files, what catches a broken one, and what
 * stands in the place of one that is still on its way.
 */
export function provideScreens(table: Record<string, Load>, around: typeof views) {
  files = table
  views = around
}

export const screenViews = () => views

const note = (file: string, found?: Loaded) => loaded.set({ ...loaded.get(), [file]: found })

async function fetchFile(file: string) {
  const coming = files[file]!().then(module => note(file, { Screen: module.default }))
  await patiently(coming).catch(error => note(file, { error }))
  loading.delete(file)
}

export function load(file: string): Promise<void> | undefined {
  if (loaded.get()[file]) return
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
  if (failureOf(route)) note(route)
}

/** None while it loads. Throws what kept it from that. */
export function useScreen(file: string): ComponentType | undefined {
  const found = useStore(loaded, all => all[file])
  if (found && 'error' in found) throw found.error
  return found?.Screen
}

const failureOf = (file: string) => {
  const found = loaded.get()[file]
  return found && 'error' in found ? found : undefined
}

/** Before a screen is tried again: a file that failed is asked for once more. `asked`: by a person. */
export async function loadAgain(file: string, asked: boolean): Promise<void> {
  const earlier = failureOf(file)
  if (!earlier) return
  note(file)
  const coming = load(file)
  // What is drawn meanwhile says that it is on its way.
  if (earlier.error instanceof SlowCode) return
  await coming
  const failure = asked && failureOf(file)
  // A newer build has other file names. The reload finds them and comes back to this screen; on a line that only seems to
  // be back it would take the page away.
  if (failure && (await whyMissing(failure.error)) === 'code') location.reload()
}
