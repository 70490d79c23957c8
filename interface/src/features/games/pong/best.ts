import { storage } from '@/lib/storage/storage'

const KEY = 'velmo.game.pong.best'

/** The best score on this device. */
export const readBest = () => Math.max(0, Math.floor(Number(storage.get(KEY))) || 0)

export const keepBest = (score: number) => storage.set(KEY, String(score))
