/*
 * Asks for a name and creates a blank form with it, or leads to the templates instead. The dialog
 * keeps just the typed name and whether a submit was tried; useCreateForm does the saving and gets
 * onCreated.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { NEW_FORM_MODE, starterSpec } from '#renderer/formspec/edit/builderDocument.ts'
import { useCreateForm } from '#renderer/formspec/useCreateForm.ts'
import type { NewForm } from '#shared/forms/forms.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

interface NewFormDialogProps {
  onClose: () => void
  onCreated: (formId: string) => void
  onTemplates: () => void
}

/**
 * Takes a name that is already trimmed, and uses it for the starter document as well as for the
 * form itself.
 */
function blankForm(name: string): NewForm {
  const { spec, theme } = starterSpec(name)
  const template = { kind: 'standard', id: 'kivo_blank', version: 1 } as const
  return { name, mode: NEW_FORM_MODE, form_spec: spec, theme_spec: theme, template }
}

export function NewFormDialog({ onClose, onCreated, onTemplates }: NewFormDialogProps) {
  const [name, setName] = useState('')
  // Set on the first submit, so the missing name isn't pointed out before the user has tried.
  const [tried, setTried] = useState(false)
  const create = useCreateForm(onCreated)
  const isMissing = tried && !name.trim()

  // Checks the name again because isMissing belongs to the current render and doesn't know of
  // setTried yet.
  function submit() {
    setTried(true)
    if (name.trim()) create.run(blankForm(name.trim()))
  }

  // While the name is missing, an earlier saving error is hidden so that two messages don't
  // compete.
  return (
    <Dialog
      title="New form"
      onClose={onClose}
      busy={create.busy}
      error={!isMissing && create.error}
      action={{ label: 'Make form', onClick: submit }}
    >
      <Field
        label="Name"
        hint="Every form is encrypted and covered by your BAA."
        error={isMissing && 'Give the form a name.'}
        announce
      >
        {(control) => (
          <Input
            {...control}
            autoFocus
            maxLength={200}
            placeholder="e.g. Contact us"
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
        )}
      </Field>
      <p className="kivo-my-forms__templates">
        <LinkButton disabled={create.busy} onClick={onTemplates}>
          Or pick from Templates
        </LinkButton>
      </p>
    </Dialog>
  )
}
