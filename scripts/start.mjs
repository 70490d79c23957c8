import { join } from 'node:path'
import { ensurePackages, root, run } from './ensure.mjs'
import { serve } from './serve.mjs'

const port = Number(process.env.PORT) || 4173

ensurePackages()
const { runnerImport } = await import('vite')
const options = { configFile: false, root, logLevel: 'error' }
const { module } = await runnerImport(join(root, 'server/page-host.ts'), options)
const pageHost = await module.openPageHost({ port: port + 10, interfaceAt: join(root, 'build/app/web') })
if (pageHost) process.env.VELMO_APPS_URL ??= `${pageHost.url}/apps`
run('npx', ['vite', 'build', '--logLevel', 'warn'])
try {
  const { url } = await serve({ port })
  console.log(`Velmo is open at ${url}`)
  if (pageHost) console.log(module.toTryApps(pageHost.url))
} catch (error) {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken. Choose another one: PORT=4180 npm start`)
  process.exit(1)
}
