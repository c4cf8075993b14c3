// Turns the service's answers about a domain into what the screens see. Its records come from public DNS, which anybody
// can fill.
import {
  CONNECT_STATES,
  CONNECT_TEMPLATES,
  DNS_MISTAKES,
  DNS_PURPOSES,
  DNS_STATES,
  DOMAIN,
  DOMAIN_ID_PATTERN,
  DOMAIN_STATUSES,
  isDomainName,
  type ConnectTemplate,
  type ConnectUrlView,
  type DomainCheck,
  type DomainRecord,
} from '#shared/email/emailDomains.ts'
import { isRecordObject, listOf, oneOf, recordOf, textOf } from '#shared/values/read.ts'

const MAX_RECORDS = 12
const HOST_NAME_MAX = 60
const URL_MAX = 8192
const HOST_KEY = /^[a-z0-9_]{1,40}$/
/**
 * One label of 1 to 63 characters (1 + 61 + 1). An underscore may lead, as in _dmarc, but a hyphen
 * may stand at neither end.
 */
const RECORD_LABEL = '[a-z0-9_](?:[a-z0-9_-]{0,61}[a-z0-9])?'
/**
 * The lookahead caps the whole name at 253 characters, which the label pattern can't do by itself.
 */
const RECORD_NAME = new RegExp(`^(?=.{1,253}$)${RECORD_LABEL}(?:\\.${RECORD_LABEL})*$`)
const RECORD_VALUE = /^[ -~]{1,4096}$/
/** Also the marks that turn the reading direction. */
const UNSEEN = /[\p{Cc}\u2028-\u202e\u2066-\u2069]/gu

function plainName(value: unknown): string | null {
  // Unseen marks go before the trim and the length test, so a name made only of them counts as
  // empty. A name that is too long is dropped, not cut.
  const name = textOf(value).replaceAll(UNSEEN, '').trim()
  return name && name.length <= HOST_NAME_MAX ? name : null
}

function cleanHost(value: unknown): string | null {
  // Lower case matters, since connectUrlAllowed compares this host exactly.
  const host = textOf(value).trim().toLowerCase()
  return isDomainName(host) ? host : null
}

export function cleanClaim(body: unknown): { domain_id: string; domain: string } | null {
  const row = recordOf(body)
  // The domain is lowered here because cleanRecord compares lowered record names with it.
  const [domain_id, domain] = [textOf(row.domain_id), textOf(row.domain).toLowerCase()]
  return DOMAIN_ID_PATTERN.test(domain_id) && DOMAIN.test(domain) ? { domain_id, domain } : null
}

function cleanRecord(raw: unknown, domain: string): DomainRecord | null {
  const row = recordOf(raw)
  const [purpose, state] = [oneOf(DNS_PURPOSES, row.purpose), oneOf(DNS_STATES, row.state)]
  // Names may come in any case and with the closing dot of DNS: "Willow.example." becomes
  // willow.example.
  const name = textOf(row.name).toLowerCase().replace(/\.$/, '')
  const value = row.expected ?? null
  if (!purpose || !state || row.type !== 'TXT') return null
  // The dot before the domain is needed: _dmarc.willow.example passes, while notwillow.example
  // would pass without it.
  if (!RECORD_NAME.test(name) || (name !== domain && !name.endsWith(`.${domain}`))) return null
  // Null is allowed and means that no expected value was given; any other value must be printable
  // ASCII.
  if (value !== null && (typeof value !== 'string' || !RECORD_VALUE.test(value))) return null
  // What was found in DNS is passed on only as a yes or no, never as text.
  return {
    purpose,
    type: 'TXT',
    name,
    value,
    state,
    required: row.required === true,
    mistake: oneOf(DNS_MISTAKES, row.mistake),
    existing: listOf(row.found).length > 0,
  }
}

function attemptIn(value: unknown): DomainCheck['attempt'] {
  const row = recordOf(value)
  const [template, state] = [oneOf(CONNECT_TEMPLATES, row.template), oneOf(CONNECT_STATES, row.state)]
  return template && state ? { template, state, host_error: row.host_error === true } : null
}

/** The host of the sign-in page stays in the main process. */
export function cleanCheck(body: unknown): { view: DomainCheck; connectHost: string | null } | null {
  const check = recordOf(recordOf(body).check)
  const claim = cleanClaim(check)
  const status = oneOf(DOMAIN_STATUSES, check.status)
  if (!claim || !status) return null

  const dnsHost = recordOf(check.dns_host)
  const key = HOST_KEY.test(textOf(dnsHost.key)) ? textOf(dnsHost.key) : 'unknown'
  // Without an offer or a sound host this is null, and the view's connect_automatically follows
  // from it, so the two can't disagree.
  const connectHost = check.connect_automatically === true ? cleanHost(check.connect_host) : null

  // Readiness covers all records, also those that aren't shown.
  const records = listOf(check.records).filter(isRecordObject)
  const required = records.filter((row) => row.required === true)
  const found = required.filter(({ state }) => state === 'found').length
  // Being ready takes both the service's word and our own count. Without the test for more than
  // zero, an empty list would pass, as 0 equals 0.
  const view = {
    ...claim,
    status,
    ready: check.ready === true && required.length > 0 && found === required.length,
    host: { key, name: key === 'unknown' ? null : plainName(dnsHost.name) },
    connect_automatically: connectHost !== null,
    found,
    required: required.length,
    attempt: attemptIn(check.connect_attempt),
    records: records.slice(0, MAX_RECORDS).flatMap((row) => cleanRecord(row, claim.domain) ?? []),
  }
  return { view, connectHost }
}

export function cleanConnectUrl(
  body: unknown,
  template: ConnectTemplate,
): { url: string; view: ConnectUrlView } | null {
  const { url, expires_at, dmarc_starter_available } = recordOf(body)
  const expiry = Date.parse(textOf(expires_at))
  // Tests the form only; whether the link may open is decided by connectUrlAllowed. An unreadable
  // date must leave here, since toISOString would throw on it.
  if (typeof url !== 'string' || url.length > URL_MAX || Number.isNaN(expiry)) return null
  const view = {
    template,
    expires_at: new Date(expiry).toISOString(),
    dmarc_starter_available: dmarc_starter_available === true,
  }
  // The link stays apart from the view, so that a caller can pass on the view alone.
  return { url, view }
}

/** Whether the link leads over https to exactly this host. */
export function connectUrlAllowed(url: string, connectHost: string | null): boolean {
  const host = cleanHost(connectHost)
  // The raw text is tested before parsing, because the URL parser drops tabs and line breaks and
  // reads a backslash as a slash, which would hide them from the tests below.
  if (!host || url.length > URL_MAX || /[\s\p{Cc}\\]/u.test(url) || !URL.canParse(url)) return false
  const { protocol, username, password, port, hostname } = new URL(url)
  // The parser leaves out the default port, so :443 passes and :8443 doesn't. The host must be
  // equal, so its subdomains are refused too.
  return protocol === 'https:' && !username && !password && !port && hostname.toLowerCase() === host
}
