/** Wipes an account's secret chats from this device. There are none yet. */
export const forgetSecret = async (_userId: string) => {}
