/*
 * Checks the rights in groups and channels from two sides: what the screens would offer somebody,
 * and what the server lets that person do. A table of acts is run for every role, with the place
 * put back in order before each try, and offer and outcome must agree. The tests after it follow
 * single rules through several steps: handing out rights, the one owner, bans and their end, and
 * type with address. One server and one set of people serve them all, so each test makes a
 * conversation of its own.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { mayAddBot, mayChangeType } from '@/lib/messenger/admin-rights'
import type { Member } from '@/lib/messenger/areas/admin'
import type { ConversationView } from '@/lib/messenger/records/conversation'
import { ADMIN_RIGHTS, may, mayAppoint } from '@/lib/messenger/rights'
import { good, word } from '../../../../../server/testing'
import { type RemotePerson, type RemoteServer, startRemote } from './core/testing'

/**
 * Each of these is also a role: an admin who holds that one right and no other.
 */
const helpers = ['post', 'edit', 'delete', 'invite', 'members', 'info', 'admins'] as const
/**
 * An outsider is no member, and `former` is an admin whose rights were never listed. With the
 * seven helpers that makes eleven people who try each act.
 */
const roles = ['outsider', 'member', 'former', 'owner', ...helpers] as const
type Role = (typeof roles)[number]

/**
 * The conversation and those things are done to. They are apart from the people who act, so nobody
 * in the table acts on himself.
 */
type Place = { id: string; mate: string; aide: string; banned: string; bot: string }
type Me = { conversation: ConversationView | null; member: Member | undefined }

type Act = {
  /**
   * The roles that may do it, parted by spaces. Their order doesn't matter, as both sides are
   * sorted before they are compared.
   */
  who: string
  /** What everybody else hears. */
  words: string
  /**
   * Gets the acting person and the place. Whether it resolves or rejects is all that counts; the
   * value is dropped.
   */
  run: (me: RemotePerson, at: Place) => Promise<unknown>
  /** What the screens ask before they offer it. */
  offered: (me: Me) => boolean
  only?: 'group' | 'channel'
}

/**
 * Rights to appoint are read from the entry in the member list, which an outsider doesn't have.
 * `moderates` and `furnishes` ask the conversation instead, as the screens hold it.
 */
const appoints = ({ member }: Me) => member !== undefined && mayAppoint(member)
const moderates = ({ conversation }: Me) => may(conversation, 'members')
const furnishes = ({ conversation }: Me) => may(conversation, 'info')
const owns = ({ member }: Me) => member?.role === 'owner'

/**
 * `former` is missing here but present in the two sets below: an admin without a list of rights
 * has the others, but may not appoint.
 */
const appointing = { who: 'owner admins', offered: appoints }
const keepingOut = { who: 'owner former members', words: 'not_admin', offered: moderates }
/**
 * The kind is fixed in the entry, because the same act is open to more people in a group than in a
 * channel, where only the owner may.
 */
const addingBots = (kind: 'group' | 'channel') => ({
  only: kind,
  words: 'BT016',
  offered: ({ member }: Me) => member !== undefined && mayAddBot(member, kind),
  run: ({ api }: RemotePerson, { id, bot }: Place) => api.addBotAdmin(id, bot),
})
const settings = { who: 'owner former info', words: 'not_admin', offered: furnishes }

