const FORMS = ['zero', 'one', 'two', 'few', 'many', 'other'] as const

type ArabicForm = (typeof FORMS)[number]

let rules: Intl.PluralRules | null | undefined

/** The form that a count takes in Arabic. */
export function arabicForm(count: number): ArabicForm {
  rules ??= platformRules()
  if (!rules) return arabicFormByRule(count)
  const form = rules.select(count)
  return FORMS.includes(form) ? form : 'other'
}

/** Null where the platform only pretends to know Arabic. */
function platformRules() {
  try {
    const arabic = new Intl.PluralRules('ar')
    return arabic.select(2) === 'two' ? arabic : null
  } catch {
    return null
  }
}

export function arabicFormByRule(count: number): ArabicForm {
  const whole = Math.abs(Math.trunc(count))
  if (whole <= 2) return FORMS[whole] ?? 'other'
  const rest = whole % 100
  if (rest >= 3 && rest <= 10) return 'few'
  return rest >= 11 ? 'many' : 'other'
}
