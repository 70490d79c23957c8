/*
 * Shows a message's photo as a tile in one of three states: a spinner while there is no view, the
 * picture once viewUrl has given its address, and a refresh button when it is missing or can't be
 * shown. Pressing the picture hands its address to onOpen; pressing the refresh button fetches the
 * file again.
 */
import { useEffect, useState } from 'react'
import { whenAnswered } from '@/lib/timers'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { Spinner } from '@/ui/kit/Spinner'
import { Txt } from '@/ui/kit/Txt'
import type { SecretMessage } from '../engine/records'
import { fetchFile, viewUrl } from '../secret'
import { useSecretTexts } from '../texts'
import css from './SecretBubble.module.css'
import { isMissing, tileOf } from './shown'

/** The address of the opened photo; null until there is one, and empty when it can't be shown. */
function usePhotoView(message: SecretMessage): string | null {
  const [view, setView] = useState<string | null>(null)
  const local = message.file?.local
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing else of the message changes its photo
  useEffect(() => {
    // Until the file is local there is nothing to ask for and the view stays null; when it becomes
    // local the effect runs again.
    if (!local) return
    return whenAnswered(viewUrl(message), setView)
  }, [message.id, local])
  return view
}

type Props = { message: SecretMessage; onOpen: (address: string) => void; onMenu: () => void }

export function SecretPhoto({ message, onOpen, onMenu }: Props) {
  const texts = useSecretTexts()
  const view = usePhotoView(message)
  const tile = tileOf(message.file ?? {})
  // The view is compared with the empty string itself, as null still means waiting and must reach
  // the spinner below.
  if (isMissing(message) || view === '')
    return (
      <Pressable
        className={`${css.photo} ${css.missing}`}
        style={tile}
        onPress={() => void fetchFile(message).catch(() => {})}
        onMenu={onMenu}
      >
        <Icon name="refresh" size={26} />
        <Txt variant="caption">{texts.downloadFailed}</Txt>
      </Pressable>
    )
  return (
    <Pressable
      className={css.photo}
      style={tile}
      disabled={!view}
      accessibilityLabel={texts.photo}
      data-testid="secret-photo"
      onPress={() => view && onOpen(view)}
      onMenu={onMenu}
    >
      {view ? <img src={view} alt="" draggable={false} /> : <Spinner />}
    </Pressable>
  )
}
