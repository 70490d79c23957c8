/*
 * Shares one stored list of recent emoji between components and plain code.
 */
import { createRecentList } from '@/lib/storage/recent-list'

const emoji = createRecentList('velmo.emoji.recent')

export const recentEmoji = emoji.get
export const useRecentEmoji = emoji.use
export const rememberEmoji = emoji.remember
