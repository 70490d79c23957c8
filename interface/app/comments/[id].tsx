import { useState } from 'react'
import { CommentsView } from '@/features/comments/entry'
import { peekPost } from '@/lib/feed/post-hand-off'
import { textOf } from '@/router/params'
import { useParams } from '@/router/router'

export default function Comments() {
  const { id: given, conv } = useParams()
  const id = textOf(given)
  // Whoever opens others meanwhile takes the place of this one.
  const [post] = useState(() => peekPost(id) ?? undefined)
  return <CommentsView id={id} post={post} conversationId={textOf(conv) || undefined} />
}
