/*
 * Picks the words for the guided steps from a record, the DNS host's key, the domain and the time.
 * `changesExisting` decides whether an SPF value is to be changed or added. `existingNote` asks it
 * directly, while `guidedTitle` and `whereToClick` take the answer as `isChange`, so a caller has
 * to give both the same one or the title and the directions disagree. `checkWords` describes the
 * setting on screen at length, and `listState` sums up a record in a few words.
 */
import type { DnsMistake, DnsPurpose, DomainRecord, DomainsCode } from '#shared/email/emailDomains.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

/**
 * How long a missing setting counts as being looked for, from when it was first on screen.
 */
const LOOKING_FOR_MS = 2 * MINUTE_MS

export const GUIDED_COPY = {
  title: 'Add the settings',
  looking: 'Looking for it…',
  list: 'Settings to add',
  alreadySetUp: 'This one is already set up. Nothing to add.',
  ready: 'Kivo found every setting it needs.',
  next: 'Next setting',
  allAdded: 'I’ve added them all',
}

/**
 * The index counts from 0, so index 1 of 4 reads "Add setting 2 of 4".
 */
export const guidedTitle = (index: number, count: number, isChange = false): string =>
  `${isChange ? 'Change' : 'Add'} setting ${index + 1} of ${count}`

const SENDS = 'Lets Kivo send for you'
const SPF_LEAD = 'This tells receiving servers Kivo may send for your domain.'

/**
 * The `Record` type makes a new purpose an error here and in `SETTING_LEAD` until it has its
 * words.
 */
export const SETTING_TITLE: Record<DnsPurpose, string> = {
  claim: 'Proves you own it',
  ownership: SENDS,
  spf: SENDS,
  return_path_spf: SENDS,
  dkim: 'Signs your emails',
  dmarc: 'Protects your name',
}

export const SETTING_LEAD: Record<DnsPurpose, string> = {
  claim: 'This proves you own the domain.',
  ownership: 'This lets Kivo send email from your domain.',
  spf: SPF_LEAD,
  return_path_spf: SPF_LEAD,
  dkim: 'This signs your emails so they arrive as yours.',
  dmarc: 'This protects your name from fake emails (recommended).',
}

/** Where each DNS host keeps a domain's records, and what its button for a new one says. */
const WHERE_TO_CLICK: Partial<Record<string, [place: string, add: string]>> = {
  godaddy: ['In GoDaddy: My Products › your domain › DNS', 'Add New Record'],
  cloudflare: ['In Cloudflare: your domain › DNS › Records', 'Add record'],
  squarespace: ['In Squarespace: Domains › your domain › DNS › Custom records', 'Add record'],
  wix: ['In Wix: Domains › your domain › Manage DNS records', 'Add record'],
  namecheap: ['In Namecheap: Domain List › Manage › Advanced DNS', 'Add New Record'],
  hostinger: ['In Hostinger: Domains › your domain › DNS / Nameservers', 'Add record'],
  bluehost: ['In Bluehost: Domains › your domain › DNS', 'Add record'],
  network_solutions: ['In Network Solutions: My Domain Names › your domain › Manage › Advanced DNS Records', 'Add'],
  ionos: ['In IONOS: Domains & SSL › your domain › DNS', 'Add record'],
}

/** A domain may have one SPF record only: with a second one, neither counts, and the practice's other mail bounces. */
export const changesExisting = ({ purpose, existing, value, state }: DomainRecord): boolean =>
  ['spf', 'return_path_spf'].includes(purpose) && existing && value !== null && state !== 'found'

export function whereToClick(hostKey: string, domain: string, isChange = false): string {
  // For a host without an entry, the empty list leaves both parts undefined, and the general
  // directions take over.
  const [place, add] = WHERE_TO_CLICK[hostKey] ?? []
  const settings = `At the company that manages your domain, open the DNS settings for ${domain}`
  // The name of the button for a new record is left out, because pressing it would create the
  // second SPF record that has to be avoided. This comes before the test for a known host, so the
  // warning shows for unknown ones too.
  if (isChange)
    return `${place ?? settings}. Find the TXT record that starts with v=spf1 and change its value. Don’t add a second one.`
  // For `cloudflare` this reads "In Cloudflare: your domain › DNS › Records › Add record."
  return place ? `${place} › ${add}.` : `${settings} and add a new record.`
}

/** Where we don't know the DNS host's form, its habits need a warning. */
export const nameWarning = (hostKey: string, domain: string): string | null =>
  WHERE_TO_CLICK[hostKey]
    ? null
    : `Some DNS hosts add ${domain} to the name for you. If yours shows it after the name box, type only the part above.`

/**
 * Shared by the note and the table of mistakes, so the two can't drift apart.
 */
