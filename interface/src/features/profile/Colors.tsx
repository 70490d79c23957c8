/*
 * Offers the two colour choices of the profile editor, which are kept in different ways. The
 * avatar colour is an edit of the shared draft and waits there with the other fields. The name
 * colour bypasses the draft and goes through `useServerChoice`. Its preview still reads the draft,
 * so it shows the name and avatar colour as they are being edited.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '@/i18n/i18n'
import { haptics } from '@/lib/haptics'
import type { Profile } from '@/lib/messenger/records/person'
import { useStore } from '@/lib/store'
import { avatarColors } from '@/theme/tokens'
import { ListGroup } from '@/ui/kit/ListGroup'
import { Pressable } from '@/ui/kit/Pressable'
import { SwatchGrid, swatchStyles } from '@/ui/kit/SwatchGrid'
import { useServerChoice } from '@/ui/kit/server-choice'
import type { DraftStore } from './draft'
import { NameColorPicker } from './NameColorPicker'
import { savedAtOnce } from './take-over'

/**
 * Swatches are numbered from 1 for screen readers, since a colour value says little when read
 * aloud. The pressed one is found by comparing the exact string in the draft.
 */
export function AvatarColor({ draft }: { draft: DraftStore }) {
  const { profile } = useI18n().text
  const chosen = useStore(draft, now => now.avatarColor)
  return (
    <ListGroup header={profile.avatarColor}>
      <SwatchGrid>
        {avatarColors.map((color, at) => (
          <Pressable
            key={color}
            className={swatchStyles.swatch}
            style={{ '--fill': color } as CSSProperties}
            accessibilityLabel={`${profile.avatarColor} ${at + 1}`}
            aria-pressed={color === chosen}
            onPress={() => {
              haptics.select()
              draft.edit({ avatarColor: color })
            }}
          />
        ))}
      </SwatchGrid>
    </ListGroup>
  )
}

/**
 * Made once for the module, so every render of `NameColor` hands the same object to
 * `useServerChoice`.
 */
const nameColors = savedAtOnce('nameColor')

export function NameColor({ draft, profile }: { draft: DraftStore; profile: Profile }) {
  const { text, fill } = useI18n()
  const texts = text.profile
  const avatarColor = useStore(draft, now => now.avatarColor)
  // The default applies only while `wished` is undefined, that is, before there is a choice. A
  // chosen null means no colour and stays null, even if the profile still holds a colour.
  const { wished = profile.nameColor ?? null, choose } = useServerChoice(nameColors, {})
  return (
    <ListGroup header={texts.nameColor} footer={texts.nameColorCopy}>
      <NameColorPicker
        value={wished}
        onChange={color => {
          haptics.select()
          choose(color)
        }}
        name={<TypedName draft={draft} profile={profile} />}
        avatarColor={avatarColor}
        labels={{
          none: texts.nameColorNone,
          pick: n => fill(texts.nameColorPick, { n }),
          sample: texts.nameColorSample,
          reply: texts.nameColorReply,
        }}
      />
    </ListGroup>
  )
}

/**
 * Spaces alone count as no name: "  Ann " gives "Ann", while "   " falls back to the profile's
 * display name.
 */
const TypedName = ({ draft, profile }: { draft: DraftStore; profile: Profile }) =>
  useStore(draft, now => now.name.trim()) || profile.displayName
