import { rememberLinks } from '@/lib/backend/signed-links'
import type { Attachment, MessageView } from '@/lib/messenger/records/message'
import type { UploadHooks } from '@/lib/messenger/records/outgoing'
import { serverNowIso } from '@/lib/server-time'
import type { Remote } from '@/providers/messenger/remote/core/remote'
import { withFiles } from '@/providers/messenger/remote/core/with-files'
import { signPaths } from '@/providers/messenger/remote/message/attachments'

/** My message as the chat shows it from now on, with those of its files that have a link. */
export const sentView = (
  { me }: Remote,
  id: string,
  attachments: Attachment[],
  more: Partial<MessageView>,
): MessageView => {
  const linked = attachments.filter(({ url }) => url)
  return {
    id,
    body: '',
    senderId: me.id,
    senderName: me.displayName,
    senderColor: me.avatarColor,
    senderNameColor: me.nameColor ?? null,
    createdAt: serverNowIso(),
    mine: true,
    status: 'sent',
    replyToId: null,
    editedAt: null,
    ...(linked.length && { attachment: linked[0], attachments: linked }),
    ...(linked.length < attachments.length && { mediaMissing: true }),
    ...more,
  }
}

/** An upload takes its time: the person may have gone on as somebody else, and must not send under that name. */
export async function needMe({ db, me }: Remote) {
  const { data } = await db.auth.getSession()
  if (data.session && data.session.user.id !== me.id) throw new Error('account_left')
}

export async function askAs(remote: Remote, name: string, args: object, signal?: AbortSignal) {
  await needMe(remote)
  signal?.throwIfAborted()
  return remote.db.rpc(name, args)
}

/** Functions that send have a twin for topics. */
export const sendIn = (
  remote: Remote,
  topicId: string | null | undefined,
  name: string,
  args: object,
  signal?: AbortSignal,
) =>
  topicId
    ? askAs(remote, `${name}_in_topic`, { ...args, p_topic: topicId }, signal)
    : askAs(remote, name, args, signal)

/** The message that holds a stored file or an object of the service ("srv/<id>"), if any does. */
export async function holderOf({ db }: Remote, name: string) {
  const rows = db.from('message_attachments').select('message_id')
  const found = name.startsWith('srv/')
    ? rows.like('storage_path', `${name}.%`)
    : rows.eq('storage_path', name)
  const { data, ...answer } = await found.limit(1)
  return { ...answer, data: (data?.[0]?.message_id ?? null) as string | null }
}

type Making = {
  /** As `holderOf` finds it. */
  file: string
  name: string
  args: object
  topicId?: string | null
  remove?: () => PromiseLike<unknown>
  hooks: UploadHooks
}

/** Has the message made that shows stored files, unless it was taken back meanwhile. */
export function makeMessage(remote: Remote, { file, name, args, topicId, remove, hooks }: Making) {
  const { signal, onMaking } = hooks
  onMaking?.(file)
  return withFiles<string>({
    use: () => sendIn(remote, topicId, name, args, signal),
    find: () => holderOf(remote, file),
    remove,
    signal,
  })
}

/** Links of files that were just stored, kept for whoever reads the message next. */
export async function signNew({ db }: Remote, paths: string[]): Promise<Map<string, string>> {
  const links = (await signPaths(db, paths)) ?? new Map<string, string>()
  rememberLinks(links)
  return links
}
