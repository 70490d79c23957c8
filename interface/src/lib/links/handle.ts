const HANDLE = /^[a-z][a-z0-9_]{3,19}$/

export const HANDLE_LENGTH = 20

/** The address of a group or channel, from what somebody typed. */
export const cleanHandle = (typed: string) => typed.trim().replace(/^@/, '').toLowerCase()

export const isHandle = (handle: string) => HANDLE.test(handle)
