import type { CallsApi } from '@/lib/messenger/areas/calls'
import type { Remote } from './core/remote'

const RINGS_MS = 45_000

export const calls = ({ db, me }: Remote) =>
  ({
    async activeCall() {
      const { data } = await db
        .from('call_sessions')
        .select('id, conversation_id, video, created_at, started_by, status')
        .eq('status', 'active')
        .neq('started_by', me.id)
        .gt('created_at', new Date(Date.now() - RINGS_MS).toISOString())
        .order('created_at', { ascending: false })
        .limit(1)
        .maybeSingle()
      return (
        data && {
          id: data.id,
          conversationId: data.conversation_id,
          video: Boolean(data.video),
          startedAt: Date.parse(data.created_at),
        }
      )
    },
  }) satisfies Partial<CallsApi>
