// What Settings › Email shows, worked out from the service's answers.
import type { SetupRequest } from '#renderer/email/setup/setupReducer.ts'
import { AUTOMATIONS_PATH } from '#renderer/frame/shell/navigation.ts'
import {
  isEmailPaused,
  type EmailSettings,
  type EmailSettingsAnswer,
  type EmailUsage,
  type EmailUsageAnswer,
} from '#shared/email/emailSettings.ts'
import { dots, formatCount } from '#shared/values/words.ts'

import { domainLine, EMAIL_COPY as COPY, SETTING_NAME } from './emailCopy.ts'

/** Where a button leads. */
export type EmailPageAction =
  | { kind: 'retry' }
  | { kind: 'setup' }
  | { kind: 'section'; section: 'email-addresses' | 'email-templates' }
  | { kind: 'path'; path: string }
  | { kind: 'wizard'; request: SetupRequest }
  | { kind: 'send_steps'; domainId: string | null }

/**
 * A button is plain data: the section carries out what `to` describes.
 */
export interface EmailPageButton {
  label: string
  to: EmailPageAction
}

/**
 * A row without an action is shown as text only. The view uses the key as its React key, so it has
 * to be unique within the list.
 */
export interface EmailPageRow {
  key: string
  label: string
  value: string
  action?: EmailPageButton | undefined
}

/**
 * These kinds need a good answer from the service. The others in EmailPage stand for an answer
 * that is missing, off or unreadable.
 */
type SettingsKind = 'not_set_up' | 'paused_by_kivo' | 'needs_attention' | 'domain_checking' | 'ready' | 'kivo_only'

/**
 * Only kind and readOnly are set on every page. Whether rows are present decides which of its two
 * layouts the view uses.
 */
export interface EmailPage {
  kind: 'loading' | 'off' | 'offline' | 'error' | SettingsKind
  readOnly: boolean
  badge?: { tone: 'neutral' | 'attention' | 'success'; icon: 'mail' | 'globe-check' | 'alert' | 'pause' }
  lead?: string
  primary?: EmailPageButton
  secondary?: EmailPageButton
  status?: { text: string; tone: 'neutral' | 'success' }
  attention?: { missing: string; fallback: string }
  addressCard?: { address: string; label: string }
  rows?: EmailPageRow[]
  month?: string | null
}

/**
 * Without settings there is only the loading page. Missing usage just leaves out the month, so the
 * page doesn't wait for it.
 */
interface Read {
  settings: EmailSettingsAnswer | undefined
  usage: EmailUsageAnswer | undefined
  /** The name of the practice's owner, for members who can't set up e-mail themselves. */
  owner: string | null
  /** Whether the practice has an address on its own domain. Undefined while nobody can tell. */
  ownAddress: boolean | undefined
}

/**
 * The order is the ranking: a paused practice with a connected domain is paused_by_kivo, not
 * ready. A domain that is neither connected nor in need of attention, such as one that is
 * "verifying", counts as still being checked.
 */
function kindOf(settings: EmailSettings): SettingsKind {
  const { status, domain } = settings
  if (status === 'not_set_up') return 'not_set_up'
  if (isEmailPaused(settings)) return 'paused_by_kivo'
  // The general status is enough on its own, so this kind can occur without a domain. attentionOf
  // and topOf have words and requests for that case.
  if (status === 'needs_attention' || domain?.status === 'needs_attention') return 'needs_attention'
  if (!domain) return 'kivo_only'
  return domain.status === 'connected' ? 'ready' : 'domain_checking'
}

/**
 * Null means that a count isn't known and leaves it out, while 0 would be shown. With 1200 sent,
 * null and 1 this gives "1,200 sent · 1 marked as spam".
 */
const monthNumbers = ({ sent, didnt_arrive, marked_spam }: EmailUsage): string =>
  dots(
    `${formatCount(sent)} sent`,
    didnt_arrive !== null && `${formatCount(didnt_arrive)} didn’t arrive`,
    marked_spam !== null && `${formatCount(marked_spam)} marked as spam`,
  )

const section = (label: string, name: 'email-addresses' | 'email-templates'): EmailPageButton => ({
  label,
  to: { kind: 'section', section: name },
})

