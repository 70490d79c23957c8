import { cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'

const from = path => fileURLToPath(new URL(path, import.meta.url))

/** One script with everything in it but the desktop host; `settings` are build-time settings by name. */
export async function bundle(entry, outDir, name, { format = 'cjs', settings = {} } = {}) {
  const page = format === 'iife'
  await build({
    configFile: false,
    logLevel: 'warn',
    root: from('.'),
    envDir: from('..'),
    envPrefix: 'VELMO_',
    define: Object.fromEntries(
      Object.entries(settings).map(([key, value]) => [`import.meta.env.${key}`, JSON.stringify(value)]),
    ),
    resolve: { alias: { '@': from('../interface/src') } },
    ssr: { noExternal: true, external: ['electron'] },
    build: {
      ssr: !page,
      target: page ? 'es2023' : 'node20',
      outDir,
      emptyOutDir: false,
      minify: false,
      rollupOptions: {
        input: from(entry),
        output: { format, entryFileNames: name, chunkFileNames: '[name].cjs' },
      },
    },
  })
}

/** Builds the shell beside the interface's own `web` folder. */
export async function buildShell(outDir = from('../build/app'), settings = {}) {
  await mkdir(outDir, { recursive: true })
  const { version } = JSON.parse(await readFile(from('../package.json'), 'utf8'))
  const manifest = { name: 'velmo', productName: 'Velmo', version, main: 'main.cjs' }
  await Promise.all([
    bundle('main.ts', outDir, 'main.cjs', { settings }),
    // The sandbox lets these scripts load nothing but the host.
    bundle('preload.ts', outDir, 'preload.cjs', { settings }),
    bundle('picker/preload.ts', outDir, 'picker-preload.cjs'),
    bundle('picker/page.ts', outDir, 'picker.js', { format: 'iife' }),
    cp(from('picker/picker.html'), join(outDir, 'picker.html')),
    cp(from('icons'), outDir, { recursive: true }),
    writeFile(join(outDir, 'package.json'), JSON.stringify(manifest)),
  ])
}

/** What runs the shell where the desktop host can't be had; no part of the application. */
export const buildStandIn = (outDir = from('../build/host')) => bundle('host/start.ts', outDir, 'start.cjs')

if (process.argv[1] === fileURLToPath(import.meta.url)) await Promise.all([buildShell(), buildStandIn()])
