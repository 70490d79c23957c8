/*
 * Loads the channel operations by dynamic import and hands them the remote.
 */
import { late } from '@/providers/messenger/late-area'
import type { Remote } from './core/remote'

export const channels = (remote: Remote) =>
  late('channels', async () => (await import('./channels/operations')).operations(remote))
