/*
 * Lists the settings for chats: links to other screens, switches, and the choice of a photo size.
 * The plain switches and the photo size read their state through hooks and hand their setters
 * straight to the rows, so this section keeps no state of its own. The switch for adult content
 * takes another path: it is asked about first when turned on, and its value comes from a pending
 * wish or else from the profile.
 */
import { useI18n } from '@/i18n/i18n'
import { askConfirm } from '@/lib/dialogs'
import { inAppBrowserReady, setLinksInApp, useLinksInApp } from '@/lib/in-app-browser'
import { PHOTO_SIZES, photoSize } from '@/lib/media/shrink'
import { setFilterObjectionable, useObjectionableFilter } from '@/lib/reactions/objectionable'
import { useStore } from '@/lib/store'
import { useAuth } from '@/providers/auth/auth'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { TILE_COLOR } from '@/ui/kit/list-metrics'
import { useServerChoice } from '@/ui/kit/server-choice'
import { ChoiceRow } from './ChoiceRow'
import { showAdult } from './choices'
import { LinkRow } from './LinkRow'

export function ChatsSection() {
  const { settings, privacy, browser, chatImport } = useI18n().text
  const { fill } = useI18n()
  const rude = useObjectionableFilter()
  const linksInApp = useLinksInApp()
  // The chosen size serves twice: as the row's short value, and as what marks the selected option
  // in the sheet. Since value is given, the row shows the bare number and not the option's longer
  // label.
  const size = useStore(photoSize)
  return (
    <ListGroup>
      <LinkRow icon="happy" tint={TILE_COLOR.yellow} title={settings.reactions} to="/reactions" />
      <AdultRow />
      <ListRow
        icon="filter"
        tint={TILE_COLOR.gray}
        title={privacy.rudeFilter}
        toggle={{ value: rude, onChange: setFilterObjectionable }}
      />
      {inAppBrowserReady && (
        <ListRow
          icon="compass"
          tint={TILE_COLOR.blue}
          title={browser.setting}
          toggle={{ value: linksInApp, onChange: setLinksInApp }}
        />
      )}
      <LinkRow icon="swap-horizontal" tint={TILE_COLOR.cyan} title={chatImport.settingsRow} to="/import" />
      <ChoiceRow
        icon="image"
        tint={TILE_COLOR.green}
        title={settings.photoSize}
        lead={settings.photoSizeLead}
        value={String(size)}
        options={PHOTO_SIZES.map(value => ({
          value,
          label: fill(settings.photoSizeOption, { size: value }),
        }))}
        chosen={size}
        onChoose={photoSize.set}
      />
    </ListGroup>
  )
}

function AdultRow() {
  const { privacy, common } = useI18n().text
  const { profile } = useAuth()
  // A wish goes before the profile, and a wish of false counts as well, because ?? skips only null
  // and undefined. With neither a wish nor a profile the switch is off.
  const { wished, choose } = useServerChoice(showAdult, { title: privacy.failed, otherwise: common.retry })
  const ask = () =>
    askConfirm(privacy.adultAsk, privacy.adultAskCopy, {
      label: privacy.adultYes,
      onPress: () => choose(true),
    })
  return (
    <ListRow
      icon="eye-off"
      tint={TILE_COLOR.pink}
      title={privacy.showAdult}
      toggle={{
        value: wished ?? profile?.showAdult === true,
        // Turning on only opens the question; choose(true) runs once that is confirmed, so
        // declining leaves the switch where it was. Turning off needs no question.
        onChange: on => (on ? ask() : choose(false)),
      }}
    />
  )
}
