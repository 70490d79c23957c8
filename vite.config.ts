import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

const from = (path: string) => fileURLToPath(new URL(path, import.meta.url))

export default defineConfig({
  root: from('interface'),
  envDir: from('.'),
  envPrefix: 'VELMO_',
  plugins: [react()],
  resolve: { alias: { '@': from('interface/src') } },
  build: { outDir: from('build/app/web'), emptyOutDir: true, target: 'es2023' },
  server: { port: 4173, strictPort: false },
  test: {
    root: from('.'),
    include: ['{interface,desktop,server,scripts}/**/*.test.{ts,tsx}'],
    exclude: ['**/node_modules/**', 'build/**'],
    environment: 'node',
  },
})
