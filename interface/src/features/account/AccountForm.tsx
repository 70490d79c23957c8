import { type FormEvent, type KeyboardEvent, type ReactNode, type RefObject, useRef } from 'react'
import css from './AccountForm.module.css'

type Props = {
  /** Whose access code is being typed: password managers keep it under this name. */
  velmoId?: string
  className?: string
  onSubmit: () => void
  /** Gets what submits the form, as Enter in a field does. */
  children: (submit: () => void) => ReactNode
  ref?: RefObject<HTMLFormElement | null>
}

export function AccountForm({ velmoId, className = '', onSubmit, children, ref }: Props) {
  const own = useRef<HTMLFormElement>(null)
  const form = ref ?? own
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  // Held a moment too long, it would answer the next step as well.
  const key = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && event.repeat) event.preventDefault()
  }
  return (
    <form ref={form} className={`${css.form} ${className}`} noValidate onSubmit={submit} onKeyDown={key}>
      {velmoId !== undefined && (
        <input
          className={css.hidden}
          name="username"
          autoComplete="username"
          value={velmoId}
          readOnly
          tabIndex={-1}
          aria-hidden
        />
      )}
      {children(() => form.current?.requestSubmit())}
      <button type="submit" hidden />
    </form>
  )
}
