import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { Member } from '@/lib/messenger/areas/admin'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useAuth } from '@/providers/auth/auth'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import type { ComposerHandle } from '@/ui/composer/composer-props'

const MOST = 5

/** Whom the name that is being typed after an "@" may mean; an empty one may mean anybody. */
function findMembers(members: readonly Member[], query: string, myId?: string): Member[] {
  const words = searchForm(query)
  return members
    .filter(({ role, id }) => role && id !== myId)
    .filter(
      ({ velmoId, displayName }) => searchForm(velmoId).startsWith(words) || hasWords(displayName, words),
    )
    .slice(0, MOST)
}

type Options = { id: string; composer: RefObject<ComposerHandle | null> }

export function useMentionSuggest({ id, composer }: Options) {
  const api = useMessenger()
  const myId = useAuth().profile?.id
  const names = useContactNames()
  const [query, setMention] = useState<string | null>(null)
  const [members, setMembers] = useState<readonly Member[]>([])
  const asking = useRef(false)

  const known = members.length > 0
  useEffect(() => {
    if (query === null || known || asking.current) return
    asking.current = true
    // After a failure the next letter asks again.
    const stop = () => {
      asking.current = false
    }
    api.listMembers(id).then(setMembers).then(stop, stop)
  }, [api, id, query, known])

  const mentionFound = useMemo(
    () => (query === null ? [] : findMembers(withPeopleNames(members, names), query, myId)),
    [members, names, query, myId],
  )
  return {
    setMention,
    mentionFound,
    mentionShown: mentionFound.length > 0,
    insertMention({ velmoId }: Member) {
      composer.current?.insertMention(velmoId)
      setMention(null)
    },
  }
}
