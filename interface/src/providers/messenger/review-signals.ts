import type { MessengerApi } from '@/lib/messenger/api'

// What decides when to ask for a rating in a mobile store. No store sells the desktop app or the page, so nothing is
// noted here; `lib/messenger/review` has the rules.

export function noteReviewSent(_withMedia: boolean) {}
export function noteReviewFail() {}
/** With the time that the call was connected. */
export function noteReviewCall(_durationMs: number) {}
export function reviewMoment(_moment: string) {}
export const withReviewSignals = (api: MessengerApi) => api
