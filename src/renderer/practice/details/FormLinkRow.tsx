/*
 * Shows the practice's form link in a settings row and opens the dialog that changes it. The link
 * is read from the settings snapshot, and a finished change is written back into that snapshot, so
 * the row follows without state of its own.
 */
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import type { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import { formLink } from './formLink.ts'
import { FormLinkModal } from './FormLinkModal.tsx'

export function FormLinkRow({ snapshot }: { snapshot: ReturnType<typeof useSettingsSnapshot> }) {
  const saved = useSaved()
  // The dialog is mounted only while this is true, so it starts from the current slug each time it
  // opens.
  const [open, setOpen] = useState(false)
  // Empty both while the snapshot loads and when there is no slug. The button tells them apart: it
  // stays disabled until there is data.
  const slug = snapshot.data?.practice.practice_slug ?? ''
  return (
    <>
      <SettingsRow
        label="Form link"
        description={formLink(slug, kivoConfig.formsUrl) || '—'}
        control={
          <LinkButton label="Change the form link" disabled={!snapshot.data} onClick={() => setOpen(true)}>
            Change
          </LinkButton>
        }
      />
      {open && (
        <FormLinkModal
          current={slug}
          onClose={() => {
            setOpen(false)
            // A change that got no answer may have been made, and the old link would be dead.
            void snapshot.reload()
          }}
          onDone={(practice_slug) => {
            // Writes the answered slug over the old one and keeps the rest of the practice, so the
            // row is right without a reload.
            snapshot.set((current) => ({ ...current, practice: { ...current.practice, practice_slug } }))
            setOpen(false)
            saved()
          }}
        />
      )}
    </>
  )
}
