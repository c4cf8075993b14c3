import { ONE_LINE } from '#shared/email/email.ts'

/** In characters as people count them. */
export const TEMPLATE_NAME_MAX = 60

export const cleanTemplateName = (name: string): string => name.trim().replace(/ {2,}/g, ' ')

/** Why a template can't have this name. */
export function templateNameProblem(name: string): string | null {
  const cleaned = cleanTemplateName(name)
  if (!cleaned) return 'Give the template a name.'
  if (Array.from(cleaned).length > TEMPLATE_NAME_MAX) return 'Keep the name to 60 characters or fewer.'
  return ONE_LINE.test(name) ? null : 'The name has a character that can’t be used.'
}
