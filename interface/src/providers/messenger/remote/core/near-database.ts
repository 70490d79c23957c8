/*
 * Calls a function in one forced region first, and a second time without a region if that attempt
 * failed.
 */
import {
  type FunctionInvokeOptions,
  FunctionsFetchError,
  FunctionsHttpError,
  FunctionsRelayError,
} from '@supabase/supabase-js'
import type { BackendClient } from '@/lib/backend/client'

/**
 * An answer below 500, such as 404, counts as the function's own refusal and isn't tried
 * elsewhere.
 */
const failedBefore = (error: unknown) =>
  error instanceof FunctionsFetchError ||
  error instanceof FunctionsRelayError ||
  (error instanceof FunctionsHttpError && error.context.status >= 500)

/** Calls a function where the database runs, or anywhere when that place fails. */
export async function invokeNearDatabase(db: BackendClient, name: string, options: FunctionInvokeOptions) {
  const near = await db.functions.invoke(`${name}?forceFunctionRegion=ap-northeast-1`, options)
  return failedBefore(near.error) ? db.functions.invoke(name, options) : near
}
