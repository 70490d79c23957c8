import type { UiDictionary } from './dictionary'

/**
 * The texts that load before the first picture: of the chat list, the frame, dialogs and errors. `true` is a whole
 * section. Whatever belongs to the start asks `useStartI18n`, which knows no others.
 */
export const startTexts = {
  common: true,
  chats: true,
  tabs: true,
  // The others come with the rest of the texts, before anybody can press what might be refused.
  dbErrors: ['network_failed', 'unknown_failed', 'not_ready'],
  crash: true,
  verified: true,
  chatSelect: true,
  folders: ['newFolder', 'newTitle', 'edit', 'remove', 'removeConfirm', 'removeCopy'],
  widget: true,
  about: ['soundOff'],
  appearance: ['title'],
  bots: ['badge'],
  browse: ['failed'],
  channels: [
    'chooseTitle',
    'chooseCopy',
    'groupAction',
    'newAction',
    'featured',
    'section',
    'groupsSection',
    'joinedLabel',
  ],
  chat: [
    'today',
    'yesterday',
    'online',
    'lastSeenRecently',
    'lastSeenMinutes',
    'lastSeenHours',
    'lastSeenAt',
    'membersOne',
    'membersFew',
    'membersMany',
    'subscribersOne',
    'subscribersFew',
    'subscribersMany',
    'saved',
    'savedCopy',
    'fallbackTitle',
    'peerGone',
    'joinedGroup',
    'joinedGroupMine',
    'joinedGroupSomeone',
    'notSentTitle',
    'searchClear',
  ],
  games: ['previewGame', 'pong', 'ttt', 'four', 'checkers', 'chess', 'durak'],
  invite: ['back', 'copied', 'shareText'],
  location: ['preview'],
  passcode: ['hidden'],
  polls: ['votesNone', 'votesOne', 'votesFew', 'votesMany'],
  privacy: ['badge', 'devices'],
  profile: [
    'invitedByDone',
    'invitedByTitle',
    'invitedByWrong',
    'invitedByCopy',
    'invitedByPlaceholder',
    'invitedBySend',
  ],
  stories: ['add', 'stack', 'stackNewOne', 'stackNewFew', 'stackNewMany'],
  vanish: ['screenshotPreview', 'lockOnPreview', 'lockOffPreview'],
} as const satisfies { [Section in keyof UiDictionary]?: true | readonly (keyof UiDictionary[Section])[] }

type Start = typeof startTexts

export type StartTexts = {
  [Section in keyof Start]: Start[Section] extends readonly (infer Key extends keyof UiDictionary[Section])[]
    ? Pick<UiDictionary[Section], Key>
    : UiDictionary[Section]
}
