/*
 * Writes names and starts uploads at exactly the largest size that the interface's constants
 * allow, then one character or byte beyond it, against a running test server. The first has to
 * pass and the second must not, so a limit that is changed on one side alone fails here. One
 * server and one person serve all the tests.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { MAX_UPLOAD_BYTES } from '../interface/src/lib/media-kinds/media-kinds'
import { LONGEST } from '../interface/src/lib/messenger/lengths'
import { type Somebody, startTestServer, type TestServer } from './testing'

let server: TestServer
let ann: Somebody
beforeAll(async () => {
  server = await startTestServer()
  ann = await server.join('annie')
})
afterAll(() => server.close())

/** Names a thing and reads its name back. */
const ways: Record<keyof typeof LONGEST, (name: string) => PromiseLike<string | undefined>> = {
  person: async name => {
    const { data } = await ann.db.from('profiles').update({ display_name: name }).eq('id', ann.id).select()
    return data?.[0]?.display_name
  },
  conversation: async name => {
    const { data: group } = await ann.db.rpc('create_group', { p_title: name, p_member_ids: [] })
    return (await ann.db.from('conversations').select('title').eq('id', group?.id)).data?.[0]?.title
  },
  folder: async name => (await ann.db.from('chat_folders').insert({ title: name }).select()).data?.[0]?.title,
  stickerPack: async name => {
    // The call gives back only an id, so the title is looked up in the person's list.
    const { data: id } = await ann.db.rpc('create_sticker_pack', { p_title: name })
    const { data } = await ann.db.rpc('my_sticker_packs')
    return data.find((pack: { pack_id: string }) => pack.pack_id === id)?.title
  },
}

test.each(Object.entries(LONGEST))(
  'the forms let a name be as long as the server does: %s',
  async (of, longest) => {
    const write = ways[of as keyof typeof LONGEST]
    const whole = 'n'.repeat(longest)
    expect(await write(whole)).toBe(whole)
    // The server may refuse the longer name, which reads back as undefined, or cut it: both pass.
    expect(await write(`${whole}n`)).not.toBe(`${whole}n`)
  },
)

test('the largest file is the same on both sides', async () => {
  // Room for two such files, so that only the limit for a single file can refuse.
  await server.limit('person_bytes', 2 * MAX_UPLOAD_BYTES)
  const { data: group } = await ann.db.rpc('create_group', { p_title: 'Files', p_member_ids: [] })
  const start = (size: number) =>
    server.own(async query => {
      // The setting ends with its transaction, so the upload has to start in the same `own` call.
      await query("select set_config('velmo.person', $1, true)", [ann.id])
      await query("select app.start_upload($1, 'file', $2, 'a.zip')", [group.id, size])
    })
  await start(MAX_UPLOAD_BYTES)
  await expect(start(MAX_UPLOAD_BYTES + 1)).rejects.toThrow('too_large')
})
