import { request } from '@/lib/net/request'

/** A clip may have many megabytes, and the line be slow. */
const LONGEST_MS = 120_000

/** Null: it can't be had. */
export async function download(address: string, signal?: AbortSignal): Promise<Blob | null> {
  const wishes = { cache: 'no-store', signal, timeout: LONGEST_MS } as const
  const answer = await request(address, wishes).catch(() => null)
  return answer?.ok ? answer.blob().catch(() => null) : null
}
