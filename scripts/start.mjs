/*
 * Builds the interface and serves it on `port`, with a second host for pages ten ports higher:
 * 4173 brings 4183. It runs top to bottom.
 */
import { join } from 'node:path'
import { build, ensurePackages, ensurePort, root } from './ensure.mjs'
import { serve } from './serve.mjs'

const port = Number(process.env.PORT) || 4173

await ensurePort(port)
ensurePackages()
/**
 * A static import would be resolved first of all, before `ensurePackages` has run.
 */
const { runnerImport } = await import('vite')
const options = { configFile: false, root, logLevel: 'error' }
const { module } = await runnerImport(join(root, 'server/page-host.ts'), options)
const pageHost = await module.openPageHost({ port: port + 10, interfaceAt: join(root, 'build/app/web') })
if (pageHost) process.env.VELMO_APPS_URL ??= `${pageHost.url}/apps`
build()
// Somebody else may have come first meanwhile.
await ensurePort(port)
const { url } = await serve({ port })
console.log(`Velmo is open at ${url}`)
if (pageHost) console.log(module.toTryApps(pageHost.url))
