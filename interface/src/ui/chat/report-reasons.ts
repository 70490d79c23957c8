import type { UiDictionary } from '@/i18n/dictionary'
import type { IconName } from '@/ui/kit/glyphs'

type Reason = keyof UiDictionary['mod']['reasons']

/** Why somebody reports a message, a chat or a person, in the order to ask. */
export const REPORT_REASONS: readonly { reason: Reason; icon: IconName; danger?: true }[] = [
  { reason: 'spam', icon: 'megaphone-outline' },
  { reason: 'harassment', icon: 'sad-outline' },
  { reason: 'violence', icon: 'warning-outline', danger: true },
  { reason: 'sexual', icon: 'eye-off-outline', danger: true },
  { reason: 'fraud', icon: 'card-outline' },
  { reason: 'other', icon: 'ellipsis-horizontal-circle-outline' },
]

/** The dictionary has the reasons as they stand inside a sentence. */
export const capitalize = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
