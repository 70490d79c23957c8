import { createFollowed, useFollowed } from '@/providers/messenger/followed'

const counts = createFollowed<number>({
  ask: (api, id) => api.countJoinRequests(id),
  listen: (api, id, changed) => [api.watchJoinRequests(id, changed)],
  rests: true,
})

/** How many people wait to be let in; 0 for whoever has no say in it. */
export const useJoinRequestsCount = (conversationId: string, enabled: boolean) =>
  useFollowed(counts, conversationId, enabled && conversationId !== '').value ?? 0
