/*
 * Chooses what to show from the address and the sign-in state. Pong is settled first and needs
 * neither an id nor a profile. Other games need a known kind and an id before the profile counts;
 * without these the screen goes back, and without a profile it offers to sign in once loading is
 * over.
 */
import { useEffect } from 'react'
import { useI18n } from '@/i18n/i18n'
import type { SessionGame as Kind } from '@/lib/messenger/areas/games'
import { useAuth } from '@/providers/auth/auth'
import { goBack } from '@/router/back'
import { textOf } from '@/router/params'
import { useFocused, useParams } from '@/router/router'
import { Backdrop } from '@/ui/backdrop/Backdrop'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './games.module.css'
import { DUO_GAMES } from './kinds'
import { HeartPong } from './pong/HeartPong'
import { SessionGame } from './session/SessionGame'

/** One game, as its address names it. */
export function GameScreen() {
  const params = useParams()
  const [game, id] = [textOf(params.game), textOf(params.id)]
  const { profile, loading } = useAuth()
  if (game === 'pong') {
    const score = textOf(params.s)
    // 120 becomes a target of 120; an empty value, -5 or 123456 gives none.
    const target = /^\d{1,5}$/.test(score) ? Number(score) : undefined
    return <HeartPong chatId={textOf(params.chat) || undefined} target={target} />
  }
  const kind = DUO_GAMES.find(each => each === game)
  if (!kind || !id) return <Elsewhere />
  // Another person or another session gets a fresh mount, so no state is carried over.
  if (profile) return <SessionGame key={`${profile.id} ${id}`} id={id} kind={kind as Kind} />
  return loading ? null : <SignIn />
}

/** An address that names no game. */
function Elsewhere() {
  const inFront = useFocused()
  // Going back waits for focus, or it could act while another screen is in front.
  useEffect(() => {
    if (inFront) goBack('/')
  }, [inFront])
  return null
}

function SignIn() {
  const { games } = useI18n().text
  return (
    <main className={css.signIn}>
      <Backdrop />
      <Txt variant="headline" role="heading" aria-level={1}>
        {games.signIn}
      </Txt>
      <PrimaryButton label={games.signInButton} onPress={() => goBack('/')} />
    </main>
  )
}
