/** How translations quote; other quotation marks are a slip. */
const marks = {
  kk: '«»',
  tg: '«»',
  ky: "«»'",
  uz: '«»‘’',
  ar: '«»',
  fa: '«»',
  tr: '“”’',
  pt: '“”’',
  fr: '«»’',
  de: '„“’',
}
/**
 * Straight quotes belong here too, so a language that may use one has to list it in its marks, as
 * ky does with the single one.
 */
const anyMark = /["'«»“”„‘’]/g

/** Equal texts above this part are not names but forgotten ones. */
const EQUAL_PART = 0.05

const signs = [
  [/\.\.\./, 'three points instead of …'],
  [/[\u00a0\u202f]/, 'a non-breaking space'],
  [/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/, 'a mark of direction'],
]

/** All that keeps a table from becoming a dictionary. */
export function faultsOf(rows, { language, russian, english, given }) {
  // Texts given whole have a fixed wording, so the checks of signs and of equality pass over them.
  // Their placeholders are still compared.
  const whole = new Set(given.filter(each => each.is === 'whole').map(each => each.name))
  const texts = new Map(rows.map(row => [row.name, row.text]))
  return [
    ...keyFaults(rows, russian),
    ...given.filter(each => !keeps(texts.get(each.name) ?? '', each)).map(changed),
    ...rows.flatMap(({ name, text }) => {
      // keyFaults reports empty and unknown texts already. Without this line an unknown name would
      // have no Russian text to compare, and placeholdersIn would throw.
      if (!text.trim() || !russian.has(name)) return []
      const own = [
        placeholderFault(text, russian.get(name)),
        ...(whole.has(name) ? [] : signFaults(text, language)),
      ]
      return own.filter(Boolean).map(fault => `${fault}: ${name}`)
    }),
    ...(language in marks ? equalFaults(rows, whole, russian, english) : []),
  ]
}

/**
 * The table and the Russian dictionary must hold the same names, each once and with a text. A name
 * that stands three times gives two lines of "double".
 */
function keyFaults(rows, russian) {
  const names = rows.map(row => row.name)
  const seen = new Set(names)
  return [
    ...rows.filter(row => !row.text.trim()).map(row => `no text: ${row.name}`),
    ...names.filter((name, at) => names.indexOf(name) !== at).map(name => `double: ${name}`),
    ...[...seen].filter(name => !russian.has(name)).map(name => `unknown: ${name}`),
    ...[...russian.keys()].filter(name => !seen.has(name)).map(name => `missing: ${name}`),
  ]
}

/**
 * Works out all four answers and picks the one that given.is names; any other kind gives undefined
 * and so counts as changed. For an end, one closing point in the text is overlooked.
 */
const keeps = (text, given) =>
  ({
    whole: text === given.text,
    start: text.startsWith(given.text),
    end: text.replace(/\.$/, '').endsWith(given.text),
    part: text.includes(given.text),
  })[given.is]

const changed = ({ name, is, text }) =>
  `given text changed: ${name} ${is === 'whole' ? 'is' : 'has'} "${text}"`

/**
 * Sorted, so that a translation may change their order but not their names or number: "{b} of {a}"
 * and "{a}: {b}" both give {a} {b}.
 */
const placeholdersIn = text => (text.match(/\$?\{\w+\}/g) ?? []).sort()

function placeholderFault(text, source) {
  const [own, wanted] = [text, source].map(each => placeholdersIn(each).join(' '))
  // Gives false when they agree, which faultsOf filters out.
  return own !== wanted && `placeholders "${own}" instead of "${wanted}"`
}

function signFaults(text, language) {
  // Words are unbroken runs of letters, so one with both scripts hints at a lookalike, such as a
  // Latin "a" typed in a Cyrillic word.
  const words = text.replace(/\{\w+\}/g, ' ').match(/[\p{L}\p{M}]+/gu) ?? []
  // Only the first foreign mark is told, and a language without an entry in marks isn't checked
  // for them.
  const wrongMark = (text.match(anyMark) ?? []).find(
    mark => marks[language] && !marks[language].includes(mark),
  )
  return [
    ...signs.filter(([sign]) => sign.test(text)).map(([, fault]) => fault),
    ...words
      .filter(word => /\p{Script=Latin}/u.test(word) && /\p{Script=Cyrillic}/u.test(word))
      .map(word => `Latin and Cyrillic letters in "${word}"`),
    language === 'fa' && /[يك]/.test(text) && 'an Arabic letter for a Persian one',
    wrongMark && `the mark ${wrongMark}, which this language doesn't use`,
  ]
}

/** What both sources write alike is a name, or holds no words. */
function equalFaults(rows, whole, russian, english) {
  const translated = rows.filter(({ name }) => !whole.has(name) && russian.get(name) !== english.get(name))
  const equal = translated.filter(
    ({ name, text }) => text === russian.get(name) || text === english.get(name),
  )
  // A few equal texts are let through: of 200 translated ones 10 may be equal, while 11 are
  // reported, all in one line.
  if (equal.length <= translated.length * EQUAL_PART) return []
  return [`${equal.length} texts are still Russian or English: ${equal.map(row => row.name).join(', ')}`]
}

/** What only a reader can judge: other numbers than in Russian, and labels that no button or screen has. */
export function worthALook(rows, { russian }, names = rows.map(row => row.name)) {
  // Labels come from all rows, even when names limits which texts are looked at, since a new text
  // may quote an old button.
  const labels = new Set(rows.map(row => bare(row.text)))
  const asked = new Set(names)
  const looked = rows.filter(row => asked.has(row.name))
  return looked.flatMap(({ name, text }) => {
    // Needs a Russian text for each name asked about. The dictionary script calls this only after
    // faultsOf has found no unknown names.
    const [own, wanted] = [text, russian.get(name)].map(each => numbersIn(each).join(' '))
    const unknown = quotedIn(text).filter(label => !labels.has(bare(label)))
    return [
      ...(own === wanted ? [] : [`numbers "${own}" instead of "${wanted}": ${name}`]),
      ...unknown.map(label => `nothing is called "${label}": ${name}`),
    ]
  })
}

/**
 * Lets a quoted label match its button despite case or one closing sign: "Save…" and "save" are
 * the same.
 */
const bare = text =>
  text
    .trim()
    .replace(/[.…:]$/, '')
    .toLowerCase()

/** Persian digits count as Latin ones, and 100 000 as 100.000. */
const numbersIn = text =>
  (
    text
      .replace(/[۰-۹]/g, digit => String(digit.charCodeAt(0) - 0x6f0))
      .replace(/(\d)[ .,](?=\d{3}\b)/g, '$1')
      .match(/\d+/g) ?? []
  ).sort()

/**
 * Each match fills one of the three groups, for its own pair of marks. Quotes with a brace inside
 * are passed over, as a placeholder's final text isn't known here.
 */
const quotedIn = text =>
  [...text.matchAll(/«([^»{]+)»|“([^”{]+)”|„([^“{]+)“/g)].map(([, ...groups]) => groups.find(Boolean).trim())
