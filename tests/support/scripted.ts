import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { ScriptedServer } from '../../interface/src/lib/messenger/scripted/server'
import { build } from '../../scripts/ensure.mjs'
import { serve } from '../../scripts/serve.mjs'
import { closeApp, type Look, newPerson, openApp } from './app'

let served: Promise<{ url: string; close(): Promise<void> }> | undefined

async function start() {
  // `npm test` has built it for all files.
  const built = process.env.VELMO_SCRIPTED
  if (built) return serve({ folder: built })
  const folder = mkdtempSync(join(tmpdir(), 'velmo-scripted-'))
  build('--config', 'tests/scripted/vite.config.ts', '--outDir', folder)
  const { url, close } = await serve({ folder })
  return {
    url,
    async close() {
      await close()
      rmSync(folder, { recursive: true })
    },
  }
}

/**
 * Opens the app, signed in as `demo-user`, on a backend of its own inside the page. `prepare` runs there before every
 * start, so it can use nothing from around it; afterwards `page.evaluate(() => window.scripted…)` goes on.
 */
export async function openScripted(prepare: (server: ScriptedServer) => void, look: Look = {}) {
  served ??= start()
  const { url } = await served
  const context = look.context ?? (await newPerson(look))
  await context.addInitScript({ content: `window.prepareScripted = ${prepare}` })
  return openApp({ ...look, context, url })
}

/** For `afterAll`, in place of `closeApp`. */
export async function closeScripted() {
  await closeApp()
  await (await served)?.close()
  served = undefined
}
