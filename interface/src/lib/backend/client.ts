import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { config } from '@/lib/config'

export type BackendClient = SupabaseClient

/** The page's one client. A build that knows no backend has none, and leaves out its library as well. */
export const backendClient: BackendClient | null = import.meta.env.VELMO_BACKEND_URL
  ? createClient(config.backendUrl, config.backendKey)
  : null
