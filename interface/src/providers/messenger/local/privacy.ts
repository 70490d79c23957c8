import type { PrivacyApi } from '@/lib/messenger/areas/privacy'

export const privacy = () => ({ noteScreenshot: async () => {} }) satisfies Partial<PrivacyApi>
