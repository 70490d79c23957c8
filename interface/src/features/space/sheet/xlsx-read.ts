/*
 * Opens a workbook file and returns its pages in the order the workbook lists them. Strings,
 * styles and relationships are read first, since each page needs them; then every `sheet` element
 * leads to its part, which `readPage` turns into cells. Shared formulas are filled in last, over
 * the finished pages.
 */
import { unzipSync } from 'fflate'
import { defaultName, type SheetPage } from './cells'
import { filledFormulas } from './filled-formulas'
import { readPage, type Workbook } from './xlsx-page'
import { readStrings, readStyles, readTargets } from './xlsx-parts'
import { attribute, readXml } from './xml'

const LARGEST_PART = 100 * 1024 * 1024
const WORKSHEET = /^worksheets\/[^/]+\.xml$/i
const DAYS_TO_1970 = 25_569
/** Some workbooks count from 1904 on. */
const DAYS_TO_1904 = 1462

/**
 * Unpacks a part of the `xl` folder when it is asked for, and only once; empty for one that isn't there. Names of parts
 * know no case.
 */
function partsOf(bytes: Uint8Array): (name: string) => string {
  // The first pass unpacks nothing: the filter notes the sizes and turns every part down.
  const sizes = new Map<string, number>()
  unzipSync(bytes, {
    filter({ name, originalSize }) {
      // A name may stand there twice, and each is unpacked.
      const path = name.toLowerCase()
      sizes.set(path, Math.max(originalSize, sizes.get(path) ?? 0))
      return false
    },
  })
  return name => {
    const path = `xl/${name}`.toLowerCase()
    const size = sizes.get(path)
    if (size === undefined) return ''
    if (size > LARGEST_PART) throw new Error('too-large')
    // Forgetting the size is what makes a second request come back empty, so two sheets that lead
    // to one part give one page.
    sizes.delete(path)
    const found = unzipSync(bytes, { filter: part => part.name.toLowerCase() === path })
    return new TextDecoder().decode(Object.values(found)[0])
  }
}

export function readXlsx(bytes: Uint8Array): SheetPage[] {
  const part = partsOf(bytes)
  const targets = readTargets(part('_rels/workbook.xml.rels'))
  const workbook: Workbook = {
    strings: readStrings(part('sharedStrings.xml')),
    styles: readStyles(part('styles.xml')),
    epoch: DAYS_TO_1970,
    filled: filledFormulas(),
  }
  const pages: SheetPage[] = []
  readXml(part('workbook.xml'), {
    open(element, tag) {
      // Has to come before the sheets, as `readPage` uses the epoch at once. Here it becomes 25569
      // - 1462 = 24107.
      if (element === 'workbookPr' && /^(1|true)$/.test(attribute(tag, 'date1904') ?? ''))
        workbook.epoch = DAYS_TO_1970 - DAYS_TO_1904
      if (element !== 'sheet') return
      const fallback = pages.length + 1
      const target = targets.get(attribute(tag, 'r:id') ?? '') ?? `worksheets/sheet${fallback}.xml`
      // A target outside `worksheets`, such as a chart, is passed over without unpacking it.
      const xml = WORKSHEET.test(target) && part(target)
      if (xml) pages.push(readPage(xml, attribute(tag, 'name') || defaultName(fallback), workbook))
    },
  })
  if (!pages.length) throw new Error('not-xlsx')
  workbook.filled.fillIn(pages)
  return pages
}
