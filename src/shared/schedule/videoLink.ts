export const VIDEO_LINK_MAX = 500
/** What a form's booking step accepts. */
export const FORM_VIDEO_LINK = /^https:\/\/[^\s/@:.]+(?:\.[^\s/@:.]+)+(?::\d+)?(?:[/?#]\S*)?$/i

const SCHEME = /^[a-z][a-z\d+.-]*:/i
const HTTPS = /^https:\/\//i
const NOT_A_LINK = 'Paste the full link from your video tool.'

/** The form in which a typed link is stored; null for an empty field. */
export function normalizeVideoLink(input: string): string | null {
  const text = input.trim()
  if (!text) return null
  return SCHEME.test(text) ? text : `https://${text}`
}

/** Null for an acceptable link and for an empty field. */
export function videoLinkInputProblem(input: string): string | null {
  const link = normalizeVideoLink(input)
  if (!link) return null
  if (link.length > VIDEO_LINK_MAX) return 'That link is too long.'
  if (/\s/.test(link)) return 'A link can’t contain spaces.'
  if (!HTTPS.test(link)) return 'Use an https:// link.'
  if (!URL.canParse(link)) return NOT_A_LINK
  const { username, password, hostname } = new URL(link)
  if (username || password) return 'Remove the user name or password from the link.'
  return /^[^.].*\..*[^.]$/.test(hostname) ? null : NOT_A_LINK
}

/** A link from the service, if the screens may show, copy and open it. */
export const safeVideoLink = (link: unknown): string | null =>
  typeof link === 'string' && HTTPS.test(link) && videoLinkInputProblem(link) === null ? link : null

/** Without "https://" wherever normalising gives the same link back. */
export function videoLinkLabel(link: string | null | undefined): string {
  const short = link?.replace(HTTPS, '') ?? ''
  return !link || normalizeVideoLink(short) === link ? short : link
}
