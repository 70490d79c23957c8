import type { Plugin } from 'vite'
import { putAside } from './earlier.mjs'

/** In place of emptying the folder first: whoever serves it has all of a build at any moment. */
export const keepEarlier = (): Plugin => ({
  name: 'velmo-earlier',
  apply: 'build',
  writeBundle({ dir }, bundle) {
    if (dir) putAside(dir, path => path in bundle)
  },
})
