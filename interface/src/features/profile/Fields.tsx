/*
 * Text fields of the profile editor for name, id and description. Each reads its value from the
 * shared draft and writes every keystroke back with `draft.edit`, so none holds state of its own
 * and nothing is saved from here. The lengths are capped by the fields while typing.
 */
import { useI18n } from '@/i18n/i18n'
import { LONGEST } from '@/lib/messenger/lengths'
import { useStore } from '@/lib/store'
import { ListField } from '@/ui/kit/ListField'
import { ListGroup } from '@/ui/kit/ListGroup'
import { Txt } from '@/ui/kit/Txt'
import { canHaveName, type DraftStore } from './draft'

/** With an "@" that was pasted along. */
const ID_LENGTH = 21
/**
 * Serves as both the cap and the number in the counter, so the two can't drift apart.
 */
const ABOUT_LENGTH = 160

type Props = { draft: DraftStore }

export function Name({ draft }: Props) {
  const { profile, auth } = useI18n().text
  // Checks the whole draft on each change. A name that fails still stays in the draft as typed;
  // only the red footer appears, and it goes away once the name is acceptable.
  const good = useStore(draft, canHaveName)
  return (
    <ListGroup header={profile.nameLabel} footer={!good && auth.serverNameLength} footerTone="danger">
      <ListField
        value={useStore(draft, now => now.name)}
        onChangeText={name => draft.edit({ name })}
        placeholder={profile.namePlaceholder}
        accessibilityLabel={profile.nameLabel}
        maxLength={LONGEST.person}
        autoCapitalize="words"
        autoCorrect={false}
      />
    </ListGroup>
  )
}

/**
 * The "@" in front is the field's prefix and not part of the value, which is why `ID_LENGTH`
 * leaves one character of room for a pasted one: 20 + 1 = 21.
 */
export function VelmoId({ draft }: Props) {
  const { profile } = useI18n().text
  return (
    <ListGroup header={profile.idLabel} footer={profile.idHint}>
      <ListField
        prefix="@"
        value={useStore(draft, now => now.velmoId)}
        onChangeText={velmoId => draft.edit({ velmoId })}
        placeholder="velmoid"
        accessibilityLabel={profile.idLabel}
        maxLength={ID_LENGTH}
        autoCapitalize="none"
        autoCorrect={false}
      />
    </ListGroup>
  )
}

export function About({ draft }: Props) {
  const { profile } = useI18n().text
  // Its `length` counts UTF-16 units, so the counter moves by 2 for an emoji such as 😀: an empty
  // text with one added reads "2/160".
  const bio = useStore(draft, now => now.bio)
  return (
    <ListGroup header={profile.bioLabel}>
      <ListField
        multiline
        minHeight={76}
        value={bio}
        onChangeText={typed => draft.edit({ bio: typed })}
        placeholder={profile.bioPlaceholder}
        accessibilityLabel={profile.bioLabel}
        maxLength={ABOUT_LENGTH}
        accessory={
          <Txt variant="caption" tone="faint">
            {`${bio.length}/${ABOUT_LENGTH}`}
          </Txt>
        }
      />
    </ListGroup>
  )
}
