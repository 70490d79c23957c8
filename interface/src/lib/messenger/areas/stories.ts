/*
 * Types for stories that expire from view are not modelled here; the path runs from a list of
 * authors with their counts to one author's items, and then by story id to marking one as seen or
 * removing it.
 */
import type { ShrunkPhoto } from '@/lib/messenger/records/outgoing'

/** A person who has stories now. */
export type StoryAuthor = {
  authorId: string
  velmoId: string
  displayName: string
  avatarColor: string
  avatarUrl?: string
  decoration: string | null
  coverUrl?: string
  total: number
  unseen: number
  lastAt: string
  mine: boolean
}

export type StoryItem = {
  id: string
  kind: string
  url: string
  width?: number
  height?: number
  durationMs?: number
  caption?: string
  createdAt: string
  seen: boolean
  views: number
}

export interface StoriesApi {
  listStories: () => Promise<StoryAuthor[]>
  /**
   * Separate from the list of authors, whose entries carry counts and a cover but no items.
   */
  authorStories: (userId: string) => Promise<StoryItem[]>
  /** Never fails. */
  seeStory: (storyId: string) => Promise<void>
  /** Answers the story's id. */
  addStory: (photo: ShrunkPhoto, caption?: string) => Promise<string>
  removeStory: (storyId: string) => Promise<void>
}
