/*
 * Requests a recovery phrase when it opens, shows the words and then checks one of them. `ask`
 * sends the request without an access code and `confirm` sends it with the one from the prompt;
 * both pass an answer to `take`, which picks the next stage. `coming` is true while a request
 * runs, and together with `phrase` it decides whether leaving is free, held back or asked about.
 */
import { useEffect, useRef, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { askConfirm, notice } from '@/lib/dialogs'
import { errorCode, errorText, isNetworkError } from '@/lib/errors/errors'
import { askBeforeClosing } from '@/lib/page-guard'
import { createRecoveryPhrase, type RecoveryIssue } from '@/providers/auth/credentials'
import { asksForPassword, PASSWORD_NEEDED } from '@/providers/auth/functions'
import { goBack } from '@/router/back'
import { router, useLeaveGuard, useParams, useStillHere } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Loading } from '@/ui/kit/states'
import { Txt } from '@/ui/kit/Txt'
import { PasswordPrompt } from './PasswordPrompt'
import css from './RecoveryScreen.module.css'
import { WordCheck } from './WordCheck'
import { Words } from './Words'

/**
 * `checked` is the index of the word to be asked for. It is drawn once with the phrase, so going
 * back to look at the words does not change the question.
 */
type Phrase = { words: string[]; othersSignedOut: boolean; checked: number }
type Stage = 'asking' | 'failed' | 'exists' | 'words' | 'check'
/** What the access code is for: the first words, or others in their place. */
type Purpose = 'first' | 'replace'

/**
 * Nobody can be shown the words again, so whatever would close them asks. Whoever leaves while they may be on their way
 * is held back until the answer is there; `goes` then tells whether somebody wanted to, and lets them.
 */
function useWordsGuard(shown: boolean, coming: boolean) {
  const { auth, common } = useI18n().text
  const leaving = useRef<() => void>(undefined)
  // Neither asks nor leaves: the wish is only kept, for `goes` to carry out.
  const hold = (leave: () => void) => {
    leaving.current = leave
  }
  const ask = (leave: () => void) =>
    askConfirm(
      auth.recoveryLeaveTitle,
      auth.recoveryLeaveCopy,
      { label: auth.recoveryLeaveDo, danger: true, onPress: leave },
      common.cancel,
    )
  // Words on the screen come first, then a running request; with neither, leaving is free.
  useLeaveGuard(shown ? ask : coming ? hold : null)
  const on = shown || coming
  useEffect(() => (on ? askBeforeClosing() : undefined), [on])
  // Drops the wish once the request is over, so it cannot fire after a later one. `goes` therefore
  // has to be called before `coming` turns false, as `take` and the catch blocks do.
  useEffect(() => {
    if (!coming) leaving.current = undefined
  }, [coming])
  // True means that the held leave has just been carried out, and the caller need not open
  // anything more.
  return function goes() {
    leaving.current?.()
    return leaving.current !== undefined
  }
}

