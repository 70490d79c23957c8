/*
 * An empty stories area: lists hold nothing, seeing and removing do nothing, and adding fails with
 * a message.
 */
import type { StoriesApi } from '@/lib/messenger/areas/stories'

export const stories = () =>
  ({
    listStories: async () => [],
    authorStories: async () => [],
    seeStory: async () => {},
    async addStory() {
      throw new Error('Истории работают только с подключением к серверу')
    },
    removeStory: async () => {},
  }) satisfies StoriesApi
