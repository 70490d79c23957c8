import { router } from '@/router/router'
import type { Href } from '@/router/routes'
import { ListRow, type ListRowProps } from '@/ui/kit/ListRow'

/** Leads to another screen. */
export const LinkRow = ({ to, ...row }: Omit<ListRowProps, 'onPress'> & { to: Href }) => (
  <ListRow titleLines={0} {...row} onPress={() => router.push(to)} />
)
