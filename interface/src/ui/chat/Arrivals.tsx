import { useEffect, useEffectEvent, useState } from 'react'
import { useFormat } from '@/i18n/format'
import { useI18n } from '@/i18n/i18n'
import type { MessageView } from '@/lib/messenger/records/message'
import { later } from '@/lib/timers'
import { useFocused } from '@/router/router'
import { spokenWords } from '@/ui/message/spoken'
import css from './Chat.module.css'
import type { OwnBody } from './create-body'

/** What comes in one go is told in one sentence. */
const PAUSE_MS = 500
/** Nobody finds it here once it has been read aloud, nor after its message was deleted. */
const SAID_MS = 5000

/** Tells whoever doesn't see it what others write while the chat is in front. */
export function Arrivals({ body }: { body: OwnBody }) {
  const { text, fill } = useI18n()
  const { photos } = useFormat()
  const inFront = useFocused()
  const [said, say] = useState('')

  const sentence = useEffectEvent((came: readonly MessageView[]) => {
    const [first] = came
    if (came.length > 1) return fill(text.chat.newMessages, { count: came.length })
    return [first!.senderName, spokenWords(first!, text, photos)].filter(Boolean).join(': ')
  })
  useEffect(() => {
    if (!inFront) return
    let came: readonly MessageView[] = []
    let stop = () => {}
    const unfollow = body.arrived.subscribe(() => {
      came = [...came, ...body.arrived.get()]
      stop()
      stop = later(PAUSE_MS, () => {
        say(sentence(came))
        came = []
        stop = later(SAID_MS, () => say(''))
      })
    })
    return () => {
      unfollow()
      stop()
      say('')
    }
  }, [body, inFront])
  return (
    <div className={css.unseen} role="status">
      {said}
    </div>
  )
}
