import { openWebLink } from '@/router/open-link'

const page = import.meta.env.VELMO_STORE_REVIEW_URL ?? ''

/** Only a phone's store takes ratings of the app. */
export const canRate: boolean = false

export const rateApp = () => void (page && openWebLink(page))
