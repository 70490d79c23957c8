import type { UiDictionary } from '@/i18n/dictionary'
import { choose } from '@/lib/dialogs'
import {
  CHANNEL_LANGUAGES,
  type ChannelLanguage,
  channelLanguageNames,
} from '@/lib/media-kinds/channel-languages'

/** Asks what a channel is written in. */
export const chooseLanguage = (
  { channels, common }: Pick<UiDictionary, 'channels' | 'common'>,
  onChoose: (code: ChannelLanguage) => void,
) =>
  choose(
    channels.languageLabel,
    '',
    CHANNEL_LANGUAGES.map(code => ({ label: channelLanguageNames[code], onPress: () => onChoose(code) })),
    common.cancel,
  )
