/*
 * Draws the brand, the ways to start or sign in, and the legal links. It keeps no state: the
 * caller passes in the two callbacks and the finished nodes, and so decides what follows. The demo
 * notice appears only when there is no `backendClient`.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/i18n/i18n'
import { backendClient } from '@/lib/backend/client'
import { config } from '@/lib/config'
import { openWebLink } from '@/router/open-link'
import { VelmoHero } from '@/ui/brand/VelmoHero'
import { Notice } from '@/ui/kit/Notice'
import { Pressable } from '@/ui/kit/Pressable'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Txt } from '@/ui/kit/Txt'
import css from './Wizard.module.css'

/**
 * `page` becomes a file name on the configured web host, so 'terms' opens `/terms.html` there. The
 * press goes through `openWebLink` and not through an anchor's address, so the link role is given
 * by hand.
 */
const Legal = ({ page, label }: { page: string; label: string }) => (
  <Pressable
    inline
    accessibilityRole="link"
    className={css.link}
    onPress={() => openWebLink(`https://${config.webHost}/${page}.html`)}
  >
    {label}
  </Pressable>
)

/**
 * `said` and `passkeyLink` are placed as they come, and null leaves no trace.
 */
type Props = { said: ReactNode; passkeyLink: ReactNode; onStart: () => void; onSignIn: () => void }

/** The welcome page, where the roads part. */
export function Intro({ said, passkeyLink, onStart, onSignIn }: Props) {
  const { auth } = useI18n().text
  return (
    <div className={css.step} data-step>
      <div className={css.page}>
        <VelmoHero size={104} />
        <h1 className={css.name}>Velmo</h1>
        <p className={css.tagline}>{auth.tagline}</p>
        <Txt tone="muted">{auth.introCopy}</Txt>
      </div>
      {said}
      <PrimaryButton label={auth.start} onPress={onStart} />
      <Pressable className={css.second} onPress={onSignIn}>
        {auth.haveId}
      </Pressable>
      {passkeyLink}
      {!backendClient && <Notice icon="information-circle-outline">{auth.demoNotice}</Notice>}
      <p className={css.legal}>
        {auth.legal}
        <br />
        <Legal page="terms" label={auth.legalTerms} />
        {' · '}
        <Legal page="privacy" label={auth.legalPrivacy} />
      </p>
    </div>
  )
}
