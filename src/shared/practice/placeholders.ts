const PLACEHOLDER = /\{([^{}\s]*)\}/g

/** Each placeholder once, braces included, in the order in which they first appear. */
export const placeholdersIn = (text: string): string[] => [...new Set(text.match(PLACEHOLDER))]

/** Fills in one pass and by function, since a value may itself hold braces or "$&". Unknown placeholders stay. */
export function fillPlaceholders(text: string, values: Readonly<Record<string, string>>): string {
  return text.replace(PLACEHOLDER, (whole, name: string) =>
    Object.hasOwn(values, name) ? (values[name] ?? '') : whole,
  )
}

export const removePlaceholders = (text: string): string => text.replace(PLACEHOLDER, '')
