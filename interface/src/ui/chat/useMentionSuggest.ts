/*
 * Suggests members while a name is being typed. The first query that isn't null loads the member
 * list, and later letters only filter what was loaded. Inserting a member sets the query back to
 * null, which empties the suggestions.
 */
import { type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import type { Member } from '@/lib/messenger/areas/admin'
import { hasWords, searchForm } from '@/lib/text/search-form'
import { useAuth } from '@/providers/auth/auth'
import { useContactNames, withPeopleNames } from '@/providers/messenger/contact-names'
import { useMessenger } from '@/providers/messenger/context'
import type { ComposerHandle } from '@/ui/composer/composer-props'

const MOST = 5

type Names = ReturnType<typeof useContactNames>

/** Whom the name that is being typed after an "@" may mean; an empty one may mean anybody. */
function findMembers(members: readonly Member[], names: Names, query: string, myId?: string) {
  const words = searchForm(query)
  // The velmoId has to begin with the query, while the display name and the contact's name are
  // searched by words.
  const meant = ({ id, velmoId, displayName }: Member) =>
    searchForm(velmoId).startsWith(words) || hasWords(`${displayName} ${names[id] ?? ''}`, words)
  // Members without a role and the person's own entry drop out before the cut, so they take none
  // of the five places.
  const found = members.filter(member => member.role && member.id !== myId && meant(member))
  return withPeopleNames(found.slice(0, MOST), names)
}

type Options = { id: string; composer: RefObject<ComposerHandle | null> }

export function useMentionSuggest({ id, composer }: Options) {
  const api = useMessenger()
  const myId = useAuth().profile?.id
  const names = useContactNames()
  const [query, setMention] = useState<string | null>(null)
  const [members, setMembers] = useState<readonly Member[]>([])
  // A ref, because letters typed during the request must not send another, and its change needs no
  // render.
  const asking = useRef(false)

  const known = members.length > 0
  useEffect(() => {
    if (query === null || known || asking.current) return
    asking.current = true
    // After a failure the next letter asks again.
    const stop = () => {
      asking.current = false
    }
    // An empty list leaves `known` false, so the next change of the query asks again.
    api.listMembers(id).then(setMembers).then(stop, stop)
  }, [api, id, query, known])

  const mentionFound = useMemo(
    () => (query === null ? [] : findMembers(members, names, query, myId)),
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
