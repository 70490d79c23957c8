/*
 * Draws a card that invites friends, with one button to share the person's link, one that goes to
 * the invite screen and a cross that hides the card. It keeps no state: whether it is shown, and
 * what hiding means, is up to the parent through `onHide`. The code for sharing is imported
 * dynamically and isn't part of this module's own load.
 */
import { useStartI18n } from '@/i18n/start'
import { lateAct } from '@/lib/late-code'
import { router } from '@/router/router'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { passFocus } from '@/ui/kit/pass-focus'
import { Txt } from '@/ui/kit/Txt'
import { useParagraphStyle } from '@/ui/kit/text-direction'
import css from './cards.module.css'

/**
 * Stands outside the component, so all cards and renders share the one wrapper.
 */
const sharing = lateAct(() => import('./share-invite'))

/** For those with few chats: their link to send. */
export function InviteFriendsCard({ velmoId, onHide }: { velmoId: string; onHide: () => void }) {
  // Both are also handed to `shareInvite`, which runs from a press, where hooks can't be called.
  const { text, fill } = useStartI18n()
  const { title, copy, send, qr, hide } = text.chats.inviteCard
  const paragraph = useParagraphStyle()
  return (
    <section ref={passFocus} className={css.card}>
      <div className={css.top}>
        <span className={css.icon}>
          <Icon name="people" size={20} />
        </span>
        <div className={css.texts}>
          <Txt variant="calloutStrong" style={paragraph}>
            {title}
          </Txt>
          <Txt variant="caption" tone="muted" style={paragraph}>
            {copy}
          </Txt>
        </div>
        <Pressable className={css.close} hitSlop={8} accessibilityLabel={hide} onPress={() => onHide()}>
          <Icon name="close" size={18} />
        </Pressable>
      </div>
      <div className={css.actions}>
        <Pressable
          className={`${css.action} ${css.main}`}
          onPress={() => void sharing(({ shareInvite }) => shareInvite(velmoId, text, fill))}
        >
          <Icon name="paper-plane" size={17} />
          <span className={css.label}>{send}</span>
        </Pressable>
        <Pressable
          className={`${css.action} ${css.side}`}
          accessibilityLabel={qr}
          onPress={() => router.push('/invite')}
        >
          <Icon name="qr-code-outline" size={18} />
          <span className={css.label}>{qr}</span>
        </Pressable>
      </div>
    </section>
  )
}
