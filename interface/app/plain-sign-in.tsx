/*
 * Signs a person in with a Velmo ID and a password. Both fields live in local state, and Enter in
 * either one calls `signIn`, which sends them and keeps any failure for the `output` below.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { velmoIdToEmail } from '@/lib/backend/session'
import { errorText } from '@/lib/errors/errors'
import { FieldBox, TextInput } from '@/ui/kit/TextInput'

/** Two fields, until signing in has its own screens. Enter signs in. */
export function PlainSignIn() {
  const { text } = useI18n()
  const [velmoId, setVelmoId] = useState('')
  const [password, setPassword] = useState('')
  const [failure, setFailure] = useState('')

  async function signIn() {
    // The backend's password sign-in takes an email, so the ID is first turned into one.
    const { error } = await backendClient!.auth.signInWithPassword({
      email: velmoIdToEmail(velmoId),
      password,
    })
    // A success clears the message of an earlier failed try; nothing here moves on to another
    // screen.
    setFailure(error ? errorText(error, text.auth.wrongCredentials) : '')
  }

  return (
    <main style={{ display: 'grid', gap: 12, width: 280, margin: '20vh auto' }}>
      <FieldBox>
        <TextInput
          placeholder="Velmo ID"
          autoFocus
          value={velmoId}
          onChangeText={setVelmoId}
          onSubmitEditing={signIn}
        />
      </FieldBox>
      <FieldBox>
        <TextInput
          placeholder={text.auth.stepPasswordTitle}
          secureTextEntry
          value={password}
          onChangeText={setPassword}
          onSubmitEditing={signIn}
        />
      </FieldBox>
      <output>{failure}</output>
    </main>
  )
}
