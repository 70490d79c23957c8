import { ensurePackages, run } from './ensure.mjs'
import { serve } from './serve.mjs'

const port = Number(process.env.PORT) || 4173

ensurePackages()
run('npx', ['vite', 'build', '--logLevel', 'warn'])
try {
  const { url } = await serve({ port })
  console.log(`Velmo is open at ${url}`)
} catch (error) {
  if (error.code !== 'EADDRINUSE') throw error
  console.error(`Port ${port} is taken. Choose another one: PORT=4180 npm start`)
  process.exit(1)
}
