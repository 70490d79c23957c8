import { placeToCut } from '@/lib/text/cut'

const LONGEST_NAME = 120

/** What every system takes as a file's name. */
export function safeFileName(name: string, otherwise: string): string {
  const safe = name
    .replace(/[\\/:*?"<>|]/g, '_')
    .replace(/^\.+/, '_')
    .trim()
  return safe.slice(0, placeToCut(safe, LONGEST_NAME)) || otherwise
}
