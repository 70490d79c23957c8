/*
 * Checks for each area that the assembled API replaces exactly the operations which the area's own
 * file builds, so an area that isn't wired in fails here.
 */
import { expect, it } from 'vitest'
import { notReady, notReadyAreas } from '@/lib/messenger/not-ready'
import { createRemoteApi } from './api'
import type { Remote } from './core/remote'

type Build = (remote: Remote) => object
const files = import.meta.glob<Record<string, Build>>(['./*.ts', '!./*.test.ts'], { eager: true })

// Nobody asks it anything here.
const remote = { db: {}, me: { id: 'me' } } as Remote

it.each(Object.entries(notReadyAreas))(
  'has what the file of "%s" builds, and no more',
  (area, operations) => {
    const api = createRemoteApi(remote.db, remote.me)
    // Compared by identity: whatever is still the very function of `notReady` counts as not built.
    const built = Object.keys(operations).filter(name => api[name as never] !== notReady[name as never])
    const build = files[`./${area}.ts`]?.[area]
    expect(built.sort()).toEqual(Object.keys(build?.(remote) ?? {}).sort())
  },
)
