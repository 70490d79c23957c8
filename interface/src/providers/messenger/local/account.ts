/*
 * Keeps my pictures, those of conversations and my settings in the state that `DemoServices`
 * shares. Picture changes follow one path: find the gallery, reorder or trim it in place, then let
 * `changed` copy the first picture's address to the profile or the conversation. Several
 * operations, such as those on devices, answer with a fixed value and change nothing.
 */
import type { AccountApi, AvatarItem } from '@/lib/messenger/areas/account'
import type { PhotoToSend } from '@/lib/messenger/records/outgoing'
import { newAvatar } from './core/galleries'
import { ME } from './core/records'
import { type DemoServices, isoOf } from './core/services'

const MOST_AVATARS = 30

/**
 * A photo with base64 data becomes a `data:` address that holds the picture itself, with JPEG
 * assumed when the type is empty. Otherwise its `uri` is kept as it came.
 */
const addressOf = ({ uri, base64, mime }: PhotoToSend) =>
  base64 ? `data:${mime || 'image/jpeg'};base64,${base64}` : uri

export function account({ profile, state, galleries, adminConversation, persist }: DemoServices): AccountApi {
  const galleryOf = (target: string) => galleries.of(target === 'me' ? ME : adminConversation(target).id)

  /** Everybody's picture of a conversation is what its gallery shows first; that of a person is their profile's. */
  function changed(target: string, gallery: AvatarItem[]): string | null {
    for (const item of gallery) item.main = item === gallery[0]
    // An empty gallery gives undefined here, which clears the picture, and the caller gets null.
    const url = gallery[0]?.url
    if (target === 'me') profile.avatarUrl = url
    else {
      adminConversation(target).avatarUrl = url
      persist()
    }
    return url ?? null
  }

  function takeOut(gallery: AvatarItem[], avatarId: string): AvatarItem {
    const at = gallery.findIndex(({ id }) => id === avatarId)
    // Without this check -1 would reach `splice`, which would then take out the last picture.
    if (at < 0) throw new Error('avatar_not_allowed')
    return gallery.splice(at, 1)[0]!
  }

  const addAvatar: AccountApi['addAvatar'] = async (target, photo, video) => {
    const gallery = galleryOf(target)
    // Checked before anything is made: with 30 pictures the next one is refused and the gallery
    // stays as it was.
    if (gallery.length >= MOST_AVATARS) throw new Error('too_many_avatars')
    const fresh = newAvatar({
      url: addressOf(photo),
      videoUrl: video?.uri ?? null,
      durationMs: video ? Math.round(video.durationMs) : null,
      createdAt: isoOf(Date.now()),
    })
    // The front is the main place, so a new picture becomes the main one at once.
    gallery.unshift(fresh)
    changed(target, gallery)
    return fresh.url
  }

  return {
    listDevices: async () => [],
    revokeDevice: async () => {},
    revokeOtherDevices: async () => 0,
    setPrivacy: async () => {},
    setAvatar: (target, photo) => addAvatar(target, photo),
    addAvatar,
    async listAvatars(of) {
      const id = 'person' in of ? of.person : of.conversation
      // Copies, so that a list handed out earlier doesn't change when `changed` rewrites the
      // `main` flags.
      return galleries.of(id === profile.id ? ME : id).map(item => ({ ...item }))
    },
    async setMainAvatar(target, avatarId) {
      const gallery = galleryOf(target)
      // `takeOut` runs before `unshift`, so the picture moves and isn't doubled: choosing c in [a,
      // b, c] gives [c, a, b].
      gallery.unshift(takeOut(gallery, avatarId))
      return changed(target, gallery)!
    },
    async removeAvatar(target, avatarId) {
      const gallery = galleryOf(target)
      takeOut(gallery, avatarId)
      return changed(target, gallery)
    },
    async setVelmoId(velmoId) {
      profile.velmoId = velmoId
      return velmoId
    },
    groupInvites: async () => state.inviters ?? 'contacts',
    async setGroupInvites(who) {
      state.inviters = who
      persist()
    },
    async updateProfile(changes) {
      // Compared with undefined, so that false is stored too.
      if (changes.showAdult !== undefined) {
        state.showAdult = changes.showAdult
        persist()
      }
      return { ...Object.assign(profile, changes) }
    },
    touchPresence: () => {},
    inviteCount: async () => 0,
    orbitGrants: async () => [],
    inviterPending: async () => false,
    setInviter: async () => false,
    claimInviter: async () => {},
  }
}