/**
 * Lists the rows in the order in which they are shown. A condition that fails leaves false or null
 * in its place, and those are dropped at the end.
 */
function emailRows(
  settings: EmailSettings,
  { readOnly, month, ownAddress }: Pick<Read, 'ownAddress'> & { readOnly: boolean; month: string | null },
): EmailPageRow[] {
  const { domain, address, trust_limits } = settings
  const connected = domain?.status === 'connected'
  // Undefined for members, which turns the rows that use it into plain text.
  const change = readOnly ? undefined : section('Change', 'email-addresses')
  // Domain and address exclude each other: the address row, like the daily limit, is for practices
  // without a domain. In "Addresses", an ownAddress that is still undefined reads like true, so
  // only a clear false on a connected domain brings up "The Kivo address".
  const rows: (EmailPageRow | false | null)[] = [
    { key: 'name', label: 'Name clients see', value: settings.from_name ?? '—', action: change },
    domain && { key: 'domain', label: 'Domain', value: domain.name },
    !domain && address !== null && { key: 'address', label: 'Address', value: address },
    {
      key: 'addresses',
      label: 'Addresses',
      value: connected && ownAddress !== false ? 'Practice and personal addresses' : 'The Kivo address',
      action: section(connected && !readOnly ? 'Add an address' : 'Open', 'email-addresses'),
    },
    {
      key: 'templates',
      label: 'Templates',
      value: 'Starters and your own',
      action: section('Open', 'email-templates'),
    },
    {
      key: 'automatic',
      label: 'Automatic emails',
      value: 'In Forms › Automations',
      // Members don't see them there.
      action: readOnly ? undefined : { label: 'Open', to: { kind: 'path', path: AUTOMATIONS_PATH } },
    },
    { key: 'secure', label: 'Secure messages', value: COPY.secureLater },
    {
      key: 'team-regular',
      label: 'Let the team send regular emails',
      value: settings.team_regular_allowed ? 'Allowed, but not possible yet' : 'Not allowed',
      action: change,
    },
    !domain &&
      trust_limits && {
        key: 'limit',
        label: 'Daily limit',
        value: `${formatCount(trust_limits.emails_per_day)} emails a day from the Kivo address`,
      },
    month !== null && { key: 'month', label: 'This month', value: month },
  ]
  // Rows are objects and so truthy; this removes nothing but the failed conditions.
  return rows.filter((row) => !!row)
}

function attentionOf({ domain, address }: EmailSettings): NonNullable<EmailPage['attention']> {
  // If signing is missing on w.example, the sentence reads “Signs your emails” is missing from
  // w.example. If the service names no setting, it starts with "One setting is" instead.
  const missing = domain?.missing ? `“${SETTING_NAME[domain.missing]}” is` : 'One setting is'
  return {
    missing: domain ? `${missing} missing from ${domain.name}.` : 'One setting on your domain needs a fix.',
    fallback: `Emails go out from ${address ?? 'the Kivo address'} until it’s fixed. Nothing was lost.`,
  }
}

/**
 * Used only for the kind "ready", which kindOf gives to nothing without a domain. The question
 * mark is there for the type.
 */
const noOwnAddress = ({ domain, address }: EmailSettings) =>
  `${domain?.name} is connected, but your practice has no address there yet. Emails still come from ${address ?? 'the Kivo address'}.`

