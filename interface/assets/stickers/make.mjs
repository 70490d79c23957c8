// Draws the stickers. Needs Chromium.
// node interface/assets/stickers/make.mjs PACK…            writes the pictures of these packs
// node interface/assets/stickers/make.mjs PACK… --look OUT  only writes OUT/<pack>.png and <pack>-small.png to look at
import { mkdirSync, writeFileSync } from 'node:fs'
import { openPrinter } from './draw/print.mjs'

const FRAMES = 12
const [names, [, out, only]] = process.argv.slice(2).includes('--look')
  ? [process.argv.slice(2, process.argv.indexOf('--look')), process.argv.slice(process.argv.indexOf('--look'))]
  : [process.argv.slice(2), []]

const printer = await openPrinter()
try {
  for (const pack of names) {
    // Each drawing is SVG, or a function of the time from 0 to 1 for one that moves.
    const { stickers } = await import(`./packs/${pack}.mjs`)
    const files = []
    let bytes = 0
    for (const [id, drawing] of Object.entries(stickers)) {
      if (only && !only.split(',').includes(id.split('/')[1])) continue
      const moves = typeof drawing === 'function'
      const file = moves && !out
        ? await printer.moving(Array.from({ length: FRAMES }, (_, i) => drawing(i / FRAMES)), 100)
        : await printer.still(moves ? drawing(0.14) : drawing)
      files.push(file)
      bytes += file.length
      if (out) continue
      const path = new URL(`${id}.webp`, import.meta.url)
      mkdirSync(new URL('.', path), { recursive: true })
      writeFileSync(path, file)
    }
    if (out) {
      mkdirSync(out, { recursive: true })
      writeFileSync(`${out}/${pack}.png`, await printer.sheet(files, { size: only ? 300 : 190, columns: only ? 4 : 6, grounds: ['#dfe8f0'] }))
      writeFileSync(`${out}/${pack}-small.png`, await printer.sheet(files, { size: 72, columns: 9 }))
    }
    console.log(`${pack}: ${files.length} pictures, ${Math.round(bytes / 1024)} KB`)
  }
} finally {
  await printer.close()
}
