/*
 * Shows the practice's type in a settings row: a select for those who may edit, plain text for
 * others. The stored type is read from the load passed in as `from`. A pick is held in local state
 * while it is being saved, and `onDone` then writes it into that same load, so the row and
 * whatever else reads the load agree without another fetch.
 */
import { Select } from 'antd'
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { specialtyOf, SPECIALTY_LABELS, type BusinessDetails } from '#shared/practice/businessDetails.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { practiceTypeLabel, practiceTypeOptions } from './identityWords.ts'

const NOT_LISTED = 'Choose a practice type from the list.'
const ADMINS_ONLY = 'Only the practice owner or an admin can change the practice type.'
/**
 * The spread comes last, so a code that `MAYBE_SAVED` also lists takes its words from there.
 */
const SAVE_WORDS = {
  failure: 'The practice type couldn’t be saved. Try again.',
  codes: {
    INVALID_SPECIALTY: NOT_LISTED,
    422: NOT_LISTED,
    403: ADMINS_ONLY,
    ...MAYBE_SAVED,
  },
}

interface PracticeTypeRowProps {
  from: Load<BusinessDetails>
  editable: boolean
}

export function PracticeTypeRow({ from, editable }: PracticeTypeRowProps) {
  const saved = useSaved()
  const stored = from.data?.specialty ?? ''
  const save = useAction((specialty: string) => window.kivo.lines.saveBusinessInfo({ specialty }), {
    ...SAVE_WORDS,
    check: from.reload,
    inline: true,
    onDone: (_nothing, specialty) => {
      from.set((current) => ({ ...current, specialty }))
      saved()
    },
  })
  const [choice, setChoice] = useState<string | null>(null)
  // A pick under way hides the stored type. With neither, this is '', which the select receives as
  // null, because antd shows its placeholder for null but not for an empty string.
  const shown = choice ?? stored
  const specialty = specialtyOf(shown)
  const hint = specialty ? SPECIALTY_LABELS[specialty].subtitle : 'Sets the wording Kivo registers for texting.'

  // The pick is set before the save so that it shows at once. Clearing it afterwards hands the row
  // back to `stored`, which is the new type if `onDone` wrote it and the old one if the save
  // failed.
  async function choose(next: string) {
    if (next === stored) return
    setChoice(next)
    await save.attempt(next)
    setChoice(null)
  }

  const readOnly = from.loading ? '…' : practiceTypeLabel(stored) || 'Not set'
  return (
    <SettingsRow
      label="Practice type"
      description={
        <>
          {hint}
          <ErrorLine>{save.error}</ErrorLine>
        </>
      }
      value={!editable && (from.failed ? 'Couldn’t load' : readOnly)}
      control={
        editable && (
          <Select
            className="kivo-practice-details__select"
            aria-label="Practice type"
            placeholder="Choose a type"
            disabled={!from.data || save.busy}
            options={practiceTypeOptions(stored)}
            value={shown || null}
            onChange={(next: string) => void choose(next)}
          />
        )
      }
    />
  )
}
