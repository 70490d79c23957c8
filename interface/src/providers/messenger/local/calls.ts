import type { CallsApi } from '@/lib/messenger/areas/calls'

export const calls = () =>
  ({
    // Nobody ever calls a demo account.
    activeCall: async () => null,
    answerCall: async () => {},
  }) satisfies Partial<CallsApi>
