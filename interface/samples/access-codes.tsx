/*
 * Shows one password prompt in three looks, next to a row that pushes the restore route. The rows,
 * the prompt's submit and its close all write the same state value, from which its props are
 * worked out on each draw. No code is checked here: whatever is submitted ends in the refused
 * look.
 */
import { useState } from 'react'
import { PasswordPrompt } from '@/features/account/entry'
import { router } from '@/router/router'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import panel from './panel.module.css'

export const title = 'Access codes'

export default function AccessCodes() {
  // Null means hidden. 'open' shows the prompt with neither busy nor an error, so the three looks
  // can't be mixed.
  const [prompt, setPrompt] = useState<'open' | 'busy' | 'refused' | null>(null)
  return (
    <div className={panel.column}>
      <ListGroup>
        <ListRow title="Restore access" onPress={() => router.push('/restore')} />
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
