import type { SaverState } from '#renderer/data/saving/saver.ts'

export type SaveState = 'saved' | 'editing' | 'saving' | 'failed' | 'offline' | 'conflict'

export const CONFLICT_CODE = 'NEWSLETTER_CHANGED'

const SAVE_TEXT: Record<SaveState, string> = {
  saved: 'Saved',
  editing: 'Editing',
  saving: 'Saving…',
  failed: 'Couldn’t save. Kept on this computer.',
  offline: 'Offline. Editing works; sending waits.',
  conflict: 'Someone else changed it. Kept on this computer.',
}

/** While this computer can't keep the words either. */
const UNKEPT_TEXT: Partial<Record<SaveState, string>> = {
  failed: 'Couldn’t save. Keep this page open.',
  offline: 'Offline, and this computer can’t keep your changes. Keep this page open.',
  conflict: 'Someone else changed it. Copy your words before you reopen it.',
}

export const saveText = (state: SaveState, isKept: boolean): string =>
  (isKept ? undefined : UNKEPT_TEXT[state]) ?? SAVE_TEXT[state]

export function saveStateOf({ status, failure }: Pick<SaverState<unknown>, 'status' | 'failure'>): SaveState {
  if (failure?.code === CONFLICT_CODE) return 'conflict'
  if (status === 'failed') return failure?.code === 'NOT_SENT' ? 'offline' : 'failed'
  if (status === 'waiting' || status === 'blocked') return 'editing'
  return status === 'saving' ? 'saving' : 'saved'
}

/** Whoever opens a newsletter that is out already, from an old link or after a colleague sent it, can't send it again. */
export const goneOutText = (status: string): string | null =>
  status === 'sending' || status === 'sent' ? 'This newsletter can’t be edited now. It may have started sending.' : null
