/** An address as it is stored, from what somebody typed. */
export const handleOf = (typed: string) => typed.trim().replace(/^@/, '').toLowerCase()
