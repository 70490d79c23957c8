/*
 * Puts the saved accounts, the routes for managing an account and the password prompt on one
 * panel. The profile from useAuth only names the list, while the navigation rows push a route and
 * the last one calls logout. The prompt is separate from all of that: one local value decides
 * whether it shows, waits or reports an error, and submitting turns it to refused.
 */
import { useState } from 'react'
import { PasswordPrompt, SavedAccounts } from '@/features/account/entry'
import { logout } from '@/providers/auth/accounts'
import { useAuth } from '@/providers/auth/auth'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import panel from './panel.module.css'

export const title = 'Accounts and access codes'

export default function Accounts() {
  // The profile may be missing, for which the list header falls back to 'Nobody'.
  const { profile } = useAuth()
  // Null hides the prompt. Pressing 'busy' gives visible and busy with no error; a submit then
  // gives visible with the error and no longer busy.
  const [prompt, setPrompt] = useState<'open' | 'busy' | 'refused' | null>(null)
  return (
    <div className={panel.column}>
      <SavedAccounts />
      <ListGroup header={profile?.displayName ?? 'Nobody'}>
        <ListRow title="Chats" onPress={() => router.push('/(tabs)/chats')} />
        <ListRow title="Change the access code" onPress={() => router.push('/password')} />
        <ListRow title="Passkeys" onPress={() => router.push('/passkeys')} />
        <ListRow title="Twelve words" onPress={() => router.push('/recovery')} />
        <ListRow title="Restore access" onPress={() => router.push('/restore')} />
        <ListRow title="Sign out" danger onPress={() => void logout()} />
      </ListGroup>
      <ListGroup header="The prompt">
        {(['open', 'busy', 'refused'] as const).map(state => (
          <ListRow key={state} title={state} onPress={() => setPrompt(state)} />
        ))}
      </ListGroup>
      <PasswordPrompt
        visible={prompt !== null}
        busy={prompt === 'busy'}
        error={prompt === 'refused' ? 'The access code is wrong' : null}
        copy="Whatever needs the access code."
        onSubmit={() => setPrompt('refused')}
        onClose={() => setPrompt(null)}
      />
    </div>
  )
}
