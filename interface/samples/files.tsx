/*
 * Makes sample files in memory and opens them one at a time in FileViewBody. Each entry of files
 * pairs a name with a function that makes the content. The functions in handed put that content
 * behind an object URL and register it with handFile, but not before the file is first shown. The
 * tabs only change the index that picks one of them.
 */
import { strToU8, zipSync } from 'fflate'
import { useState } from 'react'
import { FileViewBody } from '@/features/files/entry'
import { handFile } from '@/features/files/handed'
import { SegmentTabs } from '@/ui/kit/SegmentTabs'
import css from './panel.module.css'

export const title = 'Looking into files'

const markdown = `# Moving house

What has to be done **before Friday**, and *who* does it. The plan is [online](https://example.com/plan).

## Boxes

1. Books, in small ones
2. Glasses, in \`newspaper\`
   - [x] wine glasses
   - [ ] the vase

> Nothing heavy on top.
> And nothing loose.

| Room | Boxes |
| ---- | ----- |
| Hall | 4     |

\`\`\`js
const boxes = rooms.reduce((sum, room) => sum + room.boxes, 0)
\`\`\`

---

${'Somebody has to be there when the lift is free, from nine to eleven. '.repeat(6)}
`

/**
 * Writes a PDF of one page by hand. Index n becomes object n + 1, so the order of the array must
 * fit references such as 4 0 R, the stream. Its length counts characters, which equals bytes as
 * long as the text stays ASCII.
 */
function pdf() {
  const stream = 'BT /F 34 Tf 60 700 Td (Moving house) Tj ET'
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ]
  const body = objects.map((object, n) => `${n + 1} 0 obj${object}endobj\n`).join('')
  return `%PDF-1.4\n${body}trailer<</Root 1 0 R/Size 6>>`
}

/**
 * Holds 403 entries, some of them in nested folders. The log names run one ahead of their content:
 * logs/1.log contains 0 and logs/400.log contains 399.
 */
const archive = () =>
  zipSync({
    'a/b/readme.md': strToU8(markdown),
    'notes.txt': strToU8('Keys are with the neighbour.'),
    'inner.zip': new Uint8Array(2000),
    ...Object.fromEntries(Array.from({ length: 400 }, (_, n) => [`logs/${n + 1}.log`, strToU8(`${n}`)])),
  })

/**
 * The log is 10 characters taken 40,000 times, so 400,000 bytes. Broken.zip has the name of an
 * archive but holds plain text.
 */
const files: [string, () => BlobPart][] = [
  ['Moving.md', () => markdown],
  ['Moving.pdf', pdf],
  ['Moving.zip', () => archive() as BlobPart],
  ['moving.log', () => 'lift free\n'.repeat(40_000)],
  ['Broken.zip', () => 'no archive'],
  ['setup.exe', () => ''],
]
/**
 * The key is kept in a closure at module level, so it outlives the component: coming back to a tab
 * gives the same key and makes no second blob.
 */
const handed = files.map(([name, bytes]) => {
  let key: string | undefined
  return () => {
    key ??= handFile({ url: URL.createObjectURL(new Blob([bytes()])), name, mime: '' })
    return key
  }
})

/**
 * The key on FileViewBody mounts a new viewer for each tab, so nothing of the last file stays in
 * its state. Closing leads back to the first tab.
 */
export default function Files() {
  const [at, setAt] = useState(0)
  return (
    <div className={css.column}>
      <SegmentTabs
        tabs={files.map(([label], n) => ({ key: `${n}`, label }))}
        chosen={`${at}`}
        onChoose={key => setAt(Number(key))}
      />
      <div style={{ height: 600 }}>
        <FileViewBody key={at} paneKey={handed[at]!()} onClose={() => setAt(0)} />
      </div>
    </div>
  )
}
