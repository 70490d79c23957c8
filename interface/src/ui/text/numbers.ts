import { copyPressed } from '@/lib/clipboard'
import { choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { openWebLink } from '@/router/open-link'

type NumberTexts = { copied: string; copy: string; call: string; cancel: string }

export const copyNumber = (value: string, texts: NumberTexts) => void copyPressed(value, texts.copied)

/** A number is copied, a phone is called or copied; `shown` is how it stands in the text. */
export function pressNumber(kind: 'phone' | 'number', value: string, shown: string, texts: NumberTexts) {
  if (kind === 'number') return copyNumber(value, texts)
  haptics.tap()
  const choices = [
    { label: texts.call, onPress: () => openWebLink(`tel:${value}`) },
    { label: texts.copy, onPress: () => copyNumber(value, texts) },
  ]
  choose(shown, '', choices, texts.cancel)
}
