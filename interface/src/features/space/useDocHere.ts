import { useEffect, useMemo } from 'react'
import { useStore } from '@/lib/store'
import { textOf } from '@/router/params'
import { router, useFocused, useParams } from '@/router/router'
import { readDoc } from './docs/bodies'
import type { DocKind } from './docs/kinds'
import { areWritesBack } from './docs/last-writes'
import { screenOf } from './open'
import { useOwnerAwaited, useSpaceOwner } from './owner'

/**
 * The document of the address; null until it is known whose it is, and what was written last is back. One of another
 * kind goes to its own screen: what is typed in this one would replace it.
 */
export function useDocHere(kind: DocKind) {
  const params = useParams()
  const owner = useSpaceOwner()
  const isWhole = useStore(areWritesBack)
  const awaited = useOwnerAwaited() || !isWhole
  const inFront = useFocused()
  const id = textOf(params.id)
  const chat = textOf(params.chat) || undefined
  const found = useMemo(
    () => (awaited ? kind : (readDoc(owner, id)?.kind ?? kind)),
    [awaited, owner, id, kind],
  )
  const isAstray = !awaited && found !== kind
  useEffect(() => {
    if (isAstray && inFront) router.replace(screenOf({ id, kind: found }, chat))
  }, [isAstray, inFront, id, found, chat])
  return awaited || isAstray ? null : { owner, id, chat }
}
