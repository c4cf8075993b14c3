import { failureOf } from './failure.ts'

const KEYS_SHUT = 'This computer has no open keys. Unlock them to see what is there.'

/** Why the content can't be opened on this computer; null for every other failure. */
export const shutReason = (error: unknown): string | null =>
  failureOf(error).code === 'VAULT_LOCKED' ? KEYS_SHUT : null
