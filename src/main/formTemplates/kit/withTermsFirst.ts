import type { CatalogueEntry } from './buildTemplate.ts'

const HEADER = new Set(['form_title', 'form_subtitle'])

/** Puts the standard legal paragraphs above the questions, so that nobody signs before reading them. */
export function withTermsFirst(entry: CatalogueEntry): CatalogueEntry {
  const { elements } = entry.form_spec
  const placeOf = ({ id }: { id: string }) => (HEADER.has(id) ? 0 : id.startsWith('legal_') ? 1 : 2)
  const ordered = elements.toSorted((a, b) => placeOf(a) - placeOf(b))
  return { ...entry, form_spec: { ...entry.form_spec, elements: ordered } }
}
