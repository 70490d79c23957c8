/*
 * Makes the secret feature's `SecretScreen` the page of `secret/[id]`.
 */
import { SecretScreen } from '@/features/secret/entry'

export default SecretScreen
