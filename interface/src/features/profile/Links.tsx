/*
 * Lists the draft's links as removable rows and, while there is room, a field for one more. What
 * it shows is read from the draft store and its changes go back there, so nothing is sent to the
 * server from here. Adding hands the typed text to withLink, which returns the next draft: with a
 * link more, with the field cleared, or with the bad mark that turns the footer red.
 */
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import { describeLink } from '@/lib/links/links'
import { useStore } from '@/lib/store'
import { IconButton } from '@/ui/kit/IconButton'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { ListRow } from '@/ui/kit/ListRow'
import { ROW_PAD } from '@/ui/kit/list-metrics'
import { type DraftStore, MOST_LINKS, withLink } from './draft'

export function Links({ draft }: { draft: DraftStore }) {
  const { profile } = useI18n().text
  const links = useStore(draft, now => now.links)
  const link = useStore(draft, now => now.link)
  const badLink = useStore(draft, now => now.badLink)
  function add() {
    draft.set(withLink(draft.get()))
    // withLink makes a new array when it appends and otherwise passes the old one on, so comparing
    // by identity tells whether a link was added. Typing 'a.example' when it is listed already
    // clears the field but gives no tap.
    if (draft.get().links !== links) haptics.tap()
  }
  return (
    <ListGroup
      inset={ROW_PAD}
      header={profile.links}
      footer={badLink ? profile.linkInvalid : profile.linksCopy}
      footerTone={badLink ? 'danger' : undefined}
    >
      {links.map(each => (
        <ListRow
          key={each}
          title={describeLink(each).label}
          accessory={
            <IconButton
              icon="close"
              tone="ghost"
              size={32}
              accessibilityLabel={profile.linkRemove}
              onPress={() => draft.edit({ links: links.filter(other => other !== each) })}
            />
          }
        />
      ))}
      {links.length < MOST_LINKS && (
        <ListField
          value={link}
          onChangeText={typed => draft.edit({ link: typed, badLink: false })}
          onSubmitEditing={add}
          placeholder={profile.linkPlaceholder}
          keyboardType="url"
          autoCapitalize="none"
          autoCorrect={false}
          accessory={
            <IconButton
              icon="add"
              tone="ghost"
              size={32}
              accessibilityLabel={profile.linkAdd}
              onPress={add}
            />
          }
        />
      )}
    </ListGroup>
  )
}
