import { useEffect } from 'react'

import { createDraftStore } from '#renderer/data/saving/drafts.ts'

export interface NoteDraft {
  text: string
  /** The note as it was when the editor opened. */
  from: string
}

/** A note that couldn't be saved, offline for instance, is still there when its contact is opened again. */
const unsaved = createDraftStore<Readonly<Record<string, NoteDraft | null>>>({})

/** Null also if it was saved after all, once its contact had been left. */
export function keptNote(contactId: string, saved: string): NoteDraft | null {
  const draft = unsaved.get()[contactId] ?? null
  return draft?.text === saved ? null : draft
}

/** Keeps what is being written. Returns whether there are unsaved words. */
export function useKeepNote(contactId: string, draft: NoteDraft | null): boolean {
  const writing = draft !== null && draft.text !== draft.from
  useEffect(() => {
    unsaved.set((all) => ({ ...all, [contactId]: writing ? draft : null }))
  }, [contactId, writing, draft])
  return writing
}
