/*
 * Shows a preview of a link, taken from what is already known of it or loaded once the card is
 * mounted. The card and the link's own address together decide whether there is a player, and so
 * whether a press plays or opens. Until there is a player, a title or a picture, nothing is drawn.
 * A picture that fails to load is dropped and the words stay.
 */
import { useEffect, useId, useState } from 'react'
import { knownLinkCard, loadLinkCard } from '@/lib/link-cards/link-cards'
import { shownHost } from '@/lib/links/links'
import type { LinkPreview } from '@/lib/messenger/areas/messages'
import { embedFor, playerName, safeEmbed } from '@/lib/messenger/players'
import { displayHost } from '@/lib/text/hosts'
import { stripBidi } from '@/lib/text/safety'
import { whenAnswered } from '@/lib/timers'
import { useMessenger } from '@/providers/messenger/context'
import { Icon } from '@/ui/kit/Icon'
import { Picture } from '@/ui/kit/Picture'
import { Pressable } from '@/ui/kit/Pressable'
import { Txt } from '@/ui/kit/Txt'
import css from './LinkCard.module.css'

/** "example.com · The Example": a site that is named as its host is named once. */
export function linkCardSite(url: string, siteName?: string): string {
  const host = shownHost(url)
  // Trimmed after the stripping, so that a name made only of blanks and direction marks ends up
  // empty and the host stands alone.
  const name = stripBidi(siteName ?? '').trim()
  return name && displayHost(name).replace(/^www\./, '') !== host ? `${host} · ${name}` : host
}

/**
 * Undefined means that no answer is known yet, null that there is no card for this address.
 */
function useLinkCard(url: string): LinkPreview | null | undefined {
  const api = useMessenger()
  const [loaded, setLoaded] = useState<{ url: string; card: LinkPreview | null }>()
  useEffect(() => {
    // A known null counts as an answer too, so a link without a card isn't asked for again.
    if (knownLinkCard(url) !== undefined) return
    // What this returns becomes the effect's cleanup, run when the address changes or the card
    // goes away.
    return whenAnswered(loadLinkCard(api, url), card => setLoaded({ url, card }))
  }, [api, url])
  // After a change of `url` the state still holds the last link's card until the new answer comes.
  // Comparing the addresses keeps that card from showing under the wrong link.
  return loaded?.url === url ? loaded.card : knownLinkCard(url)
}

type Props = {
  /** With its scheme. */
  url: string
  onOpen: () => void
  /** Gets the address of the player. */
  onPlay?: (embed: string) => void
}

/** What a link leads to: its page's picture, title and first words, or a player. */
export function LinkCard({ url, onOpen, onPlay }: Props) {
  const card = useLinkCard(url)
  // Holds the address that failed rather than a flag, so a later card with another picture gets
  // its own try.
  const [broken, setBroken] = useState<string>()
  const about = useId()
  // The second way needs only the link itself, so a link to a known player can be drawn before its
  // card has arrived.
  const embed = safeEmbed(card?.embedUrl) ?? embedFor(url)
  // A description alone isn't enough for a card. This return has to stay below the hooks, which
  // must run in every render.
  if (!embed && !card?.title && !card?.imageUrl) return null
  const { title, description, imageUrl, siteName = playerName(url) } = card ?? {}
  const picture = imageUrl === broken ? undefined : imageUrl
  // Without `onPlay` the card still wears the play mark, but acts as a link and calls `onOpen`.
  const play = embed && onPlay
  return (
    <Pressable
      className={css.card}
      accessibilityRole={play ? 'button' : 'link'}
      accessibilityLabel={title || url}
      aria-describedby={description ? about : undefined}
      onPress={() => (play ? onPlay(embed) : onOpen())}
    >
      {picture && (
        <span className={css.cover}>
          <Picture src={picture} onError={() => setBroken(picture)} />
          {embed && <PlayMark size={44} />}
        </span>
      )}
      <span className={css.about}>
        {embed && !picture && <PlayMark size={30} />}
        <span className={css.words}>
          <Txt variant="caption" tone="muted" numberOfLines={1}>
            {linkCardSite(url, siteName)}
          </Txt>
          {title && (
            <Txt className={css.title} variant="callout" numberOfLines={2}>
              {stripBidi(title)}
            </Txt>
          )}
          {description && (
            <Txt id={about} variant="caption" tone="muted" numberOfLines={2}>
              {stripBidi(description)}
            </Txt>
          )}
        </span>
      </span>
    </Pressable>
  )
}

const PlayMark = ({ size }: { size: number }) => (
  <span className={css.play} style={{ width: size, height: size }}>
    <Icon name="play" size={size / 2} />
  </span>
)
