// The short name of a practice in the address of every form that it shares.
const RESERVED = ['admin', 'api', 'forms', 'auth', 'www', 'assets', 'static', 'embed', 'support']

/** "forms.example.com/f/willow", without the scheme */
export const formLink = (slug: string, formsUrl: string): string =>
  slug && `${formsUrl.replace(/^https?:\/\//, '').replace(/\/+$/, '')}/f/${slug}`

/** Applied to every keystroke, so a dash at the end stays: more may follow. */
export const normalizeFormLink = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-/, '')
    .slice(0, 50)

export const finishedSlug = (typed: string): string => typed.replace(/-+$/, '')

export function formLinkProblem(typed: string): string | null {
  const slug = finishedSlug(typed)
  if (slug.length < 3) return 'At least 3 letters or numbers.'
  if (!/^[a-z\d]+(-[a-z\d]+)*$/.test(slug)) return 'Use lowercase letters, numbers and dashes.'
  return RESERVED.includes(slug) ? 'That link is reserved. Try another.' : null
}

export function formLinkStep(
  current: string,
  typed: string,
  confirming: boolean,
): 'same' | 'invalid' | 'edit' | 'confirm' {
  const slug = finishedSlug(typed)
  if (!slug || slug === current) return 'same'
  if (formLinkProblem(typed)) return 'invalid'
  return confirming ? 'confirm' : 'edit'
}
