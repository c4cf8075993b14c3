/*
 * Shows one template in a drawer, drawn as the form it would become. The drawer is open while a
 * template is passed in, and its words come from the last one passed. Preview loads the template's
 * specs and waits for the frame's document; once both are there, an effect renders the form into
 * that document's body.
 */
import './templatePreview.css'
import { Button } from 'antd'
import { useEffect, useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { FormFrame } from '#renderer/formspec/FormFrame.tsx'
import { baseCss } from '#renderer/formspec/look/styleSheets.ts'
import { renderForm } from '#renderer/formspec/page/renderForm.ts'
import type { TemplateSummary } from '#shared/forms/formTemplates.ts'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'

import { TEMPLATES_COPY as COPY } from './templatesCopy.ts'

/**
 * The margin and padding apply inside the frame's own document.
 */
const CSS = [baseCss, 'body { margin: 0; padding: 16px }']

export interface TemplatePreviewProps {
  template: TemplateSummary | null
  practiceName: string
  canCreate: boolean
  busy: boolean
  onClose: () => void
  onUse: (id: string) => void
}

export function TemplatePreview({ template, practiceName, canCreate, busy, onClose, onUse }: TemplatePreviewProps) {
  // Keeps the drawer's words while it slides out.
  const [latest, setLatest] = useState(template)
  // Setting state during render makes React start over before it paints, so the old title isn't
  // seen under a new template. The comparison ends the loop, and null is skipped so that closing
  // keeps the last words.
  if (template && template !== latest) setLatest(template)

  const useButton = canCreate && latest && (
    <Button type="primary" loading={busy} onClick={() => onUse(latest.id)}>
      {COPY.use}
    </Button>
  )
  return (
    <DrawerPanel
      open={template !== null}
      title={latest?.name}
      width={720}
      className="kivo-template-preview"
      onClose={onClose}
      footerActions={useButton}
    >
      {latest?.description && <p className="kivo-template-preview__text">{latest.description}</p>}
      {template && <Preview key={template.id} template={template} practiceName={practiceName} />}
    </DrawerPanel>
  )
}

function Preview({ template: { id, name }, practiceName }: { template: TemplateSummary; practiceName: string }) {
  // Held as state and not as a ref, because the effect below has to run again when the frame hands
  // its document over.
  const [document, setDocument] = useState<Document | null>(null)
  // The practice name is in the key because the answer is asked for with it.
  const { data, loading } = useLoad({
    key: ['formTemplates', id, practiceName],
    load: () => window.kivo.formsTemplates.get(id, practiceName),
  })
  // Data and document may arrive in either order, so the effect waits for both. What renderForm
  // returns is the cleanup, run before a new drawing and on unmount.
  useEffect(() => {
    if (!data || !document) return undefined
    return renderForm(document.body, {
      formSpec: data.form_spec,
      themeSpec: data.theme_spec,
      mode: 'preview',
      showKivoBranding: false,
      consentPracticeName: practiceName,
    })
  }, [data, document, practiceName])

  // The frame is mounted even while hidden: it supplies the document the effect waits for, so
  // mounting it only after the data would delay the drawing.
  return (
    <>
      {loading && <p role="status">{COPY.previewLoading}</p>}
      {!loading && !data && <p role="alert">{COPY.previewMissing}</p>}
      <FormFrame
        className="kivo-template-preview__form"
        title={name}
        css={CSS}
        hidden={!data}
        onDocument={setDocument}
      />
    </>
  )
}
