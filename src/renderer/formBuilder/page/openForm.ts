import { countChanges, type BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { elementOf, mapElements } from '#renderer/formspec/edit/elements.ts'
import type { FormConfig, FormDraft, FormRow } from '#shared/forms/forms.ts'
import { buildEmptyForm, completeFormSpec } from '#shared/formspec/formDefaults.ts'
import type { FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'
import { isSubscribeElement, withCurrentSubscribeShape } from '#shared/formspec/subscribe.ts'
import { isRecordObject } from '#shared/values/read.ts'

export interface OpenedForm {
  formId: string
  /** What clients get, as far as the service has it. */
  published: BuilderDocument
  /** The draft on this computer, or the published form. */
  start: BuilderDocument
  hasDraft: boolean
  /** The published version that the start began from, 0 if there was none. */
  version: number | undefined
}

export const GONE = 'This form was deleted, or you can’t open it.'

const completeSpec = (stored: unknown, { name, mode }: FormRow): FormSpec =>
  mapElements(completeFormSpec(stored, { kind: mode, name }), (element) =>
    isSubscribeElement(element) ? withCurrentSubscribeShape(element) : element,
  )

/** Forms from the catalogue bring their title as an element; a second one above it would only repeat it. */
const titleOf = ({ public_title, name }: FormRow, spec: FormSpec) =>
  public_title ?? (elementOf(spec, 'form_title') ? '' : name)

export function openedForm(row: FormRow, config: FormConfig | null, draft: FormDraft | null): OpenedForm {
  const spec = completeSpec(config?.form_spec, row)
  const published: BuilderDocument = {
    spec,
    theme: isRecordObject(config?.theme_spec) ? (config.theme_spec as ThemeSpec) : buildEmptyForm(row.mode).theme,
    name: row.name,
    title: titleOf(row, spec),
    intro: row.public_description ?? '',
  }
  const version = config?.config_version ?? 0
  const stored = draft && {
    spec: completeSpec(draft.form_spec, row),
    theme: draft.theme_spec as ThemeSpec,
    name: draft.name || row.name,
    title: draft.public_title,
    intro: draft.public_description,
  }
  const differs = stored && countChanges(published, stored) > 0
  return {
    formId: row.form_id,
    published,
    start: differs ? stored : published,
    hasDraft: draft !== null,
    version: differs ? draft.config_version : version,
  }
}
