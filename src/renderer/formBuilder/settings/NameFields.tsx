/*
 * Edits the wording around a form in two ways. Name, title and intro pass a copy of the document
 * to onDoc on each change, so the parent owns those values. The line above the hosted form belongs
 * to the stored form row instead: it waits as a local draft until its button sends it through
 * useFormRecord.
 */
import { useState } from 'react'

import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import type { FormRow } from '#shared/forms/forms.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { TextField } from '#ui/panel/PanelFields.tsx'

import { useFormRecord } from './useFormRecord.ts'

interface NameFieldsProps {
  form: FormRow
  doc: BuilderDocument
  onDoc: (doc: BuilderDocument) => void
  onServerChange: () => Promise<void>
}

export function NameFields({ form, doc, onDoc, onServerChange }: NameFieldsProps) {
  return (
    <>
      <TextField
        label="Name in Kivo"
        hint="Only your practice sees it."
        error={!doc.name.trim() && 'Give the form a name.'}
        maxLength={200}
        value={doc.name}
        onChange={(name) => onDoc({ ...doc, name })}
      />
      <TextField
        label="Title for clients"
        maxLength={240}
        value={doc.title}
        onChange={(title) => onDoc({ ...doc, title })}
      />
      <TextField
        label="Intro"
        maxLength={4000}
        lines={[2, 8]}
        value={doc.intro}
        onChange={(intro) => onDoc({ ...doc, intro })}
      />
      <HeaderText key={form.hosted_header_text} form={form} onServerChange={onServerChange} />
    </>
  )
}

function HeaderText({ form, onServerChange }: Pick<NameFieldsProps, 'form' | 'onServerChange'>) {
  const stored = form.hosted_header_text ?? ''
  // Seeded on mount only. NameFields keys this component by hosted_header_text, so a newly stored
  // line mounts it again and replaces the draft.
  const [text, setText] = useState(stored)
  const record = useFormRecord(form, onServerChange)
  // Spaces alone are no change: with nothing stored, "  " trims to '' and no button appears.
  // Clearing a stored line sends null and leaves show_hosted_header as it is, while a text also
  // turns it on.
  const next = text.trim()
  return (
    <>
      <TextField
        label="Line at the top of the form’s link"
        hint="Optional. It changes as soon as you save it."
        maxLength={240}
        value={text}
        onChange={setText}
      />
      {next !== stored && (
        <ActionButton
          busy={record.busy}
          onClick={() =>
            record.run({ hosted_header_text: next || null, ...(next && { show_hosted_header: true }) }, 'Saved')
          }
        >
          {record.busy ? 'Saving…' : 'Save line'}
        </ActionButton>
      )}
    </>
  )
}