export function RecoveryScreen() {
  const { auth, reauth, common } = useI18n().text
  const [stage, setStage] = useState<Stage>('asking')
  const [phrase, setPhrase] = useState<Phrase | null>(null)
  const [trouble, setTrouble] = useState('')
  const [right, setRight] = useState(false)
  const [purpose, setPurpose] = useState<Purpose>('replace')
  const [prompt, setPrompt] = useState({ open: false, busy: false, error: '' })
  // Starts as true because the request goes out on mount, so the first render already shows the
  // loading state and holds back whoever leaves.
  const [coming, setComing] = useState(true)
  // After a network error the server may have made a phrase that never arrived, so a later
  // "already exists" leads straight to replacing it.
  const answerLost = useRef(false)
  const stillHere = useStillHere()
  /** The account was made a moment ago. */
  const isNew = useParams().new !== undefined
  const goes = useWordsGuard(phrase !== null && !right, coming)

  const openPrompt = (next: Purpose) => {
    setPurpose(next)
    setPrompt({ open: true, busy: false, error: '' })
  }
  const closePrompt = () => setPrompt({ open: false, busy: false, error: '' })

  function take({ phrase, othersSignedOut }: RecoveryIssue) {
    // Words that did arrive are shown even to somebody who wanted to leave: `goes` is not called
    // on this path. No phrase means that one exists already and cannot be shown.
    if (phrase) {
      const words = phrase.split(' ')
      // With twelve words the index runs from 0 to 11, since `Math.random()` stays below 1.
      setPhrase({ words, othersSignedOut, checked: Math.floor(Math.random() * words.length) })
      // After a reload they have been seen, and are still valid.
      if (isNew) router.setParams({ new: undefined })
      return setStage('words')
    }
    setStage('exists')
    // Made by a request whose answer was lost: nobody has seen these words.
    if (answerLost.current || isNew) openPrompt('replace')
    else goes()
  }
  async function ask() {
    setStage('asking')
    setComing(true)
    try {
      take(await createRecoveryPhrase())
    } catch (error) {
      setStage('failed')
      // Whoever was waiting to leave is let go; only if nobody was does the prompt open.
      if (errorCode(error) === PASSWORD_NEEDED) return void (goes() || openPrompt('first'))
      answerLost.current ||= isNetworkError(error)
      setTrouble(errorText(error, auth.recoveryFailed))
    } finally {
      setComing(false)
    }
  }
  // React's strict mode runs effects twice in development, and the ref survives that, so only one
  // request goes out.
  const asked = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a second request would get no words
  useEffect(() => {
    if (!asked.current) void ask()
    asked.current = true
  }, [])

  async function confirm(password: string) {
    setPrompt({ open: true, busy: true, error: '' })
    setComing(true)
    try {
      // Only 'replace' passes true, so a code entered for the first words does not ask for
      // existing ones to be replaced.
      const issue = await createRecoveryPhrase(purpose === 'replace', password)
      // Before `take`, which may open the prompt again for a replacement; the other way round,
      // this would close it.
      closePrompt()
      take(issue)
    } catch (error) {
      if (asksForPassword(errorCode(error))) {
        const refused = { open: true, busy: false, error: errorText(error, reauth.wrong) }
        // Closed meanwhile, by the person or by the app lock, it stays so.
        setPrompt(now => (now.open ? refused : now))
        return void goes()
      }
      // Any other failure is not about the code, so the prompt closes and a notice tells what
      // happened. The stage behind it stays as it was.
      closePrompt()
      answerLost.current ||= isNetworkError(error)
      notice(common.error, errorText(error, auth.recoveryFailed))
    } finally {
      setComing(false)
    }
  }

  const reissue = () =>
    askConfirm(auth.recoveryReissue, auth.recoveryReissueCopy, {
      label: auth.recoveryReissueDo,
      danger: true,
      // The access code is asked for only after the person has agreed to lose the old words.
      onPress: () => openPrompt('replace'),
    })
  const done = () => {
    // Lifts the guard, so that going back after the notice does not ask about the words again.
    setRight(true)
    notice(auth.recoveryDone, '', () => stillHere() && goBack())
  }
  const first = purpose === 'first'
  // While the prompt is open it shows the progress itself. If it is closed with the request still
  // running, the loading state takes over.
  const waits = coming && !prompt.open
  return (
    <Screen title={auth.recoveryTitle} narrow>
      {waits && <Loading copy={auth.recoveryComing} />}
      {!waits && stage === 'failed' && (
        <div className={css.part}>
          <Txt tone="muted" role="status">
            {first ? reauth.recoveryFirstCopy : trouble}
          </Txt>
          <PrimaryButton
            label={first ? reauth.enterCode : reauth.retry}
            icon={first ? 'key' : 'refresh'}
            onPress={() => (first ? openPrompt('first') : void ask())}
          />
        </div>
      )}
      {!waits && stage === 'exists' && (
        <div className={css.part}>
          <Txt variant="headline">{auth.recoveryAlready}</Txt>
          <Txt tone="muted">{auth.recoveryAlreadyCopy}</Txt>
          <ListGroup footer={auth.recoveryReissueCopy}>
            <ListRow
              icon="refresh"
              tint={TILE_COLOR.gray}
              danger
              title={auth.recoveryReissue}
              onPress={reissue}
            />
          </ListGroup>
        </div>
      )}
      {stage === 'words' && phrase && <Words {...phrase} onSaved={() => setStage('check')} />}
      {stage === 'check' && phrase && (
        <WordCheck
          words={phrase.words}
          index={phrase.checked}
          onRight={done}
          onShowAgain={() => setStage('words')}
        />
      )}
      <PasswordPrompt
        visible={prompt.open}
        busy={prompt.busy}
        error={prompt.error}
        copy={first ? reauth.recoveryFirstCopy : reauth.recoveryCopy}
        action={first ? reauth.confirm : auth.recoveryReissueDo}
        danger={!first}
        onSubmit={confirm}
        onClose={closePrompt}
      />
    </Screen>
  )
}
