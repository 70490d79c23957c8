import { type BubbleProps, sameMessage } from './bubble-props'

const VALUES = [
  'conversationId',
  'parent',
  'parentPending',
  'headed',
  'tailed',
  'feed',
  'perAuthor',
  'peerLabel',
  'peerColor',
  'peerUrl',
  'fresh',
  'flash',
  'searchHighlight',
  'showViews',
  'views',
  'translated',
  'showOriginal',
  'quickReaction',
  'downloading',
  'botBusy',
  'picking',
  'dimmed',
] as const satisfies (keyof BubbleProps)[]

/** What they do may change unseen; whether there is anything to press may not. */
const ALLOWED = [
  'onJump',
  'onOpenAuthor',
  'onOpenForward',
  'onSwipeReply',
  'onOpenStickerPack',
  'onSaveFile',
  'onOpenStickers',
  'onOpenViewOnce',
  'onComments',
  'onToggleOriginal',
  'onReplayEffect',
  'onVotePoll',
  'onBotButton',
] as const satisfies (keyof BubbleProps)[]

/** Whether a bubble would be drawn as it is. */
export const sameBubble = (a: BubbleProps, b: BubbleProps): boolean =>
  VALUES.every(name => Object.is(a[name], b[name])) &&
  ALLOWED.every(name => !a[name] === !b[name]) &&
  sameMessage(a.message, b.message)