const EXISTING_SPF =
  'You already have a setting like this. Replace its value with this one, which keeps your other mail working.'

/**
 * Several texts speak of the name or value "above", so they only make sense below the setting
 * they're about.
 */
const MISTAKE_TEXT: Record<DnsMistake, string> = {
  doubled_domain:
    'Your DNS host added your domain to the name a second time. Type only the name shown above, without your domain.',
  missing_underscore: 'The name is missing its underscore. It needs to start with an underscore, exactly as shown.',
  extra_underscore: 'The name has an extra underscore. Copy the name exactly as shown.',
  two_spf:
    'Your domain has two settings like this, which stops both from working. Replace them with the one value above.',
  dkim_mismatch: 'This setting has a different value. Replace it with the value above, copied in full.',
  two_dmarc: 'Your domain has two DMARC settings, which stops both from working. Keep only one.',
  telnyx_default_rua:
    'Your DMARC setting sends its reports to an address you don’t control. Replace it with the value above.',
  spf_plus_all: 'Your setting ends in +all, which lets anyone send as your domain. Change +all to ~all.',
  spf_too_many_lookups:
    'Your setting asks for more than 10 lookups, so receiving servers stop reading it. Ask whoever manages your website to shorten it.',
  spf_missing_include: EXISTING_SPF,
  other_value: 'Found a value for a different setup here. Replace it with the value above.',
  dns_unreachable: 'Your domain’s DNS isn’t answering right now. Kivo will keep trying.',
  oversized_record:
    'The settings here are too long or too many to read. Ask whoever manages your website to remove the extra ones.',
}

export interface CheckWords {
  kind: 'found' | 'mistake' | 'wrong' | 'waiting' | 'looking' | 'not_yet'
  text: string
}

/** What the live check says about the setting on screen. */
export function checkWords(record: DomainRecord, shownAt: number | undefined, now: number): CheckWords {
  // The order of the tests decides which words win. A named mistake goes before the general
  // `wrong_value`, since it tells people more exactly what to change.
  const { state, mistake, value } = record
  // Found goes first, so a mistake on a found record isn't mentioned, here or in `listState`.
  if (state === 'found') return { kind: 'found', text: 'Found it' }
  // `existingNote` says that one already.
  if (mistake && mistake !== 'spf_missing_include') return { kind: 'mistake', text: MISTAKE_TEXT[mistake] }
  if (state === 'wrong_value')
    return { kind: 'wrong', text: 'Found a setting with a different value. Replace it with the one above.' }
  // Nobody can add a setting that has no value yet, so this comes before the clock is looked at.
  // Otherwise it would turn into "Not there yet" after two minutes.
  if (value === null) return { kind: 'waiting', text: 'Kivo is still preparing this setting. Check back in a minute.' }
  // A setting without a first time counts as just shown. One shown at 5,000 is looked for until
  // 124,999, and from 125,000 on it's `not_yet`.
  if (shownAt === undefined || now - shownAt < LOOKING_FOR_MS) return { kind: 'looking', text: GUIDED_COPY.looking }
  return {
    kind: 'not_yet',
    text: 'Not there yet. Changes can take up to an hour. We’ll keep checking and email you.',
  }
}

export function listState({ state, mistake }: DomainRecord, isCurrent: boolean): string {
  if (state === 'found') return 'Found'
  // A DNS that doesn't answer is nothing the person can fix in the record, so by itself it doesn't
  // count. `spf_missing_include` does count, although `checkWords` passes over it.
  if ((mistake && mistake !== 'dns_unreachable') || state === 'wrong_value') return 'Needs a fix'
  return isCurrent ? 'checking' : 'Not there yet'
}

export const existingNote = (record: DomainRecord): string | null => (changesExisting(record) ? EXISTING_SPF : null)

/** The name as DNS hosts want it, without the domain itself. */
export function shortName(name: string, domain: string): string {
  // The domain itself has no dot in front, so the test below wouldn't match it.
  if (name === domain) return '@'
  // The extra 1 takes off the dot: `_dmarc.willow.example` has 21 characters and loses 14 + 1,
  // which leaves `_dmarc`. A name outside the domain stays whole.
  return name.endsWith(`.${domain}`) ? name.slice(0, -domain.length - 1) : name
}

const FAILURE_TEXT: Partial<Record<DomainsCode, string>> = {
  not_found: 'This domain isn’t set up for your practice any more. Go back and connect it again.',
  forbidden: 'Only owners and admins can connect a domain.',
  signed_out: 'Sign in again to connect your domain.',
}

/**
 * The general text promises that nothing changed, so a code for which that isn't true needs an
 * entry of its own above.
 */
export const guidedFailure = (code: DomainsCode): string =>
  FAILURE_TEXT[code] ?? 'That didn’t work. Nothing changed. Try again.'
