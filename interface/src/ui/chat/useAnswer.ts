import { useEffect, useState } from 'react'
import type { MessengerApi } from '@/lib/messenger/api'
import { useMessenger } from '@/providers/messenger/context'

/** What the messenger answers, asked again after every change; undefined before the first answer. */
export function useAnswer<T>(ask: (api: MessengerApi) => Promise<T>): T | undefined {
  const api = useMessenger()
  const [answer, setAnswer] = useState<T>()
  useEffect(() => {
    let latest = 0
    const read = async () => {
      const turn = ++latest
      const next = await ask(api)
      if (turn === latest) setAnswer(next)
    }
    const stop = api.watchConversations(() => void read())
    void read()
    return () => {
      latest = -1
      stop()
    }
  }, [api, ask])
  return answer
}
