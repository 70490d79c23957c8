import { createHash } from 'node:crypto'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'
import { callWorker } from './scripts/vite-call-worker.ts'
import { keepEarlier } from './scripts/vite-earlier.ts'
import { startFile } from './scripts/vite-early.ts'
import { emoji } from './scripts/vite-emoji.ts'
import { glyphs } from './scripts/vite-glyphs.ts'
import { licenses } from './scripts/vite-licenses.ts'
import { online } from './scripts/vite-online.ts'
import { pageScript } from './scripts/vite-page-script.ts'
import { startOfDictionaries } from './scripts/vite-texts.ts'

const from = (path: string) => fileURLToPath(new URL(path, import.meta.url))

// Demo accounts store the addresses of their pictures, which must outlive a build.
type Asset = { originalFileNames: string[]; source: string | Uint8Array }
const assetFileNames = ({ originalFileNames: [file = ''], source }: Asset) => {
  if (file.startsWith('assets/demo/')) return 'assets/demo/[name][extname]'
  // Pictures that other programs may name too stand under the MD5 of their bytes.
  if (/^assets\/(stickers|orbits|space)\//.test(file))
    return `assets/${dirname(file)}/[name].${createHash('md5').update(source).digest('hex')}[extname]`
  return 'assets/[name]-[hash][extname]'
}

// The page's first script imports no other file, so that it can tell whatever fails to load.
const first = { name: 'first', tags: ['$initial' as const], priority: 3 }

const start = startFile(
  '/app/start.tsx',
  '/app/index.tsx',
  '/app/(tabs)/_layout.tsx',
  '/app/(tabs)/chats.tsx',
)

// One file: each screen would otherwise fetch a dozen of half a kilobyte.
const kit = { name: 'kit', test: /[\\/]src[\\/]ui[\\/]kit[\\/]/ }

// Crash reports name the build they come from.
process.env.VELMO_BUILD_STAMP ??= new Date().toISOString().slice(0, 16).replace('T', ' ')

// The route files come with the first chat, right after the chat list, so a press asks for its view at once. Those left
// out hold all of a chat.
const screens = { name: 'screens', test: /[\\/]interface[\\/]app[\\/](?!chat[\\/]|workspace).*\.tsx$/ }

// A first chat asks a dozen parts of the messenger for something. The account is asked while the list is painted.
const areas = {
  name: 'areas',
  test: /[\\/]providers[\\/]messenger[\\/](local|remote)[\\/](?!account)\w+\.ts$/,
}

// Whoever is locked out waits for one file, not for five.
const lock = { name: 'lock', test: /[\\/]features[\\/]lock[\\/]/ }

/** Films and whole builds keep every core busy, and all others waiting. */
const heavyTests = ['server/sticker-tools/*.test.ts', 'scripts/commands.test.ts']

/** What fails does so at once or by a wait of its own; all else may take as long as a busy machine needs. */
const patience = { testTimeout: 300_000, hookTimeout: 300_000, expect: { poll: { timeout: 30_000 } } }

export default defineConfig({
  root: from('interface'),
  envDir: from('.'),
  envPrefix: 'VELMO_',
  plugins: [
    react(),
    glyphs(),
    emoji(),
    startOfDictionaries(),
    online(),
    callWorker(),
    pageScript(),
    licenses(),
    start.plugin,
    keepEarlier(),
  ],
  resolve: { alias: { '@': from('interface/src') } },
  build: {
    outDir: from('build/app/web'),
    // `keepEarlier` takes away what is old.
    emptyOutDir: false,
    target: 'es2023',
    // Where it would be needed the files only come a little later.
    modulePreload: { polyfill: false },
    // The start's own test watches its size.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      // On a slow computer `npm start` would show a table of them.
      checks: { bundlerTimings: false },
      // Without a backend nothing of it is used, and its tables would stay.
      treeshake: { moduleSideEffects: [{ test: /[\\/]messenger[\\/]remote[\\/]/, sideEffects: false }] },
      output: { assetFileNames, codeSplitting: { groups: [first, start.group, kit, screens, areas, lock] } },
    },
  },
  server: { port: 4173, strictPort: false },
  test: {
    root: from('.'),
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          isolate: false,
          setupFiles: 'scripts/test-setup.ts',
          include: ['{interface,desktop,server,scripts}/**/*.test.{ts,tsx}'],
          exclude: ['**/node_modules/**', ...heavyTests],
          ...patience,
        },
      },
      {
        extends: true,
        test: {
          name: 'heavy',
          include: heavyTests,
          maxWorkers: 1,
          ...patience,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['tests/**/*.test.ts'],
          ...patience,
          // What comes late on a busy machine passes the next time; a fault fails each time.
          retry: 2,
          // A file keeps one core busy, its server and whatever moves in the page another. What a project says would win
          // over the command line.
          maxWorkers: process.argv.some(word => word.startsWith('--maxWorkers')) ? undefined : '40%',
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
})
