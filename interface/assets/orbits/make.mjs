// Draws the planets, and the skies behind whoever wears one. Needs Chromium.
// node interface/assets/orbits/make.mjs ID…        writes those pictures, or all
// node interface/assets/orbits/make.mjs --look ID… writes none, but a sheet to look at: /tmp/orbits.png
import { writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'
import { planets } from './draw/planets.mjs'
import { openPrinter } from './draw/print.mjs'
import { skies } from './draw/skies.mjs'

const table = fileURLToPath(new URL('../../src/lib/orbits/orbits.ts', import.meta.url))
const { ORBITS, REWARD_ORBITS } = (await runnerImport(table)).module

const looks = process.argv.includes('--look')
const wanted = process.argv.slice(2).filter(name => name !== '--look')
const orbits = [...ORBITS, ...REWARD_ORBITS].filter(({ id }) => !wanted.length || wanted.includes(id))

const printer = await openPrinter()
try {
  const drawn = []
  for (const orbit of orbits) {
    const planet = await printer.planet(planets[orbit.id]())
    const sky = await printer.sky(skies[orbit.id](orbit))
    drawn.push({ planet, sky })
    console.log(`${orbit.id}: planet ${Math.round(planet.length / 1024)} KB, sky ${Math.round(sky.length / 1024)} KB`)
    if (looks) continue
    writeFileSync(new URL(`${orbit.id}.webp`, import.meta.url), planet)
    writeFileSync(new URL(`../space/${orbit.id}.webp`, import.meta.url), sky)
  }
  if (looks) writeFileSync(join(tmpdir(), 'orbits.png'), await printer.sheet(drawn))
} finally {
  await printer.close()
}
