/*
 * Takes an address typed by hand, shows how the link helpers read it, and offers a button for each
 * way of opening it. The texts are worked out again at each change, and a button passes on the
 * address as it stands when pressed.
 */
import { useState } from 'react'
import { describeLink, shownHost } from '@/lib/links/links'
import { linkTarget } from '@/lib/links/own-route'
import { openLink, openProfileLink, openTag, openWebLink } from '@/router/open-link'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { SearchField } from '@/ui/kit/SearchField'
import { Txt } from '@/ui/kit/Txt'
import css from './panel.module.css'

export const title = 'Where a link leads'

/**
 * Each of these is called with the address alone, so a way added here must do with one argument.
 */
const ways = {
  'Open as an address': openWebLink,
  'Open as a link in a message': openLink,
  'Open as a link in a profile': openProfileLink,
  'Search for a tag': openTag,
}

export default function Links() {
  const [address, setAddress] = useState('https://velmo.example/u/alice')
  // A target of kind 'own' is shown by the path of its route, anything else by its host.
  const target = linkTarget(address, false)
  return (
    <div className={css.column}>
      <SearchField flat icon="link-outline" value={address} onChangeText={setAddress} />
      <Txt>{target.kind === 'own' ? target.route.pathname : shownHost(address)}</Txt>
      <Txt tone="muted">{describeLink(address).label}</Txt>
      {Object.entries(ways).map(([label, open]) => (
        <PrimaryButton key={label} label={label} onPress={() => open(address)} />
      ))}
    </div>
  )
}
