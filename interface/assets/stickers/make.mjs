// Draws the stickers: `draw/` has the pen, the faces and one figure a cast, `packs/` the poses. Needs Chromium.
// Ids, folders and names are stored in messages and never change.
// node interface/assets/stickers/make.mjs PACK…       writes the pictures; PACK:NAME,NAME only these of a pack
// node interface/assets/stickers/make.mjs --look PACK… writes none, but sheets to look at: /tmp/stickers/PACK.png
import { mkdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openPrinter } from './draw/print.mjs'

const FRAMES = 12
const names = process.argv.slice(2).filter(name => name !== '--look')
const looks = names.length < process.argv.length - 2
const sheets = join(tmpdir(), 'stickers')

const printer = await openPrinter()
try {
  for (const name of names) {
    const [pack, only] = name.split(':')
    // Each drawing is SVG, or a function of the time from 0 to 1 for one that moves.
    const { stickers } = await import(`./packs/${pack}.mjs`)
    const files = []
    for (const [id, drawing] of Object.entries(stickers)) {
      if (only && !only.split(',').includes(id.split('/')[1])) continue
      const moves = typeof drawing === 'function'
      const file =
        moves && !looks
          ? await printer.moving(Array.from({ length: FRAMES }, (_, i) => drawing(i / FRAMES)), 100)
          : await printer.still(moves ? drawing(0.14) : drawing)
      files.push(file)
      if (looks) continue
      const path = new URL(`${id}.webp`, import.meta.url)
      mkdirSync(new URL('.', path), { recursive: true })
      writeFileSync(path, file)
    }
    if (looks) {
      mkdirSync(sheets, { recursive: true })
      writeFileSync(join(sheets, `${pack}.png`), await printer.sheet(files, { size: only ? 300 : 190, columns: only ? 4 : 6, grounds: ['#dfe8f0'] }))
      writeFileSync(join(sheets, `${pack}-small.png`), await printer.sheet(files, { size: 72, columns: 9 }))
    }
    const bytes = files.reduce((sum, file) => sum + file.length, 0)
    console.log(`${pack}: ${files.length} pictures, ${Math.round(bytes / 1024)} KB`)
  }
} finally {
  await printer.close()
}
