/*
 * Asks for a new name and stores it for one template. Typing updates the name and its problem on
 * each render, but Save is what makes a problem visible and what sends a name without one. The
 * cleaned name goes out, not the typed text.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { NewsletterTemplate } from '#shared/newsletters/newsletters.ts'
import { cleanTemplateName, templateNameProblem } from '#shared/newsletters/templateName.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { TemplateNameField } from './TemplateNameField.tsx'
import { reloadTemplates, templateNameClash } from './useTemplates.ts'

interface RenameTemplateDialogProps {
  template: NewsletterTemplate
  templates: readonly NewsletterTemplate[]
  onClose: () => void
  onRenamed: () => void
}

export function RenameTemplateDialog({ template, templates, onClose, onRenamed }: RenameTemplateDialogProps) {
  const { id, version } = template
  const [name, setName] = useState(template.name)
  const [tried, setTried] = useState(false)
  // A clash is looked for only if the name itself is fine, so one message shows at a time.
  const problem =
    templateNameProblem(name) ?? (templateNameClash(templates, name, id) ? 'Another template has this name.' : null)
  const renaming = useAction(
    async () => {
      const answer = await window.kivo.newsletters.renameTemplate(id, version, cleanTemplateName(name))
      // Not awaited, so the dialog doesn't wait for the list. It runs for a refused rename too.
      void reloadTemplates()
      return answer
    },
    { check: null, inline: true, failure: 'That didn’t work. Try again.', onDone: onRenamed },
  )

  function save() {
    setTried(true)
    if (!problem) renaming.run()
  }

  return (
    <Dialog
      title="Rename template"
      busy={renaming.busy}
      action={{ label: 'Save', busyLabel: 'Saving…', onClick: save }}
      onClose={onClose}
    >
      <TemplateNameField
        name={name}
        error={(tried && problem) || renaming.error}
        onChange={(next) => {
          setName(next)
          // An earlier failure was about the old name.
          renaming.clear()
        }}
      />
    </Dialog>
  )
}
