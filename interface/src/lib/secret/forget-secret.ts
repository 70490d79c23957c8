import type { BackendClient } from '@/lib/backend/client'

type Forget = (userId: string, signedIn?: PromiseLike<BackendClient | null>) => Promise<void>

let forget: Forget = async () => {}

/** The secret chats say here how they are forgotten. */
export function provideForgetSecret(next: Forget) {
  forget = next
}

/** Closes an account's secret chats and wipes them from this device. `signedIn`: another client than the page's. */
export const forgetSecret: Forget = (userId, signedIn) => forget(userId, signedIn)
