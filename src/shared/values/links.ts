// Which URLs may be opened, shown or previewed. Both processes use these rules.

/** One part of a domain name, for patterns. */
export const DOMAIN_LABEL = '[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?'

export interface LinkPreviewCard {
  /** The page's address after redirects. */
  url: string
  host: string
  title: string | null
  description: string | null
  siteName: string | null
  /** A data URL. */
  image: string | null
  /** The host of the link as written, when a redirect led elsewhere. */
  via: string | null
}

interface LinkRule {
  /** Also allows plain http. */
  http?: boolean
  /** The host needs a dot, so it isn't a name on the local network. */
  dotted?: boolean
}

/** The address when it is a whole web address that hides no login in front of its host, else null. */
export function webLink(raw: unknown, { http = false, dotted = false }: LinkRule = {}): URL | null {
  if (typeof raw !== 'string' || !URL.canParse(raw)) return null
  const url = new URL(raw)
  const known = url.protocol === 'https:' || (http && url.protocol === 'http:')
  const plain = !url.username && !url.password
  return known && plain && url.hostname && (!dotted || url.hostname.includes('.')) ? url : null
}

/** Where a button or a client's page may lead. */
export function safeActionHref(raw: unknown): string | null {
  return webLink(raw)?.href ?? null
}

/** A link in text that a person formats. */
export function safeHref(raw: string | null | undefined): string | null {
  const text = raw?.trim() ?? ''
  if (/^mailto:[^\s<>"]+@[^\s<>"]+$/i.test(text)) return text
  return webLink(text, { http: true })?.href ?? null
}

export function openableUrl(raw: unknown): boolean {
  return webLink(raw, { http: true }) !== null
}

/** The host as people name it. */
export function shownHost(raw: string): string {
  return URL.canParse(raw) ? new URL(raw).hostname.toLowerCase().replace(/^www\./, '') : ''
}

/** The service's own domain and all under it. */
export function isKivoHost(host: string, domain: string): boolean {
  const name = host.toLowerCase().replace(/\.$/, '')
  return name === domain || name.endsWith(`.${domain}`)
}

const LOCAL_HOST = /(^|\.)localhost$|\.(local|internal|lan)$|^[\d.]+$|:|^\[/

/** Whether the address leads to a public site, so that its page may be looked up. */
function previewableUrl(raw: unknown): boolean {
  const url = webLink(raw, { dotted: true })
  return url !== null && !url.port && !LOCAL_HOST.test(url.hostname.toLowerCase())
}

const SECRET_PARAM =
  /^(token|code|key|sig|signature|auth|session|otp|password|pwd|reset|magic|invite|jwt|access_token|id_token|x-(amz|goog)-.*)$/i
const SECRET_PATH = /(^|[/_.-])(reset|verify|confirm|unsubscribe|login|signin|sign-in|magic|activate)([/_.-]|$)/i

/** Opening such a link could sign someone in or use up what it is good for once. */
export function looksSecret(raw: string): boolean {
  if (!URL.canParse(raw)) return true
  const { searchParams, pathname } = new URL(raw)
  return [...searchParams.keys()].some((name) => SECRET_PARAM.test(name)) || SECRET_PATH.test(pathname)
}

export function fetchAllowed(raw: unknown, domain: string): boolean {
  if (typeof raw !== 'string' || !previewableUrl(raw)) return false
  return !isKivoHost(new URL(raw).hostname, domain) && !looksSecret(raw)
}
