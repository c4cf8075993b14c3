import { failureOf } from './failure.ts'

const KEYS_SHUT = 'This computer has no open keys. Unlock them to see what is there.'

/**
 * For a read of something that exists, but that this computer has no key for. The sentence says what is awaited, and from
 * whom.
 */
export class ShutError extends Error {}

/** Why the content can't be opened on this computer; null for every other failure. */
export function shutReason(error: unknown): string | null {
  if (error instanceof ShutError) return error.message
  return failureOf(error).code === 'VAULT_LOCKED' ? KEYS_SHUT : null
}
