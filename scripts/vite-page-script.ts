import { fileURLToPath } from 'node:url'
import { build, type Plugin } from 'vite'

const name = 'web-app.js'
const entry = fileURLToPath(new URL('../interface/page-script/web-app.ts', import.meta.url))

/** One classic file without imports, as pages elsewhere include it. */
async function read(): Promise<string> {
  const built = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'es2020',
      lib: { entry, formats: ['iife'], name: 'VelmoPage', fileName: () => name },
    },
  })
  const [made] = [built].flat()
  if (!made || !('output' in made)) throw new Error('The script for the pages of bots was not built.')
  return made.output[0].code
}

/** Puts what the pages of bots include at the root of the page. */
export const pageScript = (): Plugin => ({
  name: 'velmo-page-script',
  configureServer(server) {
    server.middlewares.use(`/${name}`, (_, response, next) => {
      response.setHeader('Content-Type', 'text/javascript')
      read().then(code => response.end(code), next)
    })
  },
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: name, source: await read() })
  },
})
