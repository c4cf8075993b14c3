import { Input } from 'antd'
import { useState } from 'react'

import { useAction } from '#renderer/data/useAction.ts'
import { NEW_FORM_MODE, starterSpec } from '#renderer/formspec/edit/builderDocument.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { createErrorText } from './createErrorText.ts'

interface NewFormDialogProps {
  onClose: () => void
  onCreated: (formId: string) => void
  onTemplates: () => void
}

async function makeForm(name: string) {
  const { spec, theme } = starterSpec(name)
  const template = { kind: 'standard', id: 'kivo_blank', version: 1 } as const
  try {
    return await window.kivo.forms.create({ name, mode: NEW_FORM_MODE, form_spec: spec, theme_spec: theme, template })
  } catch (error) {
    throw new Error(createErrorText(error), { cause: error })
  }
}

export function NewFormDialog({ onClose, onCreated, onTemplates }: NewFormDialogProps) {
  const [name, setName] = useState('')
  const [tried, setTried] = useState(false)
  const create = useAction(makeForm, { inline: true, onDone: ({ form_id }) => onCreated(form_id) })
  const isMissing = tried && !name.trim()

  function submit() {
    setTried(true)
    if (name.trim()) create.run(name.trim())
  }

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
