/** What the backend answers instead of data. It is thrown on as it came: its code and status decide on retries. */
export type Refusal = { code?: string; message: string; details?: string | null; hint?: string | null }

type Maybe = Refusal | null | undefined

const schemaCodes = new Set(['42703', '42P01', 'PGRST200', 'PGRST201', 'PGRST204', 'PGRST205'])

/** A column, a table or a relation is missing. */
export const schemaError = (error: Maybe): boolean => schemaCodes.has(error?.code ?? '')

/** A poorer select may still be answered. */
export const descend = (error: Maybe): boolean => schemaError(error) || error?.code === '42501'

export const missingTable = (error: Maybe): boolean => error?.code === 'PGRST205' || error?.code === '42P01'

export const missingFunction = (error: Maybe): boolean => error?.code === 'PGRST202'

/** Links and addresses may name anything. */
export const notAnId = (error: Maybe): boolean => error?.code === '22P02'

/** What to throw after a call that changes something. */
export const rpcFailure = (error: Refusal): Refusal | Error =>
  missingFunction(error) ? new Error('not_ready') : error

/** Nobody can say whether it was carried out. */
export const lostOnTheWay = ({ error, status }: { error: unknown; status: number }): boolean =>
  error !== null && (!status || [502, 503, 504].includes(status))