const acts: Record<string, Act> = {
  appoint: {
    ...appointing,
    words: 'not_owner',
    run: ({ api }, { id, mate }) => api.setMemberRole(id, mate, 'admin'),
  },
  demote: {
    ...appointing,
    words: 'not_owner',
    // `aide` is an admin already and `mate` a plain member, so this and the act above each change
    // something.
    run: ({ api }, { id, aide }) => api.setMemberRole(id, aide, 'member'),
  },
  limit: {
    ...appointing,
    words: 'not_admin',
    run: ({ api }, { id, aide }) => api.setMemberRights(id, aide, []),
  },
  'hand over': {
    who: 'owner',
    words: 'not_owner',
    offered: owns,
    run: ({ api }, { id, mate }) => api.transferOwnership(id, mate),
  },
  remove: { ...keepingOut, run: ({ api }, { id, mate }) => api.removeMember(id, mate) },
  // Also without the right to delete what others wrote.
  'ban with all they wrote': {
    ...keepingOut,
    run: ({ api }, { id, mate }) => api.banMember(id, mate, { wipe: true }),
  },
  'ban without terms': { ...keepingOut, run: ({ api }, { id, mate }) => api.banMember(id, mate) },
  unban: { ...keepingOut, run: ({ api }, { id, banned }) => api.unbanMember(id, banned) },
  'see the banned': { ...keepingOut, run: ({ api }, { id }) => api.listBans(id) },
  'add a bot to the group': { ...addingBots('group'), who: 'owner former members admins' },
  'add a bot to the channel': { ...addingBots('channel'), who: 'owner' },
  'let people in': {
    ...keepingOut,
    // Nobody has asked to join, so passing means only that the person may decide.
    run: async ({ api }, { id }) => api.decideAllJoinRequests(id, true),
  },
  'make a link': {
    who: 'owner former invite',
    words: 'not_admin',
    offered: ({ conversation }) => may(conversation, 'invite'),
    run: ({ api }, { id }) => api.createInvite(id, { needsApproval: false }),
  },
  rename: { ...settings, run: ({ api }, { id }) => api.updateConversation(id, { title: 'Other' }) },
  describe: { ...settings, run: ({ api }, { id }) => api.updateConversation(id, { description: 'Other' }) },
  decorate: { ...settings, run: ({ api }, { id }) => api.updateConversation(id, { decoration: 'rose' }) },
  'mark 18+': { ...settings, run: ({ api }, { id }) => api.setConversationAdult(id, true) },
  'change the address': {
    ...settings,
    // Part of the id keeps the address apart from those of other places made on the same server.
    run: ({ api }, { id }) => api.setConversationHandle(id, `new_${id.slice(0, 8)}`),
  },
  'close the group': {
    ...settings,
    only: 'group',
    run: ({ api }, { id }) => api.setConversationPrivacy(id, false),
  },
  'switch the group': {
    ...settings,
    only: 'group',
    // Reaches the same end as the act before it through another method, which has to keep the same
    // rule.
    run: ({ api }, { id }) => api.setConversationPublic(id, false),
  },
  'turn on topics': {
    ...settings,
    words: 'no_access not_admin',
    only: 'group',
    // Two refusals are heard here, depending on who asks. They stand in sorted order, as the test
    // sorts what it heard.
    run: ({ api }, { id }) => api.setTopics(id, true),
  },
  'close the channel': {
    who: 'owner',
    words: 'not_admin not_owner',
    only: 'channel',
    // The right to change settings isn't enough for a channel: the offer hangs on `mayChangeType`,
    // and only the owner gets through.
    offered: ({ conversation }) => mayChangeType(conversation),
    run: ({ api }, { id }) => api.setConversationPrivacy(id, false),
  },
  'turn off comments': {
    ...settings,
    only: 'channel',
    run: ({ api }, { id }) => api.setChannelComments(id, true),
  },
  'take suggestions': {
    ...settings,
    only: 'channel',
    run: ({ api }, { id }) => api.setChannelSuggestions(id, true),
  },
  'leave the feed': {
    ...settings,
    only: 'channel',
    run: ({ api }, { id }) => api.setChannelInFeed(id, false),
  },
  'connect another channel': {
    ...settings,
    words: 'tg_mirror_not_allowed',
    only: 'channel',
    run: ({ api }, { id }) => api.setTgMirror(id, 'mountains'),
  },
  'set the language': {
    ...settings,
    only: 'channel',
    run: ({ api }, { id }) => api.setChannelLanguage(id, 'en'),
  },
}

