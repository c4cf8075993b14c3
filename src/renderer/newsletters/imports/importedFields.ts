import type { ImportedDesign, ImportField } from '#shared/newsletters/designImports.ts'
import { capitalize } from '#shared/values/words.ts'

export const imagesOf = ({ fields }: ImportedDesign): ImportField[] => fields.filter(({ kind }) => kind === 'image')
export const wordsOf = ({ fields }: ImportedDesign): ImportField[] => fields.filter(({ kind }) => kind !== 'image')

/** The words of each area: the newsletter's own, else those of the design. */
export const fieldValues = (fields: readonly ImportField[], stored: Readonly<Record<string, string>>) =>
  Object.fromEntries(
    fields.map(({ name, default: words }) => [name, Object.hasOwn(stored, name) ? (stored[name] ?? words) : words]),
  )

/** "intro_text" becomes "Intro text". */
export const fieldLabel = (name: string): string => capitalize(name.replace(/[_-]+/g, ' ').trim()) || name
