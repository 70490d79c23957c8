import nacl from 'tweetnacl'
import { fillRandom } from './random'

// Here alone, so that nobody gets the library with its own random source.
nacl.setPRNG((bytes, count) => fillRandom(bytes.subarray(0, count)))

export { nacl }