let server: RemoteServer
let mate: RemotePerson
let aide: RemotePerson
let banned: RemotePerson
let bot: string
/**
 * Empty until `beforeAll` has run, whatever the type says, so it can't be read while the tests are
 * being declared.
 */
const people = {} as Record<Role, RemotePerson>
beforeAll(async () => {
  server = await startRemote()
  for (const role of roles) people[role] = await server.join(`p_${role}`)
  ;[mate, aide, banned] = [await server.join('mate'), await server.join('aide'), await server.join('banned')]
  // The bot belongs to the owner, yet others who may add bots can add it too.
  bot = (await people.owner.api.createBot('Bot', 'some_bot')).id
})
afterAll(() => server.close())

/** Everybody in their place, whatever somebody has changed. */
async function settle(id: string, kind: string) {
  // Writes to the tables past the api, so that setting up doesn't depend on the rules under test.
  const set = (sql: string, ...values: unknown[]) => server.own(query => query(sql, values))
  // Members and bans are cleared first, since the inserts below would otherwise meet the rows of
  // the last round.
  await set('delete from conversation_members where conversation_id = $1', id)
  await set('delete from app.bans where conversation_id = $1', id)
  // Null rights and an empty list differ: null stands for the usual rights of an admin, all but
  // 'admins', while an empty list grants nothing.
  const put = (person: RemotePerson, role: string, rights: string[] | null = null) =>
    set('insert into conversation_members values ($1, $2, $3, $4)', id, person.id, role, rights)
  await put(people.owner, 'owner')
  await put(people.former, 'admin')
  for (const right of helpers) await put(people[right], 'admin', [right])
  await put(aide, 'admin')
  for (const person of [people.member, mate]) await put(person, 'member')
  await set('insert into app.bans values ($1, $2)', id, banned.id)
  // `makeChannel` makes channels, so a group comes about only here, by changing the kind. Title,
  // address and switches go back as well, or one role's success would show in the next one's try.
  await set(
    `update conversations set kind = $2, title = 'Place', handle = 'h_' || left(id::text, 8), is_public = true,
      adult = false, topics_on = false, comments_off = false where id = $1`,
    id,
    kind,
  )
}

describe.each(['group', 'channel'] as const)('in a %s', kind => {
  // An act without `only` is tried in both kinds, one with it just in its own.
  const asked = Object.entries(acts).filter(([, { only }]) => !only || only === kind)

  it.each(asked)('who may %s is who is offered it', async (_name, { who, words, run, offered }) => {
    const id = await server.makeChannel('Place', people.owner)
    const at = { id, mate: mate.id, aide: aide.id, banned: banned.id, bot }
    const heard: Record<string, string> = {}
    const shown: string[] = []
    for (const role of roles) {
      // Has to come before every role. Once the owner has handed over the place, for example, the
      // roles after him would find another owner.
      await settle(id, kind)
      const { api, id: mine } = people[role]
      const member = (await api.listMembers(id)).find(each => each.id === mine)
      // The offer is worked out before the act is run, as the act may change the very rights it is
      // judged by.
      if (offered({ conversation: await api.getConversation(id), member })) shown.push(role)
      // A refusal is noted by its message and doesn't end the loop, so one test hears all eleven
      // roles.
      heard[role] = await run(people[role], at).then(
        () => 'passes',
        error => error.message,
      )
    }
    expect(shown.sort()).toEqual(who.split(' ').sort())
    // Whoever is offered the act must get through, and nobody else. Both lists are drawn from
    // `roles`, so they share its order although `shown` has been sorted.
    expect(roles.filter(role => heard[role] === 'passes')).toEqual(roles.filter(role => shown.includes(role)))
    // Equal refusals fold into one. If nine people hear 'not_admin', the word is compared once,
    // and a second kind of refusal would make the line longer and fail.
    const refusals = new Set(Object.values(heard).filter(each => each !== 'passes'))
    expect([...refusals].sort().join(' ')).toBe(words)
  })
})

const as = (role: Role) => people[role].api

