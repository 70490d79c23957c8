import { missingFunction, type Refusal } from './refusals'

type Response<T> = { data: T; error: Refusal | null; status: number }

/** What was asked for. A refusal is thrown as it came, with its HTTP status. */
export async function answerOf<T>(request: PromiseLike<Response<T>>): Promise<NonNullable<T>> {
  const { data, error, status } = await request
  if (error) throw Object.assign(error, { status })
  return data as NonNullable<T>
}

/** Older backends know fewer arguments: of these forms the first that this one has is answered. */
export async function answerOfAny<F, T>(call: (form: F) => PromiseLike<Response<T>>, forms: readonly F[]) {
  const [form, ...older] = forms
  const answer = await call(form!)
  if (missingFunction(answer.error) && older.length) return answerOfAny(call, older)
  return answerOf(Promise.resolve(answer))
}

/** For `catch`: this answer where the backend lacks that part. Any other failure is thrown on. */
export const where =
  <T>(lacking: (error: Refusal) => boolean, answer: T) =>
  (error: Refusal): T => {
    if (lacking(error)) return answer
    throw error
  }
