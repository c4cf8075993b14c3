/*
 * Turns a template's source into a form that looks like a printed document. buildTemplate()
 * assembles the whole entry first; the result is then copied, with the notices filtered out and
 * parts of the theme replaced.
 */
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'

import { buildTemplate, type CatalogueEntry, type TemplateSource } from './buildTemplate.ts'

const disclaimerIds = new Set([
  'disclaimer_secure_delivery',
  'disclaimer_privacy_notice',
  'disclaimer_not_emergency',
  'legal_intake_privacy',
  'legal_intake_confidentiality',
])

const withDocumentTheme = (theme: ThemeSpec): ThemeSpec => ({
  ...theme,
  accent_color: '#1E3A5F',
  button: { style: 'solid', color: '#1E3A5F', text_color: '#FFFFFF' },
  shape: { radius: 8, input_radius: 8, button_radius: 8 },
  inputs: { input_border_color: '#CBD5E1', input_border_width: 1 },
  layout: { ...theme.layout, desktop_max_width: 700 },
})

/** A template that reads like a printed document: darker, and without the standard notices. */
export function buildDocument(source: Omit<TemplateSource, 'mode'>, version = 1): CatalogueEntry {
  // The source is spread last, so its own submittingLabel wins over this one.
  const entry = buildTemplate({ mode: 'secure_intake', submittingLabel: 'Submitting…', ...source })
  // Notices are matched by id, so one whose id isn't in the set stays in the form.
  const elements = entry.form_spec.elements.filter(({ id }) => !disclaimerIds.has(id))
  return {
    ...entry,
    version,
    form_spec: { ...entry.form_spec, elements },
    theme_spec: withDocumentTheme(entry.theme_spec),
  }
}
