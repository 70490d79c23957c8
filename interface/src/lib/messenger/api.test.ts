import { describe, expect, it } from 'vitest'
import type { MessengerApi } from './api'
import { notReady, notReadyAreas } from './not-ready'
import type { MessageView } from './records/message'

const accept = <Type>(_value: Type) => {}
const message = { id: 'm', body: '', senderId: 'p', createdAt: '', mine: false }
accept<MessageView>({ ...message, editedAt: null })

// The type check fails as soon as one of these lines compiles.
// @ts-expect-error An operation is missing.
accept<MessengerApi>({} as Omit<MessengerApi, 'sendMessage'>)
// @ts-expect-error A field is misspelt.
accept<MessageView>({ ...message, editedat: null })
// @ts-expect-error An implementation asks for more than callers give.
accept<MessengerApi['openDm']>(async (userId: string, name: string) => userId + name)

describe('the messenger', () => {
  it('has each operation in one area', () => {
    const names = Object.values(notReadyAreas).flatMap(area => Object.keys(area))
    expect(Object.keys(notReady).sort()).toEqual([...names, 'mode'].sort())
  })
})

describe('what nobody has built yet', () => {
  it('can be read, watched and left, and says so when something is to change', async () => {
    expect(await notReady.listMessages('c')).toEqual([])
    expect(await notReady.myStickers()).toBeNull()
    expect(await notReady.translationProgress(['m', 'draft-1-0'], 'en')).toEqual({ found: {}, done: ['m'] })
    expect(notReady.watchMessages('c', () => {})()).toBeUndefined()
    await expect(notReady.sendMessage('c', 'Hi')).rejects.toThrow('not_ready')
    await expect(notReady.listTopics('c')).rejects.toThrow('not_ready')
  })
})
