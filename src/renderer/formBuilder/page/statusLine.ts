/*
 * Puts the state of saving and publishing into one line, where the first case that fits wins, so
 * trouble with saving hides the count of changes.
 */
import { plural } from '#shared/values/words.ts'

import type { SaveState } from './useBuilderDocument.ts'

interface StatusLine {
  text: string
  dot: 'attention' | null
}

interface FormStatus {
  live: boolean
  /** Not published yet. */
  changes: number
  save: SaveState
}

export function statusLine({ live, changes, save }: FormStatus): StatusLine {
  if (save === 'failed') return { text: 'Not saved on this computer', dot: 'attention' }
  if (save === 'saving') return { text: 'Saving…', dot: null }
  // The dot needs a live form: before the first publishing, changes are normal.
  if (changes > 0) return { text: `Saved · ${plural(changes, 'change')} not published`, dot: live ? 'attention' : null }
  return { text: live ? 'Saved · everything is published' : 'Saved · not published yet', dot: null }
}
