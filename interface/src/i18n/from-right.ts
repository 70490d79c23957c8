const arabic = /\p{Script=Arabic}/u
/** Words alone find their order by themselves. */
const others = /[^\p{Script=Arabic}\p{M}\s\u200c]/u

// The first mark tells the page where the line begins, the others keep its words together in whatever stands around.
const [START, END] = ['\u200f\u2067', '\u2069']

/** A line break ends what the marks say, so each line has its own. */
export const fromRight = (text: string) =>
  text
    .split('\n')
    .map(line => (arabic.test(line) && others.test(line) ? START + line + END : line))
    .join('\n')

export const readsFromRight = (text: string) => text.includes(START)

/** Texts of a language that is written from right to left, as the page can show them anywhere. */
export function allFromRight<Texts>(texts: Texts): Texts {
  if (typeof texts === 'string') return fromRight(texts) as Texts
  if (Array.isArray(texts)) return texts.map(allFromRight) as Texts
  return Object.fromEntries(
    Object.entries(texts as object).map(([key, each]) => [key, allFromRight(each)]),
  ) as Texts
}