it('gives a new admin no right before somebody names one', async () => {
  const id = await server.makeChannel('Place', people.owner)
  await settle(id, 'channel')
  // Asks the server anew on each call and gives the whole member entry. The inner `id` is the
  // member's, not the conversation's.
  const rightsOfMate = async () => (await as('owner').listMembers(id)).find(({ id }) => id === mate.id)
  await as('admins').setMemberRole(id, mate.id, 'admin')
  expect(await rightsOfMate()).toMatchObject({ role: 'admin', rights: [] })
  // What one doesn't hold one neither gives nor takes.
  await as('admins').setMemberRights(id, mate.id, ['post', 'admins'])
  // Of the two rights asked for, this admin holds only 'admins', so 'post' is left out without an
  // error.
  expect(await rightsOfMate()).toMatchObject({ rights: ['admins'] })
  // 'fly' is no right at all, and the cast gets it past the types. The server drops it and keeps
  // the other two.
  await as('owner').setMemberRights(id, mate.id, ['info', 'post', 'fly'] as never)
  // Asks for 'delete' alone, which would also take 'post' and 'info' away. The asker holds none of
  // the three, so nothing changes.
  await as('admins').setMemberRights(id, mate.id, ['delete'])
  expect(await rightsOfMate()).toMatchObject({ rights: ['post', 'info'] })
  // An admin who is appointed again keeps theirs.
  await as('owner').setMemberRole(id, mate.id, 'admin')
  expect(await rightsOfMate()).toMatchObject({ rights: ['post', 'info'] })
  // `aide` had no list until now. Changing it spells out the usual rights, and they must not be
  // lost though an empty list was sent.
  await as('admins').setMemberRights(id, aide.id, [])
  const unnamed = ADMIN_RIGHTS.filter(right => right !== 'admins')
  expect((await as('owner').listMembers(id)).find(({ id }) => id === aide.id)?.rights).toEqual(unnamed)
})

it('lets nobody touch the owner, and never has two or none', async () => {
  const id = await server.makeChannel('Place', people.owner)
  await settle(id, 'channel')
  const { former, owner } = people
  // Each way to touch the owner has a word of its own. The askers hold the right that the act
  // needs, so it is the target that is refused.
  await expect(as('admins').setMemberRole(id, owner.id, 'member')).rejects.toThrow('owner_role')
  await expect(as('admins').setMemberRights(id, owner.id, [])).rejects.toThrow('owner_role')
  await expect(as('members').removeMember(id, owner.id)).rejects.toThrow('owner_stays')
  await expect(as('members').banMember(id, owner.id, { wipe: true })).rejects.toThrow('ban_owner')
  await expect(as('members').banMember(id, people.members.id)).rejects.toThrow('ban_self')
  // The new owner has to be a member already, and can't be the present one.
  await expect(as('owner').transferOwnership(id, people.outsider.id)).rejects.toThrow('no_subject')
  await expect(as('owner').transferOwnership(id, owner.id)).rejects.toThrow('owner_self')
  await expect(as('owner').leaveGroup(id)).rejects.toThrow('owner_cannot_leave')
  // Both calls are on their way before either is answered. Whichever comes first wins, and the
  // other finds that the asker no longer owns the place, so the outcomes are sorted before
  // comparing.
  const both = [former, mate].map(({ id: heir }) => as('owner').transferOwnership(id, heir))
  expect((await Promise.allSettled(both)).map(({ status }) => status).sort()).toEqual([
    'fulfilled',
    'rejected',
  ])
  const owners = (await as('owner').listMembers(id)).filter(({ role }) => role === 'owner')
  expect(owners).toHaveLength(1)
})

