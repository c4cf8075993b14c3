import { useState } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { draftOf, type JourneyDraft, type JourneySettings } from '#shared/automations/clientJourney.ts'

import { journeyProblems } from './journeyWords.ts'

type Edits = Partial<JourneyDraft>
type Refusal = { error: string; field?: string }

export const JOURNEY_KEY = ['automations', 'journey'] as const

/** They survive a lock and a look at another page. */
const unsaved = createStore<Edits>({})
const setEdits = unsaved.set

/** Only touched fields are edits, so the others follow the record, and what is typed during a save stays. */
export function useJourney(
  saved: JourneySettings,
  set: Load<JourneySettings | null>['set'],
  bookingIds: string[] | null,
) {
  const edits = useStore(unsaved)
  const [tried, setTried] = useState(false)
  const [needsBooking, setNeedsBooking] = useState(false)
  const [refusal, setRefusal] = useState<Refusal | null>(null)
  const stored = draftOf(saved)
  const draft: JourneyDraft = { ...stored, ...edits }
  const problems = journeyProblems(draft, bookingIds)

  /** The whole record is sent, so the edits go over the newest one: it must not turn on again what a colleague turned off. */
  async function withNewest(changes: Edits): Promise<JourneyDraft> {
    const newest = await beforeSending(window.kivo.clientJourney.getSettings()).catch((error: unknown) => {
      if (changes.enabled === false) return saved
      throw error
    })
    return { ...draftOf(newest ?? saved), ...changes }
  }

  const saving = useAction(
    async (changes: Edits) => {
      setRefusal(null)
      const { saveSettings } = window.kivo.clientJourney
      const draft = await withNewest(changes)
      let result = await saveSettings(draft)
      // Whoever got the inquiries has left. Off, nobody needs to get them.
      if (
        !result.ok &&
        result.code === 'INVALID_ASSIGNEE' &&
        !draft.enabled &&
        draft.assignee_sub === saved.assignee_sub
      )
        result = await saveSettings({ ...draft, assignee_sub: null })
      if (!result.ok) setRefusal(result)
      if (!result.ok && result.code === 'UNKNOWN') void reloadQueries(JOURNEY_KEY)
      return result
    },
    {
      failure: 'That didn’t save. Try again.',
      codes: { UNKNOWN: 'That may not have been saved. Try again.' },
      check: JOURNEY_KEY,
      inline: true,
      onDone: ({ settings }, sent) => {
        set(settings)
        setEdits((all) => editedSince(all, sent))
      },
    },
  )

  function save(changes: Edits) {
    setTried(true)
    if (Object.keys(journeyProblems({ ...stored, ...changes }, bookingIds)).length === 0) saving.run(changes)
  }

  function change(fields: Edits) {
    setEdits((all) => editedSince({ ...all, ...fields }, stored))
    setRefusal(null)
    saving.clear()
    if (fields.booking_form_id) setNeedsBooking(false)
  }

  const error = refusal?.error ?? saving.error
  const shows = (field: keyof JourneyDraft) => tried || saved.enabled || String(draft[field] ?? '').includes('{')
  return {
    draft,
    problems,
    change,
    busy: saving.busy,
    isDirty: Object.keys(edits).length > 0,
    /** What a field says now. */
    problemOf: (field: 'booking_form_id' | 'reply_subject' | 'reply_body'): string | undefined => {
      if (problems[field] && shows(field)) return problems[field]
      if (field !== 'booking_form_id') return undefined
      if (needsBooking) return 'Pick the booking page to send, then turn it on.'
      return refusal?.field === field ? refusal.error : undefined
    },
    error: refusal?.field ? null : error,
    save: () => save(edits),
    discard: () => {
      setEdits({})
      setTried(false)
      setRefusal(null)
      saving.clear()
    },
    setEnabled: (enabled: boolean) => {
      // Off needs no check, whatever became of the draft or the booking page: clients would go on getting its emails.
      if (!enabled) saving.run({ enabled })
      else if (!draft.booking_form_id) setNeedsBooking(true)
      else save({ ...edits, enabled })
    },
  }
}
