/*
 * Draws a single page of the wizard: `StepField` shows the title, the input and a note below it,
 * and `StepFoot` the buttons. Neither keeps what is typed; the text comes in through `typed` and
 * each change goes out through `onType`. The one state held here is whether the password is
 * readable. Texts, input settings and extras are chosen by the step's name, which is also the key
 * of its value in `typed`.
 */
import { type ReactNode, useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { LONGEST } from '@/lib/messenger/lengths'
import { router } from '@/router/router'
import type { IconName } from '@/ui/kit/glyphs'
import { Icon } from '@/ui/kit/Icon'
import { IconButton } from '@/ui/kit/IconButton'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { FieldBox, TextInput, type TextInputProps } from '@/ui/kit/TextInput'
import { Txt } from '@/ui/kit/Txt'
import css from './Wizard.module.css'
import { isGood, plainId, type Typed, type WizardMode, type WizardStep } from './wizard-steps'

/**
 * One name serves as step, as key of the typed value and as key of its check, so a new field in
 * `Typed` makes the compiler ask for an entry in `inputs`.
 */
type Field = keyof Typed
type Words = { title: string; copy: string; hint?: string; wrong?: string }

/**
 * `hint` is the note while nothing is wrong, `wrong` the one for a bad value. The name has no
 * hint, so its note stays empty until the check fails.
 */
function useWords(mode: WizardMode, step: Field, { id }: Typed): Words {
  const { text, fill } = useI18n()
  const { auth } = text
  const signsIn = mode === 'login'
  if (step === 'id')
    return {
      title: auth.stepIdTitle,
      copy: signsIn ? auth.stepIdCopyLogin : auth.stepIdCopy,
      hint: auth.idHint,
      wrong: auth.idInvalid,
    }
  // On a sign-in the id was typed on an earlier page, so the copy can name the account the
  // password belongs to.
  if (step === 'password')
    return {
      title: auth.stepPasswordTitle,
      copy: signsIn ? fill(auth.stepPasswordCopyLogin, { id: plainId(id) }) : auth.stepPasswordCopy,
      hint: auth.passwordSafe,
      wrong: auth.passwordShort,
    }
  return { title: auth.stepNameTitle, copy: auth.stepNameCopy, wrong: auth.serverNameLength }
}

/**
 * The name is left out because its page shows `NamePreview` in place of an icon.
 */
const icons: Record<'id' | 'password', IconName> = { id: 'at', password: 'lock-closed' }

/** A first look at one's own avatar. */
const NamePreview = ({ name }: { name: string }) => (
  <span className={`${css.tile} ${css.preview}`} aria-hidden>
    {[...name.trim()][0]?.toUpperCase() ?? <Icon name="person" size={34} />}
  </span>
)

/**
 * `onType` gets the whole `Typed` with one field replaced, not just the change, so the parent can
 * store it as it is.
 */
type FieldProps = {
  mode: WizardMode
  step: Field
  typed: Typed
  busy: boolean
  onType: (next: Typed) => void
}

/** What a step asks for, and what is wrong with what was typed. */
export function StepField({ mode, step, typed, busy, onType }: FieldProps) {
  const { auth } = useI18n().text
  const { title, copy, hint, wrong } = useWords(mode, step, typed)
  const [shown, setShown] = useState(false)
  // An empty field isn't marked as wrong, so a page doesn't open with a complaint. This affects
  // the note and the marking only; the button follows `ready`.
  const isWrong = typed[step] !== '' && !isGood[step](typed)
  const note = isWrong ? (wrong ?? hint) : hint

  // Settings for every field, of which only those of the current step are spread into the input.
  // They come after the shared defaults and win over them: 'words' for the name replaces the
  // `autoCapitalize` of 'none'.
  const inputs: Record<Field, TextInputProps> = {
    // Whoever pastes "@" along would otherwise lose the last letter unseen.
    id: { name: 'username', autoComplete: 'username', placeholder: 'quietfox', maxLength: 21 },
    password: {
      name: 'password',
      autoComplete: mode === 'login' ? 'current-password' : 'new-password',
      placeholder: auth.passwordPlaceholder,
      secureTextEntry: !shown,
    },
    name: {
      name: 'name',
      autoComplete: 'name',
      placeholder: auth.namePlaceholder,
      maxLength: LONGEST.person,
      autoCapitalize: 'words',
    },
  }
  // Only the password has something behind its input; for the other steps the lookup gives
  // undefined, which renders nothing.
  const after: Partial<Record<Field, ReactNode>> = {
    password: (
      <IconButton
        icon={shown ? 'eye-off-outline' : 'eye-outline'}
        tone="ghost"
        accessibilityLabel={shown ? auth.hidePassword : auth.showPassword}
        onPress={() => setShown(!shown)}
      />
    ),
  }
  // `data-step` is what the wizard's focus effect searches for, so the input has to stay inside
  // this element. The id `step-note` ties the note to the input for screen readers and must match
  // `aria-describedby`.
  return (
    <div className={css.page} data-step>
      {step === 'name' ? (
        <NamePreview name={typed.name} />
      ) : (
        <span className={css.tile}>
          <Icon name={icons[step]} size={28} />
        </span>
      )}
      <h1 className={css.title}>{title}</h1>
      <Txt tone="muted">{copy}</Txt>
      <FieldBox className={css.field}>
        {step === 'id' && <span className={css.prefix}>@</span>}
        <TextInput
          autoCapitalize="none"
          autoCorrect={false}
          {...inputs[step]}
          accessibilityLabel={title}
          aria-describedby="step-note"
          aria-invalid={isWrong || undefined}
          editable={!busy}
          value={typed[step]}
          onChangeText={next => onType({ ...typed, [step]: next })}
        />
        {after[step]}
      </FieldBox>
      <p id="step-note" className={css.note} data-wrong={(isWrong && wrong !== undefined) || undefined}>
        {note}
      </p>
    </div>
  )
}

type FootProps = {
  mode: WizardMode
  step: Exclude<WizardStep, 'intro'>
  ready: boolean
  busy: boolean
  onPress: () => void
}

/**
 * Shows the main button, and on the password page of a sign-in also the way to `/restore`, which
 * is blocked while a request runs.
 */
export function StepFoot({ mode, step, ready, busy, onPress }: FootProps) {
  const { auth } = useI18n().text
  const signsIn = mode === 'login' && step === 'password'
  // In login mode the id page gives "continue" and the password page "sign in". In register mode
  // both give "continue", and the name page gives "create".
  const label = signsIn ? auth.signIn : step === 'name' ? auth.createButton : auth.continueStep
  return (
    <>
      <PrimaryButton
        label={label}
        icon={step === 'name' ? 'checkmark' : undefined}
        disabled={!ready}
        loading={busy}
        onPress={onPress}
      />
      {signsIn && (
        <Pressable className={css.second} disabled={busy} onPress={() => router.push('/restore')}>
          {auth.forgot}
        </Pressable>
      )}
    </>
  )
}