it('keeps a banned person out until the ban ends, and takes what they wrote', async () => {
  const id = await server.makeChannel('Place', people.owner)
  await settle(id, 'group')
  const handle = (await as('owner').getConversation(id))!.handle!
  // Writes as the person through the table itself, so the message has its true sender.
  const say = (person: RemotePerson) =>
    good(person.db.from('messages').insert({ conversation_id: id, body: 'Words' }).select('id').single())
  await Promise.all([say(mate), say(people.member)])
  const past = new Date(Date.now() - 60_000).toISOString()
  await expect(as('members').banMember(id, mate.id, { until: past })).rejects.toThrow('ban_past')
  // The end is counted on the server's clock, which this test moves further down.
  const until = await server.inTime(60 * 60_000)
  // The spaces around the reason are there to be trimmed, as the list of bans shows.
  await as('members').banMember(id, mate.id, { until, reason: ' Too loud ', wipe: true })
  const left = await good(
    people.owner.db.from('messages').select('sender_id, body').eq('conversation_id', id),
  )
  // Rows with an empty body are passed over, so it counts as taken whether a message is gone or
  // only emptied.
  expect(left.filter(({ body }) => body)).toEqual([{ sender_id: people.member.id, body: 'Words' }])
  // The first entry is the ban that `settle` makes, which has no end.
  expect(await as('owner').listBans(id)).toMatchObject([
    { id: banned.id, bannedUntil: null },
    { banReason: 'Too loud' },
  ])
  expect(await mate.api.getConversation(id)).toBeNull()
  const refusal = await mate.api.subscribeChannel(handle).catch(error => error)
  expect(refusal).toMatchObject({ message: 'banned_here' })
  // The reason reaches the banned person as JSON in the details of the refusal; the message is
  // only the bare word.
  expect(JSON.parse(refusal.details)).toMatchObject({ reason: 'Too loud' })
  // A ban without terms is one for ever, whatever the last one said.
  await as('owner').banMember(id, mate.id)
  expect((await as('owner').listBans(id))[1]).toMatchObject({ bannedUntil: null, banReason: '' })
  await as('owner').banMember(id, mate.id, { until })
  // One minute more than the hour of the ban. It ends by itself, without an unban: the endless one
  // is left alone in the list, and `mate` gets in again.
  await server.advance(61 * 60_000)
  expect(await as('owner').listBans(id)).toHaveLength(1)
  expect(await mate.api.subscribeChannel(handle)).toBe(id)
})

it('changes type and address together or not at all', async () => {
  const [id, other] = [
    await server.makeChannel('One', people.owner),
    await server.makeChannel('Two', people.owner),
  ]
  // The address of the second channel serves below as one that is already in use.
  const taken = (await as('owner').getConversation(other))!.handle!
  const { handle } = (await as('owner').getConversation(id))!
  // Closing a channel gives it a link token and takes its address away. Doing it twice must give
  // the same token, or links already handed out would stop working.
  const token = await as('owner').setConversationPrivacy(id, false)
  expect(token).toMatch(/^[\w-]{24}$/)
  expect(await as('owner').setConversationPrivacy(id, false)).toBe(token)
  expect(await as('outsider').findChannel(handle!)).toBeNull()
  expect(await as('outsider').searchChannels('One')).toEqual([])
  // The old address isn't kept in reserve, so opening again needs one to be named.
  await expect(as('owner').setConversationPrivacy(id, true)).rejects.toThrow('need_handle')
  await expect(as('owner').setConversationPrivacy(id, true, taken)).rejects.toThrow('handle_taken')
  await expect(as('owner').setConversationHandle(id, 'free_one')).rejects.toThrow('private_no_handle')
  // Neither refused try has left half a change: the channel is still private and without an
  // address.
  expect(await as('owner').getConversation(id)).toMatchObject({ isPublic: false, handle: undefined })
  // Even the owner can't set the switch in the table directly, which would make a public channel
  // without an address.
  const directly = people.owner.db.from('conversations').update({ is_public: true }).eq('id', id)
  expect(await word(directly)).toBe('update_app')
  expect(await as('owner').setConversationPrivacy(id, true, ' @Free_One ')).toBe('free_one')
  await expect(as('owner').updateConversation(id, { title: 'x' })).rejects.toThrow('bad_title')
})
