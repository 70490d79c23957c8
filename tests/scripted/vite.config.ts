import { fileURLToPath } from 'node:url'
import { mergeConfig } from 'vite'
import base from '../../vite.config.ts'

/** The interface as it ships, but with a backend inside the page that tests script. */
export default mergeConfig(base, {
  resolve: {
    alias: [
      {
        find: /^\.\/remote\/api$/,
        replacement: fileURLToPath(new URL('./remote-api.ts', import.meta.url)),
      },
    ],
  },
})
