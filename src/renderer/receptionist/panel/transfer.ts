/*
 * Fills in a line's transfer settings and turns transfer targets into keys and back.
 */
import type { AiAssistantConfig, TransferSettings, TransferTarget } from '#shared/practice/receptionist.ts'

export const MAX_TARGETS = 10
export const NO_MOBILE = 'No verified mobile yet: the AI can’t reach them'

/**
 * Stored fields win over the defaults, and `targets` is an array even without stored settings.
 */
export const transferOf = ({ transfer }: AiAssistantConfig): TransferSettings => ({
  enabled: false,
  show_caller_number: true,
  ...transfer,
  targets: transfer?.targets ?? [],
})

/** "person:…" or "line:…". No two targets of a line share a key. */
export const keyOfTarget = ({ kind, user_id, line_id }: TransferTarget): string =>
  `${kind}:${(kind === 'line' ? line_id : user_id) ?? ''}`

export function targetOfKey(key: string, when: string): TransferTarget {
  // Only the first colon splits, so `person:a:b` gives the reference `a:b`.
  const colon = key.indexOf(':')
  const reference = key.slice(colon + 1)
  return key.startsWith('line:')
    ? { id: key, kind: 'line', line_id: reference, when }
    : { id: key, kind: 'person', user_id: reference, when }
}
