/*
 * Lets the person go on only after typing the word at one given position of the phrase. `check`
 * serves both the button and the keyboard's submit: a match calls `onRight`, a miss shows an error
 * until the text changes. The parent picks the position and handles the way back to the words.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './RecoveryScreen.module.css'

/**
 * `index` counts from zero and has to lie within `words`: index 0 is asked for as number 1.
 */
type Props = { words: string[]; index: number; onRight: () => void; onShowAgain: () => void }

/** Asks for one of the words, so that nobody leaves without having them. */
export function WordCheck({ words, index, onRight, onShowAgain }: Props) {
  const { text, fill } = useI18n()
  const { auth, common } = text
  const [typed, setTyped] = useState('')
  const [wrong, setWrong] = useState(false)
  const copy = fill(auth.recoveryCheckCopy, { number: index + 1 })
  // " Fox " becomes "fox". The entry in `words` is compared as it stands, so it has to be in lower
  // case.
  const word = typed.trim().toLowerCase()
  const check = () => {
    // The keyboard can submit while the button is disabled; an empty field is then ignored and not
    // called wrong.
    if (!word) return
    // The typed text stays after a miss, so that a slip can be corrected.
    if (word !== words[index]) return setWrong(true)
    haptics.tap()
    onRight()
  }
  return (
    <div className={css.part}>
      <Txt variant="headline" role="heading" aria-level={2}>
        {auth.recoveryCheckTitle}
      </Txt>
      <Txt tone="muted">{copy}</Txt>
      <ListGroup footer={<span role="alert">{wrong && auth.recoveryCheckWrong}</span>} footerTone="danger">
        <ListField
          autoFocus
          autoCapitalize="none"
          autoCorrect={false}
          accessibilityLabel={copy}
          value={typed}
          onChangeText={next => {
            setWrong(false)
            setTyped(next)
          }}
          onSubmitEditing={check}
        />
      </ListGroup>
      <PrimaryButton label={common.done} disabled={!word} onPress={check} />
      <Pressable className={css.link} onPress={onShowAgain}>
        {auth.recoveryShowAgain}
      </Pressable>
    </div>
  )
}
