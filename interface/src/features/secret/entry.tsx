export const SecretBoot = () => null
