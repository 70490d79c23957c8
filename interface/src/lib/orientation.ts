/** Only a phone can be held to one orientation; here both change nothing. */
export const lockPortrait = async () => {}
export const allowRotation = async () => {}
