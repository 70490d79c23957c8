import { useEffect, useState } from 'react'
import { useStore } from '@/lib/store'
import { useFocused } from '@/router/router'
import { ForwardPicker } from './ForwardPicker'
import { dropForward, dropUntried, forwards, forwardTo, hosts } from './forwarding'

type Props = {
  /** Told when the picker opens, and how to close it; the answer is called once it is closed. */
  onOpen?: (close: () => void) => () => void
}

/** Asks to which chats something goes. One stands in each view from which things are forwarded. */
export function ForwardSheet({ onOpen }: Props) {
  const [host] = useState(() => ({}))
  const focused = useFocused()
  useEffect(() => {
    const others = hosts.get().filter(other => other !== host)
    hosts.set(focused ? [...others, host] : [host, ...others])
  }, [host, focused])
  useEffect(
    () => () => {
      if (hosts.get().at(-1) === host) dropUntried()
      hosts.set(hosts.get().filter(other => other !== host))
    },
    [host],
  )
  const asks = useStore(hosts, all => all.at(-1) === host)
  const forward = useStore(forwards, ([first]) => (asks ? first : undefined))
  const isOpen = forward !== undefined
  useEffect(() => (isOpen ? onOpen?.(dropForward) : undefined), [onOpen, isOpen])
  return (
    <ForwardPicker
      message={forward?.message ?? null}
      subject={forward?.subject}
      begun={forward?.begun}
      turn={forward?.turn}
      onClose={dropForward}
      onPick={(...choice) => void forwardTo(...choice)}
    />
  )
}
