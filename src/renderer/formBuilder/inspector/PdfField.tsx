/*
 * Uploads a PDF for a document element and sets whether the client has to accept it. An upload can
 * end well after the click, so its result goes through onChange, which works on the spec of that
 * moment; the switch takes effect at once and patches the spec of this render.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import { updateElement } from '#renderer/formspec/edit/elements.ts'
import type { ElementOf, FormSpec } from '#shared/formspec/formSpec.ts'
import { Labelled } from '#ui/Field.tsx'
import { FileIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SwitchField } from '#ui/panel/PanelFields.tsx'

import { patcherOf, type ElementEditorProps } from './editorProps.ts'

interface PdfFieldProps extends ElementEditorProps<ElementOf<'pdf_document'>> {
  /** Changes the form as it stands when the upload ends. */
  onChange: (change: (spec: FormSpec) => FormSpec) => void
}

/** Mounted anew for each element. */
export function PdfField({ onChange, ...props }: PdfFieldProps) {
  const { el } = props
  // pickPdf takes no id, but run is given one so that onDone gets it back and fills the element
  // the upload was started for.
  const upload = useAction((_id: string) => window.kivo.forms.pickPdf(), {
    failure: 'The PDF didn’t upload. Try again.',
    onDone(pdf, id) {
      // Without a PDF in the result, the element keeps the file it had.
      if (pdf) onChange((spec) => updateElement(spec, id, pdf))
    },
  })
  // Acceptance counts as on unless it is exactly false, so an element where it was never set shows
  // the switch on. The link is disabled while an upload runs, so a second can't be started from it
  // meanwhile.
  return (
    <Labelled label="PDF">
      <p className="kivo-inspector__line">
        <FileIcon size={16} />
        <span>{el.file_name || 'No PDF chosen yet'}</span>
      </p>
      <LinkButton disabled={upload.busy} onClick={() => upload.run(el.id)}>
        {upload.busy ? 'Uploading…' : el.file_name ? 'Choose another PDF' : 'Choose a PDF'}
      </LinkButton>
      <SwitchField
        label="Client must accept it"
        checked={el.require_acknowledgment !== false}
        onChange={(on) => patcherOf(props)({ require_acknowledgment: on })}
      />
    </Labelled>
  )
}
