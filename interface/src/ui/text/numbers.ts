import { copyPressed } from '@/lib/clipboard'
import { choose } from '@/lib/dialogs'
import { haptics } from '@/lib/haptics'
import { openWebLink } from '@/router/open-link'

type NumberTexts = { copied: string; copy: string; call: string; cancel: string }

export const copyNumber = (value: string, texts: NumberTexts) => void copyPressed(value, texts.copied)

type Pressed = {
  kind: 'phone' | 'number'
  value: string
  /** How it stands in the text. */
  shown: string
  /** It can't be copied. */
  guarded: boolean
}

/** What a press does: a number is copied, a phone is called or copied. */
export function numberPress({ kind, value, shown, guarded }: Pressed, texts: NumberTexts) {
  if (kind === 'number') return guarded ? undefined : () => copyNumber(value, texts)
  return () => callOrCopy(value, shown, guarded, texts)
}

function callOrCopy(value: string, shown: string, guarded: boolean, texts: NumberTexts) {
  haptics.tap()
  const choices = [
    { label: texts.call, onPress: () => openWebLink(`tel:${value}`) },
    ...(guarded ? [] : [{ label: texts.copy, onPress: () => copyNumber(value, texts) }]),
  ]
  choose(shown, '', choices, texts.cancel)
}
