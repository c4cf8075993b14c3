/*
 * Keeps a local draft of a line's crisis settings until `save` checks it and sends it whole.
 * Without edits the draft is derived from the stored record and follows each new read. The first
 * change pairs it with the record it came from, and `saveCrisis` uses that pair to carry over only
 * the user's own changes.
 */
import { useRef, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import {
  crisisDraftChanged,
  validateCrisisDraft,
  type CrisisConfig,
  type CrisisDraft,
  type OnCallContact,
} from '#shared/calls/crisis.ts'
import { toE164Number } from '#shared/clients/phone.ts'

import { CRISIS_SAVE_WORDS, sentence } from './crisisErrorText.ts'
import { saveCrisis, useStoredCrisis } from './useCrisis.ts'

export interface DraftContact extends OnCallContact {
  /** Identifies the contact while the list is edited. */
  row: number
}

export interface Draft extends CrisisDraft {
  oncall: DraftContact[]
}

const draftOf = (config: CrisisConfig): Draft => ({
  ...config,
  oncall: config.oncall.map((contact, row) => ({ ...contact, row })),
})

const withoutRows = (draft: Draft): CrisisDraft => ({
  ...draft,
  oncall: draft.oncall.map(({ row: _row, ...contact }) => contact),
})

/**
 * One above the highest row in use: rows 0 and 2 give 3. The -1 makes an empty list start at 0.
 */
export const withBlank = (list: readonly DraftContact[]): DraftContact[] => [
  ...list,
  { name: '', number: '', row: Math.max(-1, ...list.map(({ row }) => row)) + 1 },
]

interface Edits {
  draft: Draft
  /** The record that the draft was made from. */
  base: CrisisConfig
}

export type DraftedCrisis = ReturnType<typeof useCrisisDraft>

/** A draft of a line's crisis settings, which is checked and saved whole. */
export function useCrisisDraft({ id, telnyx_number }: { id: string; telnyx_number: string }) {
  const load = useStoredCrisis(id)
  const stored = load.data?.config ?? null
  const [edits, setEdits] = useState<Edits | null>(null)
  const [showErrors, setShowErrors] = useState(false)
  const [saved, setSaved] = useState(false)
  // A ref, so that a caller can ask right after awaiting `save`, without waiting for a render.
  const isUncertain = useRef(false)

  const draft = edits?.draft ?? (stored && draftOf(stored))
  // While the record is unknown, edits count as unsaved.
  const unsaved = !!edits && (!stored || crisisDraftChanged(stored, withoutRows(edits.draft)))
  const check = draft && validateCrisisDraft(withoutRows(draft), toE164Number(telnyx_number))

  const action = useAction(({ base }: Edits, config: CrisisConfig) => saveCrisis(id, base, config), {
    ...CRISIS_SAVE_WORDS,
    check: load.reload,
    inline: true,
    onFailed: ({ kind }) => void (isUncertain.current = kind === 'unknown'),
    onDone(config, edited, sent) {
      load.set((current) => ({ ...current, config }))
      // Edits made during the save are a new object and are kept. Their base becomes what was
      // sent, so the next save changes that rather than adding to it.
      setEdits((now) => (now === edited ? null : now && { ...now, base: sent }))
      setShowErrors(false)
      setSaved(true)
    },
  })

  /** Resolves whether everything is stored. */
  async function save(): Promise<boolean> {
    if (!edits || !unsaved) return true
    isUncertain.current = false
    setShowErrors(true)
    return check?.config ? action.attempt(edits, check.config) : false
  }

  function change(fields: Partial<Draft>) {
    // A save whose answers were lost may have been stored all the same.
    const base = unsaved ? edits.base : stored
    // Ignored until a record has been read, as there is nothing to start from.
    if (draft && base) setEdits({ draft: { ...draft, ...fields }, base })
    action.clear()
  }

  function discard() {
    setEdits(null)
    setShowErrors(false)
    action.clear()
  }

  return {
    load,
    stored,
    draft,
    errors: showErrors && check ? check.errors : { contacts: [] },
    change,
    discard,
    save,
    unsaved,
    saving: action.busy,
    saved: saved && !unsaved,
    error: unsaved && action.error ? sentence(action.error) : null,
    /** Whether the last save's outcome is unknown. */
    isUncertain: () => isUncertain.current,
  }
}
