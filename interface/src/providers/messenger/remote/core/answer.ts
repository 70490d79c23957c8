import type { Refusal } from './refusals'

type Response<T> = { data: T; error: Refusal | null; status: number }

/** What was asked for. A refusal is thrown as it came, with its HTTP status. */
export async function answerOf<T>(request: PromiseLike<Response<T>>): Promise<NonNullable<T>> {
  const { data, error, status } = await request
  if (error) throw Object.assign(error, { status })
  return data as NonNullable<T>
}

/** For `catch`: this answer where the backend lacks that part. Any other failure is thrown on. */
export const where =
  <T>(lacking: (error: Refusal) => boolean, answer: T) =>
  (error: Refusal): T => {
    if (lacking(error)) return answer
    throw error
  }
