import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'

const folder = join(dirname(createRequire(import.meta.url).resolve('ionicons/icons')), '../dist/svg')
const names = new Set(readdirSync(folder).map(file => file.replace('.svg', '')))

/** The drawing without its outer element, which `Icon` draws itself. */
function drawing(name: string) {
  const [, attributes = '', inside = ''] =
    /<svg([^>]*)>(.*)<\/svg>/s.exec(readFileSync(join(folder, `${name}.svg`), 'utf8')) ?? []
  return attributes.includes('fill="none"') ? `<g fill="none">${inside}</g>` : inside
}

/**
 * Each module brings the drawings of the icons whose names stand in it, so that only those in use are
 * shipped, and each with the screen that shows it.
 */
export function glyphs(): Plugin {
  return {
    name: 'velmo-glyphs',
    transform(code, id) {
      if (!/\/interface\/.*\.tsx?$/.test(id) || id.includes('/node_modules/')) return
      // 'open' or 'text' is an icon only where icons are spoken of.
      const oneWord = /icon/i.test(code)
      const used = new Set<string>()
      for (const [, , name = ''] of code.matchAll(/(["'`])([a-z][a-z0-9-]+)\1/g))
        if (names.has(name) && (oneWord || name.includes('-'))) used.add(name)
      if (!used.size) return
      const drawings = JSON.stringify(Object.fromEntries([...used].map(name => [name, drawing(name)])))
      const append = `\nimport { glyphs as $glyphs } from '@/ui/kit/glyphs'\nObject.assign($glyphs, ${drawings})\n`
      return { code: code + append, map: null }
    },
  }
}
