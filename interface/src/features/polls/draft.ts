import type { PollDraft } from '@/lib/messenger/areas/polls'

const OPTIONS_MAX = 10

/** What stands in the composer. A field to write the next option in follows the last one. */
export type Writing = {
  question: string
  options: readonly string[]
  /** The field with the right answer of a quiz. */
  right: number | null
  anonymous: boolean
  multiple: boolean
  quiz: boolean
}

export const blank: Writing = {
  question: '',
  options: ['', ''],
  right: null,
  anonymous: true,
  multiple: false,
  quiz: false,
}

const isFilled = (option: string | undefined) => Boolean(option?.trim())

function withNextField(options: readonly string[]) {
  const fields = [...options]
  while (fields.length < 2 || (fields.length < OPTIONS_MAX && isFilled(fields.at(-1)))) fields.push('')
  return fields
}

export const writeOption = ({ options }: Writing, field: number, text: string) => ({
  options: withNextField(options.with(field, text)),
})

export function removeOption({ options, right }: Writing, field: number) {
  const moved = right !== null && right > field ? right - 1 : right
  return { options: withNextField(options.toSpliced(field, 1)), right: right === field ? null : moved }
}

export const markRight = ({ options, right }: Writing, field: number) => ({
  right: isFilled(options[field]) ? field : right,
})

export const setQuiz = ({ multiple, right }: Writing, quiz: boolean) => ({
  quiz,
  multiple: multiple && !quiz,
  right: quiz ? right : null,
})

export const optionsLeft = ({ options }: Writing) => OPTIONS_MAX - options.filter(isFilled).length

/** Null: something is still missing. */
export function draftOf({ question, options, right, anonymous, multiple, quiz }: Writing): PollDraft | null {
  const filled = options.filter(isFilled).map(option => option.trim())
  const marked = quiz && right !== null && isFilled(options[right])
  if (!question.trim() || filled.length < 2 || (quiz && !marked)) return null
  const correct = marked ? options.slice(0, right).filter(isFilled).length : null
  return { question: question.trim(), options: filled, anonymous, multiple: multiple && !quiz, correct }
}
