/*
 * Reads the smaller parts of a workbook that its pages depend on: relationships, shared strings
 * and styles. Each reader follows the tags as `readXml` reports them and returns a lookup by id or
 * by position. `richText` is also used for strings that stand inside a cell, so it holds its state
 * per call and `take` empties it for the next string.
 */
import { attribute, readSigns, readXml } from './xml'

/**
 * Formats that count as dates without a code in the file; `readStyles` adds those whose code is
 * given.
 */
const DATE_FORMATS = new Set([14, 15, 16, 17, 22, 27, 30, 36, 45, 46, 47, 50, 57])

/** Which cell formats, by their index, show dates and which bold letters. */
export type Styles = { dates: Set<number>; bold: Set<number> }

/** Where the parts of a workbook lie in its `xl` folder, by the ids of their relationships. */
export function readTargets(xml: string): Map<string, string> {
  const targets = new Map<string, string>()
  readXml(xml, {
    open(name, tag) {
      const [id, target] = [attribute(tag, 'Id'), attribute(tag, 'Target')]
      // Cuts the path down to the `xl` folder: "/XL/Worksheets/Sheet1.XML" becomes
      // "Worksheets/Sheet1.XML".
      if (name === 'Relationship' && id && target)
        targets.set(id, target.replace(/^\/?xl\//i, '').replace(/^\//, ''))
    },
  })
  return targets
}

/** Gathers a string that may come in pieces, each with a font of its own. */
export function richText() {
  let text = ''
  let inText = false
  let inReadingAid = false
  return {
    open(name: string) {
      if (name === 'rPh') inReadingAid = true
      // Text inside `rPh` tells how the string is read aloud and would otherwise be added to it.
      inText = name === 't' && !inReadingAid
    },
    close(name: string) {
      if (name === 'rPh') inReadingAid = false
      inText = false
    },
    add(piece: string) {
      if (inText) text += piece
    },
    take(): string {
      const whole = readSigns(text)
      text = ''
      return whole
    },
  }
}

export function readStrings(xml: string): string[] {
  const strings: string[] = []
  const text = richText()
  readXml(xml, {
    open: text.open,
    text: text.add,
    close(name) {
      text.close(name)
      if (name === 'si') strings.push(text.take())
    },
  })
  return strings
}

/**
 * Quoted text and brackets go first: `[Red]"day"0` has a d and a y but shows a plain number, while
 * `D MMM` is a date.
 */
const isDateCode = (code: string) => /[dy]/i.test(code.replace(/"[^"]*"|\[[^\]]*\]/g, ''))

export function readStyles(xml: string): Styles {
  const dateFormats = new Set(DATE_FORMATS)
  const boldFonts = new Set<number>()
  const formats: { number: number; font: number }[] = []
  let font = -1
  // The list being read. `xf` stands in `cellStyleXfs` as well, and counting those would shift the
  // indexes that cells refer to.
  let block = ''
  readXml(xml, {
    open(name, tag) {
      if (name === 'fonts' || name === 'cellXfs') block = name
      else if (name === 'numFmt' && isDateCode(attribute(tag, 'formatCode') ?? ''))
        dateFormats.add(Number(attribute(tag, 'numFmtId')))
      else if (name === 'font' && block === 'fonts') font++
      else if (name === 'b' && block === 'fonts' && !/^(0|false)$/.test(attribute(tag, 'val') ?? ''))
        boldFonts.add(font)
      else if (name === 'xf' && block === 'cellXfs')
        formats.push({
          number: Number(attribute(tag, 'numFmtId') ?? 0),
          font: Number(attribute(tag, 'fontId') ?? 0),
        })
    },
    close(name) {
      if (name === block) block = ''
    },
  })
  // Cells name a format by its place in `cellXfs`, not by `numFmtId`, so the sets hold places.
  const indexes = (fits: (format: (typeof formats)[number]) => boolean) =>
    new Set(formats.flatMap((format, index) => (fits(format) ? [index] : [])))
  return {
    dates: indexes(format => dateFormats.has(format.number)),
    bold: indexes(format => boldFonts.has(format.font)),
  }
}