/** What an e-mail that is set up shows besides its rows. */
function topOf(
  kind: SettingsKind,
  settings: EmailSettings,
  { readOnly, ownAddress }: Pick<Read, 'ownAddress'> & { readOnly: boolean },
): Partial<EmailPage> {
  const { domain, address } = settings
  // Spread into the requests below, so that without a domain the domainId is left out rather than
  // set to undefined.
  const ofDomain = domain ? { domainId: domain.id } : {}
  const card = address === null ? {} : { addressCard: { address, label: 'Ready' } }
  // There is no default on purpose of the type check: under strict null checks, a new kind without
  // a case would leave a path that returns nothing, and the compiler objects.
  switch (kind) {
    case 'paused_by_kivo':
      // Spreading false adds nothing, so members read the same status without the button. The
      // other cases use the same pattern.
      return {
        badge: { tone: 'neutral', icon: 'pause' },
        status: { text: COPY.pausedByKivo, tone: 'neutral' },
        ...(!readOnly && { primary: { label: 'Contact support', to: { kind: 'path', path: '/help' } } }),
      }
    case 'needs_attention':
      // No address card here, because the fallback sentence already names the address in use. The
      // steps can be sent on without a domain too, with null as its id.
      return {
        badge: { tone: 'attention', icon: 'alert' },
        attention: attentionOf(settings),
        ...(!readOnly && {
          primary: { label: COPY.fixIt, to: { kind: 'wizard', request: { step: 'fix', ...ofDomain } } },
          secondary: { label: COPY.sendSteps, to: { kind: 'send_steps', domainId: domain?.id ?? null } },
        }),
      }
    case 'domain_checking':
      return {
        badge: { tone: 'neutral', icon: 'mail' },
        ...card,
        ...(domain && { status: { text: domainLine(domain), tone: 'neutral' } }),
        ...(!readOnly && {
          primary: { label: COPY.continueSetup, to: { kind: 'wizard', request: { step: 'continue', ...ofDomain } } },
        }),
      }
    case 'ready':
      // Only false brings up the warning. While nobody can tell, the text below says no more than
      // "w.example is connected"; with true it becomes "Emails come from w.example · Working".
      if (ownAddress === false)
        return {
          badge: { tone: 'attention', icon: 'alert' },
          status: { text: noOwnAddress(settings), tone: 'neutral' },
          ...(!readOnly && { primary: section('Add an address', 'email-addresses') }),
        }
      return {
        badge: { tone: 'success', icon: 'globe-check' },
        status: {
          text: ownAddress ? `Emails come from ${domain?.name} · Working` : `${domain?.name} is connected`,
          tone: 'success',
        },
      }
    case 'kivo_only':
    // emailPage returns before it gets here with this kind. The case is needed to cover the whole
    // type.
    case 'not_set_up':
      return { badge: { tone: 'neutral', icon: 'mail' }, ...card }
  }
}

export function emailPage({ settings: answer, usage, owner, ownAddress }: Read): EmailPage {
  // Read-only until the access is known, so that nothing offers a change too early.
  if (!answer) return { kind: 'loading', readOnly: true }
  const { state } = answer
  if (state === 'off') return { kind: 'off', readOnly: true }
  // The state serves as the page's kind and as the key of its text. Trying again is offered
  // although the page is read-only, since it only reads.
  if (state !== 'ok') {
    const primary = { label: COPY.tryAgain, to: { kind: 'retry' } } as const
    return { kind: state, readOnly: true, badge: { tone: 'neutral', icon: 'alert' }, lead: COPY[state], primary }
  }

  const { settings } = answer
  // Any access other than "full" counts as read-only.
  const readOnly = answer.access !== 'full'
  const kind = kindOf(settings)
  // Returns without rows, which gives this page the centred layout. A member gets the owner's name
  // instead of a button.
  if (kind === 'not_set_up') {
    const badge = { tone: 'neutral', icon: 'mail' } as const
    if (readOnly) return { kind, readOnly, badge, lead: COPY.memberNotSetUp(owner) }
    return { kind, readOnly, badge, lead: COPY.lead, primary: { label: COPY.setUp, to: { kind: 'setup' } } }
  }

  // Members get null even if usage was passed in. Null removes both the row and the section for
  // the month.
  const month = !readOnly && usage?.state === 'ok' ? monthNumbers(usage.usage) : null
  const rows = emailRows(settings, { readOnly, month, ownAddress })
  // Added after the other rows, and only for someone who can act on it. The request carries no
  // domainId, as there is no domain yet.
  if (kind === 'kivo_only' && !readOnly)
    rows.push({
      key: 'own',
      label: COPY.useOwn,
      value: 'Send from your practice’s own domain',
      action: { label: 'Connect', to: { kind: 'wizard', request: { step: 'connect' } } },
    })
  // What topOf returns is spread last and would win over a field of the same name, but it sets
  // none of the four before it.
  return { kind, readOnly, rows, month, ...topOf(kind, settings, { readOnly, ownAddress }) }
}
