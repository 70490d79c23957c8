import type { ConversationView } from './records/conversation'

/** Whether nobody finds the channel without an invite. One that doesn't say counts as open. */
export const isClosedChannel = ({ kind, isPublic }: Pick<ConversationView, 'kind' | 'isPublic'>) =>
  kind === 'channel' && isPublic === false
