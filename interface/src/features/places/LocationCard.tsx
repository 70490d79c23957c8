/*
 * Shows a place in a chat as a pressable map card. A press hands the card's place and dictionary
 * to `openPlace`, which builds a link for each service, leaves out the one that doesn't suit the
 * device and offers the rest through `choose`. Nothing opens until a row of that choice is
 * pressed.
 */
import type { UiDictionary } from '@/i18n/dictionary'
import { useI18n } from '@/i18n/i18n'
import { choose } from '@/lib/dialogs'
import type { LatLng } from '@/lib/location'
import { mapLinks } from '@/lib/map'
import { openInSystem } from '@/router/open-link'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { MapView } from './MapView'
import css from './places.module.css'

/**
 * The rows come in this order. Each name is a key of both `mapLinks` and the `location` texts, so
 * a new one needs an entry in both.
 */
const SERVICES = ['yandex', 'twoGis', 'google', 'apple', 'osm'] as const

/** Asks in which of the outside services to show it. */
export function openPlace(place: LatLng, { location, common }: UiDictionary) {
  const links = mapLinks(place)
  const isApple = /Mac|iPhone|iPad/.test(navigator.userAgent)
  // Where the user agent names no Mac, iPhone or iPad, four of the five remain.
  const offered = SERVICES.filter(service => service !== 'apple' || isApple)
  const choices = offered.map(service => ({
    label: location[service],
    onPress: () => openInSystem(links[service]),
  }))
  choose(location.openIn, '', choices, common.cancel)
}

type Props = { place: LatLng; width: number; mine: boolean }

export function LocationCard({ place, width, mine }: Props) {
  const { text } = useI18n()
  const { label, openIn } = text.location
  return (
    <Pressable
      className={`${css.card} ${mine ? css.mine : ''}`}
      accessibilityLabel={`${label}. ${openIn}`}
      onPress={() => openPlace(place, text)}
    >
      <MapView place={place} width={width} height={Math.round(0.58 * width)} />
      <span className={css.label}>
        <Icon name="navigate" size={16} />
        {label}
      </span>
    </Pressable>
  )
}
