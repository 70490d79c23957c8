/**
 * Draws nothing and runs no effects wherever it is mounted.
 */
export const SecretBoot = () => null
