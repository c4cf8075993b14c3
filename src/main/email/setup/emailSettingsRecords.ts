// What the service tells of the practice's e-mail, field by field: a field that fails its check gets a safe value.
import { DOMAIN, DOMAIN_ID_PATTERN } from '#shared/email/emailDomains.ts'
import {
  EMAIL_DOMAIN_SETTINGS,
  EMAIL_STATUSES,
  LOCAL_PART_RE,
  type EmailDomainSummary,
  type EmailSettings,
  type EmailSetupDone,
  type EmailTerms,
  type EmailUsage,
} from '#shared/email/emailSettings.ts'
import { webLink } from '#shared/values/links.ts'
import { booleanOrNull, countOrNull, isRecordObject, matching, oneOf, recordOf, textOf } from '#shared/values/read.ts'

const ADDRESS = /^(?=[^@]{1,64}@)[a-z0-9](?:[a-z0-9._-]*[a-z0-9])?@[a-z0-9.-]{3,253}$/
/**
 * Checks the form and not the calendar: a month of 13 passes. The time and the zone can be left
 * out.
 */
const DATE = /^\d{4}-\d{2}-\d{2}(?:T[\d:.]+)?(?:Z|[+-]\d{2}:?\d{2})?$/
const SHOWN_NAME = /^[^\p{Cc}\u2028\u2029]{1,200}$/u
const VERSION = /^[A-Za-z0-9.-]{1,16}$/
const URL_MAX = 500

const addressOf = (value: unknown): string | null => matching(textOf(value).toLowerCase(), ADDRESS)

/**
 * Three of the service's stages are shown as the one status `checking`. A status in neither list
 * gives null, and `domainFrom` then drops the whole domain.
 */
function statusOf(value: unknown): EmailDomainSummary['status'] | null {
  const beingChecked = oneOf(['claimed', 'bound', 'checking'], value)
  return beingChecked ? 'checking' : oneOf(['connected', 'needs_attention', 'verifying'], value)
}

export function domainFrom(value: unknown): EmailDomainSummary | null {
  const row = recordOf(value)
  const id = matching(row.id, DOMAIN_ID_PATTERN)
  // `domain` is read only when `name` gives no text. Lowering comes before the match, so
  // `Willow.example` is kept as `willow.example`.
  const name = matching((textOf(row.name) || textOf(row.domain)).toLowerCase(), DOMAIN)
  const status = statusOf(row.status)
  if (!id || !name || !status) return null
  const [found, total] = [countOrNull(row.found), countOrNull(row.total)]
  // The counts are kept as a pair or not at all: 2 of 3 stays, while 3 of 2 or 0 of 0 gives null
  // for both.
  const counted = found !== null && total !== null && total > 0 && found <= total
  return {
    id,
    name,
    status,
    found: counted ? found : null,
    total: counted ? total : null,
    missing: oneOf(EMAIL_DOMAIN_SETTINGS, row.missing),
    checked_at: matching(row.checked_at, DATE),
  }
}

/**
 * Null only for a value that is no record. A field that can't be read falls back by itself and
 * leaves the others as they are.
 */
export function settingsFrom(value: unknown): EmailSettings | null {
  if (!isRecordObject(value)) return null
  const perDay = countOrNull(recordOf(value.trust_limits).emails_per_day)
  // `team_regular_allowed` needs a real `true`, so the text `'true'` doesn't switch it on.
  return {
    status: oneOf(EMAIL_STATUSES, value.status) ?? 'not_set_up',
    address: addressOf(value.address),
    from_name: matching(value.from_name, SHOWN_NAME),
    team_regular_allowed: value.team_regular_allowed === true,
    // Without a clear word, nothing is said to be going out.
    sending_paused: value.sending_paused !== false,
    trust_limits: perDay === null ? null : { emails_per_day: perDay },
    domain: domainFrom(value.domain),
    suggested_local_part: matching(value.suggested_local_part, LOCAL_PART_RE),
    terms_current: booleanOrNull(value.terms_current),
  }
}

/**
 * The sent count and both ends of the period are required, as a count says little without its
 * period. The other two counts can be null.
 */
export function usageFrom(value: unknown): EmailUsage | null {
  const row = recordOf(value)
  const [sent, period_start, period_end] = [
    countOrNull(row.sent),
    matching(row.period_start, DATE),
    matching(row.period_end, DATE),
  ]
  if (sent === null || !period_start || !period_end) return null
  return {
    period_start,
    period_end,
    sent,
    didnt_arrive: countOrNull(row.didnt_arrive),
    marked_spam: countOrNull(row.marked_spam),
  }
}

/**
 * Gives the `href` of the parsed link, not the text as it came. The length is checked before the
 * parsing.
 */
function pageOf(value: unknown): string | null {
  return textOf(value).length <= URL_MAX ? (webLink(value)?.href ?? null) : null
}

export function termsFrom(value: unknown): EmailTerms | null {
  const row = recordOf(value)
  const [terms_version, aup_version] = [matching(row.terms_version, VERSION), matching(row.aup_version, VERSION)]
  const [terms_url, aup_url] = [pageOf(row.terms_url), pageOf(row.aup_url)]
  // Versions and pages count only together: one unreadable link makes the whole answer null, even
  // if the other three fields are fine.
  if (!terms_version || !aup_version || !terms_url || !aup_url) return null
  return { terms_version, aup_version, terms_url, aup_url, accepted: row.accepted === true }
}

/**
 * An unreadable body gives a null address and two false flags, not a null result, so a setup that
 * worked can still be reported as done.
 */
export function setupDoneFrom(value: unknown): EmailSetupDone {
  const { settings, created } = recordOf(value)
  const { address, display_name_state } = recordOf(settings)
  return {
    address: addressOf(address),
    name_held: display_name_state === 'held_for_review',
    created: created === true,
  }
}
