/*
 * Decides whether an address from the screens is opened at once, confirmed by the user first, or
 * blocked. Form is checked before the host: length, scheme, credentials and port can each block.
 * What remains is https, and it opens directly if the host is known from the configuration or the
 * lists; other hosts need a confirmation.
 */
import type { KivoConfig } from '#shared/account/kivoConfig.ts'
import { isKivoHost } from '#shared/values/links.ts'

const LONGEST = 8192

/**
 * Matched as whole host names, so a subdomain of an entry is not covered.
 */
const PARTNER_HOSTS = new Set([
  'checkout.stripe.com',
  'buy.stripe.com',
  'invoice.stripe.com',
  'pay.stripe.com',
  'connect.stripe.com',
  'dashboard.stripe.com',
  'billing.stripe.com',
  'accounts.google.com',
  'login.microsoftonline.com',
  'login.live.com',
  'docs.google.com',
])

// Hosts that the number porting guides link to.
const CARRIER_HELP_HOSTS = new Set([
  'support.google.com',
  'knowledge.workspace.google.com',
  'www.att.com',
  'www.business.att.com',
  'www.verizon.com',
  'www.t-mobile.com',
  'support.ringcentral.com',
  'support.grasshopper.com',
  'businesssupport.vonage.com',
  'help.sprucehealth.com',
  'www.centurylink.com',
])

/**
 * The host is null for mail and phone links, which have none. A confirmation has a host to show to
 * the user.
 */
export type LinkDecision =
  /** `url` is the checked address, normalised as a browser would. */
  | { action: 'open'; host: string | null; url: string }
  | { action: 'confirm'; host: string; url: string }
  | { action: 'block'; reason: 'not_a_url' | 'scheme' | 'credentials' | 'port' | 'no_host' }

export function decideExternalUrl(
  raw: unknown,
  config: KivoConfig,
  { allowAppSchemes = false }: { allowAppSchemes?: boolean } = {},
): LinkDecision {
  if (typeof raw !== 'string' || raw.length > LONGEST || !URL.canParse(raw)) {
    return { action: 'block', reason: 'not_a_url' }
  }
  const { protocol, username, password, port, hostname: host, pathname, href: url } = new URL(raw)
  if (allowAppSchemes && (protocol === 'mailto:' || protocol === 'tel:')) return { action: 'open', host: null, url }
  // The build itself names the sign-in portal and the forms host, which during development have a port and no TLS.
  const isNamed = url.split('?')[0] === config.authPortalUrl || url.startsWith(`${config.formsUrl.replace(/\/$/, '')}/`)
  // This must come before the scheme and port checks, which would block a development address. The
  // portal has to match exactly apart from its query, whereas the forms address admits anything
  // below it; the added slash stops "/forms-old" from matching "/forms".
  if (allowAppSchemes && /^https?:$/.test(protocol) && isNamed) return { action: 'open', host, url }
  if (protocol !== 'https:') return { action: 'block', reason: 'scheme' }
  if (username || password) return { action: 'block', reason: 'credentials' }
  // URL drops the default port, so an explicit :443 still passes.
  if (port) return { action: 'block', reason: 'port' }
  if (!host) return { action: 'block', reason: 'no_host' }

  // Being on the storage host is not enough: the path must also lie in one of the build's own
  // buckets.
  const known =
    isOwnHost(host, config) ||
    PARTNER_HOSTS.has(host) ||
    CARRIER_HELP_HOSTS.has(host) ||
    (host === hostOf(config.storageUrl) && kivoBucketPrefixes(config).some((prefix) => pathname.startsWith(prefix)))
  return { action: known ? 'open' : 'confirm', host, url }
}

function isOwnHost(host: string, config: KivoConfig): boolean {
  return isKivoHost(host, config.domain) || hostConfigHosts(config).includes(host)
}

/**
 * Null for an unset or malformed address. It matches nothing, because the checked host is a
 * non-empty string by then.
 */
const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).hostname : null)

function hostConfigHosts({ authPortalUrl, apiUrl, brokerUrl, formsUrl }: KivoConfig): (string | null)[] {
  return [authPortalUrl, apiUrl, brokerUrl, formsUrl].map(hostOf)
}

/** Others keep files with the same storage provider: there, only our own folders are known. */
function kivoBucketPrefixes({ updatesUrl, templatesUrl, storageUrl }: KivoConfig): string[] {
  // Takes the first path segment as the bucket: a configured path /files/updates yields "/files/".
  // The closing slash keeps "/files-other/" out. An address on another host, without https or
  // without a bucket adds no prefix.
  return [updatesUrl, templatesUrl].flatMap((configured) => {
    if (!URL.canParse(configured)) return []
    const { protocol, hostname, pathname } = new URL(configured)
    const [, bucket] = pathname.split('/')
    return protocol === 'https:' && hostname === hostOf(storageUrl) && bucket ? [`/${bucket}/`] : []
  })
}
