/*
 * Takes an id, a recovery phrase and a new password, and sets that password without the old one.
 * What is typed sits in one object that `put` updates, clearing the last refusal as it does; word
 * count and readiness are worked out from it on each render. A press goes through `AccountForm` to
 * `restore`, which waits for `recoverAccess` and then `personShown` before it goes back. A refusal
 * keeps what was typed and shows a message instead.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { PASSWORD_MIN } from '@/lib/accounts/new-password'
import { forgetSecretLater } from '@/lib/clipboard-guard'
import { errorText } from '@/lib/errors/errors'
import { haptics } from '@/lib/haptics'
import { recoverAccess } from '@/providers/auth/credentials'
import { personShown } from '@/providers/auth/state'
import { goBack } from '@/router/back'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import type { TextInputProps } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import { AccountForm } from './AccountForm'
import { useTyping } from './use-typing'
import { isVelmoId } from './wizard-steps'

const RECOVERY_WORDS = 12
/** So much more text in one change was pasted. */
const PASTED = 20

/**
 * The filter drops the empty strings that `split` yields at the edges: " fox  owl " gives two
 * words, and an empty phrase gives none instead of one empty word.
 */
const wordsOf = (phrase: string) => phrase.split(/\s+/).filter(Boolean)

/** The way back in for whoever forgot the access code. */
export function RestoreScreen() {
  const { auth } = useI18n().text
  const [typed, setTyped] = useState({ id: '', phrase: '', password: '' })
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  useTyping()

  // Only the number of words is checked here, not the words themselves. The same list is what
  // `restore` sends.
  const words = wordsOf(typed.phrase)
  const whole = words.length === RECOVERY_WORDS
  const ready = isVelmoId(typed.id) && whole && typed.password.length >= PASSWORD_MIN && !busy

  // Merges into the `typed` of this render, so one handler should pass its changes in one call; a
  // second call would overwrite the first.
  const put = (changes: Partial<typeof typed>) => {
    setError('')
    setTyped({ ...typed, ...changes })
  }
  const putPhrase = (phrase: string) => {
    const next = wordsOf(phrase)
    // Compared with the text before the change: 70 characters dropped into an empty field grow it
    // by 70, while a typed letter adds 1. The words are joined with single spaces, whatever line
    // breaks came along.
    if (phrase.length - typed.phrase.length >= PASTED && next.length === RECOVERY_WORDS)
      forgetSecretLater(next.join(' '), { own: false })
    put({ phrase })
  }

  async function restore() {
    // `AccountForm` is what calls this, so the condition of the button is tested again. As `ready`
    // includes `!busy`, a second submission during a running one ends here.
    if (!ready) return
    setBusy(true)
    setError('')
    try {
      // Sends the rejoined words and not the raw text, so extra spaces and line breaks don't reach
      // the call.
      await recoverAccess(typed.id, words.join(' '), typed.password)
      await personShown()
      haptics.tap()
      goBack('/')
    } catch (refusal) {
      setError(errorText(refusal, auth.recoveryRefused))
    }
    // Reached after success and refusal alike, since the catch doesn't rethrow. Without it the
    // fields would stay locked and the button loading.
    setBusy(false)
  }

  const plain: TextInputProps = { autoCapitalize: 'none', autoCorrect: false, editable: !busy }
  return (
    <Screen title={auth.restoreTitle} narrow>
      <AccountForm onSubmit={restore}>
        {press => (
          <>
            <Txt tone="muted">{auth.restoreCopy}</Txt>
            <ListGroup header={auth.idLabel}>
              <ListField
                {...plain}
                autoFocus
                name="username"
                autoComplete="username"
                accessibilityLabel={auth.idLabel}
                placeholder="@quietfox"
                value={typed.id}
                onChangeText={id => put({ id })}
              />
            </ListGroup>
            <ListGroup
              header={auth.restorePhraseLabel}
              footer={words.length > 0 && !whole && auth.restorePhraseInvalid}
            >
              <ListField
                {...plain}
                multiline
                minHeight={96}
                accessibilityLabel={auth.restorePhraseLabel}
                placeholder={auth.restorePhrasePlaceholder}
                value={typed.phrase}
                onChangeText={putPhrase}
              />
            </ListGroup>
            <ListGroup header={auth.passwordLabel}>
              <ListField
                {...plain}
                secureTextEntry
                name="password"
                autoComplete="new-password"
                accessibilityLabel={auth.passwordLabel}
                placeholder={auth.passwordPlaceholder}
                value={typed.password}
                onChangeText={password => put({ password })}
              />
            </ListGroup>
            <div role="alert">{error && <Txt tone="danger">{error}</Txt>}</div>
            <PrimaryButton
              label={auth.restoreButton}
              icon="key"
              disabled={!ready}
              loading={busy}
              onPress={press}
            />
          </>
        )}
      </AccountForm>
    </Screen>
  )
}
