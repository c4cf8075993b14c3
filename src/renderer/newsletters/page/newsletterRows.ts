/*
 * Turns the newsletter list into what the tab prints: sections in order, one notice at most,
 * status words and times. The functions keep no state and leave their input unchanged. Two tables
 * steer them, and in both the order matters: NOTICES is searched from the top, and GROUPS gives
 * the order of the sections. WAITING is used by both, so the newsletters that can raise a notice
 * are the ones listed under "Scheduled".
 */
import { EMAIL_SETTINGS_PATH } from '#renderer/frame/shell/navigation.ts'
import type { AvailabilityReason, NewsletterList, NewsletterSummary } from '#shared/newsletters/newsletters.ts'
import { formatDate, timeInZone } from '#shared/time/day.ts'
import { plural } from '#shared/values/words.ts'

export const NEWSLETTERS_SOON = 'Newsletters are coming soon.'
export const NOT_SENT_YET = 'You can write newsletters here, but not send them yet.'
export const LISTS_EMPTY_TEXT = 'Nobody gets your newsletters yet: make a list, and add a Subscribe question to a form.'

export const listsText = (count: number): string => (count === 0 ? 'No list yet' : plural(count, 'list'))

interface Notice {
  tone: 'attention' | 'info'
  title: string
  text: string
  action?: { label: string; path: string }
}

/**
 * Neither drafts nor finished. A status added here joins the "Scheduled" section and also lets
 * notices appear.
 */
const WAITING = ['scheduled', 'sending', 'held']

/** The first reason that the practice has is the one to deal with first. */
const NOTICES: readonly [AvailabilityReason, Notice][] = [
  [
    'email_not_set_up',
    {
      tone: 'attention',
      title: 'Set up email first',
      text: 'You can write newsletters now. Sending them needs your practice’s email address.',
      action: { label: 'Set up email', path: EMAIL_SETTINGS_PATH },
    },
  ],
  [
    'practice_held',
    {
      tone: 'attention',
      title: 'Sending is on hold',
      text: 'We’re looking at your practice’s emails. You can go on writing meanwhile.',
      action: { label: 'Get help', path: '/help' },
    },
  ],
  [
    'postal_address_required',
    {
      tone: 'attention',
      title: 'Add a mailing address',
      text: 'The law asks every newsletter to show one.',
      action: { label: 'Add the address', path: '/settings?tab=practice-details&focus=mailing_address' },
    },
  ],
  [
    'own_domain_required',
    {
      tone: 'attention',
      title: 'Newsletters need your own domain',
      text: 'Connect the domain of your web site, so that your newsletters arrive.',
      action: { label: 'Connect a domain', path: EMAIL_SETTINGS_PATH },
    },
  ],
  [
    'part2_consent_required',
    {
      tone: 'attention',
      title: 'Newsletters aren’t on for your kind of practice yet',
      text: 'Programs for substance use need each person’s written consent first.',
    },
  ],
  [
    'trust_level',
    {
      tone: 'info',
      title: 'Sending opens soon',
      text: 'New practices can send newsletters after a few weeks of regular email.',
    },
  ],
]

/** Only what waits to go out can be kept from it: nobody should connect a domain for newsletters that can't be sent. */
export function noticeFor({
  availability,
  newsletters,
}: Extract<NewsletterList, { enabled: true }>): Notice | undefined {
  if (!newsletters.some(({ status }) => WAITING.includes(status))) return undefined
  // The table's order decides, not the order of the reasons. With trust_level and
  // postal_address_required both present, the address notice wins, because it stands higher. A
  // reason without an entry gives no notice.
  return NOTICES.find(([reason]) => availability.reasons.includes(reason))?.[1]
}

type When = 'send_at' | 'updated_at' | 'sent_at'
interface Group {
  title: string
  /** The heading of the column of times. */
  time: string
  /**
   * The row's field that is both sorted by and shown in the column of times.
   */
  when: When
  rows: NewsletterSummary[]
}

const GROUPS: { title: string; time: string; when: When; newestFirst: boolean; statuses: string[] }[] = [
  {
    title: 'Scheduled',
    time: 'Goes out',
    when: 'send_at',
    newestFirst: false,
    statuses: WAITING,
  },
  { title: 'Drafts', time: 'Edited', when: 'updated_at', newestFirst: true, statuses: ['draft'] },
  { title: 'Sent', time: 'Sent', when: 'sent_at', newestFirst: true, statuses: ['sent'] },
]

/** Without the canceled ones. Rows without a time stand last. */
export function groupNewsletters(rows: readonly NewsletterSummary[]): Group[] {
  // Takes out the two settings that only steer the sorting; the rest is already a Group without
  // its rows.
  return GROUPS.map(({ statuses, newestFirst, ...group }) => {
    // A missing time parses to NaN, which order() has to treat apart.
    const timeOf = (row: NewsletterSummary) => Date.parse(row[group.when] ?? '')
    function order(one: NewsletterSummary, other: NewsletterSummary): number {
      const [a, b] = [timeOf(one), timeOf(other)]
      // Exactly one of the two has no time. This is settled before the direction is applied, so
      // such rows come last in newest-first groups as well.
      if (Number.isNaN(a) !== Number.isNaN(b)) return Number.isNaN(a) ? 1 : -1
      // Equal times give 0 and two missing times give NaN. Both are falsy, so the id decides and
      // the order stays the same between reloads. With times 100 and 200, a - b is -100 and puts
      // 100 first, while b - a is 100 and puts 200 first.
      return (newestFirst ? b - a : a - b) || (one.id < other.id ? -1 : 1)
    }
    // A status that no group names, such as canceled, drops out here. Groups left without rows are
    // removed afterwards, so the result can be empty.
    return { ...group, rows: rows.filter(({ status }) => statuses.includes(status)).toSorted(order) }
  }).filter((group) => group.rows.length > 0)
}

export function statusText({ status, held_reason }: Pick<NewsletterSummary, 'status' | 'held_reason'>): string {
  // Held is handled first because its words depend on the reason; the table below needs only the
  // status.
  if (status === 'held') return held_reason === 'first_send_review' ? 'Waiting for a check' : 'On hold'
  return { draft: 'Draft', scheduled: 'Scheduled', sending: 'Sending', sent: 'Sent', canceled: 'Canceled' }[status]
}

/**
 * Intl throws a RangeError for a zone it doesn't know. UTC then stands in, so one bad setting
 * doesn't stop the whole table from rendering.
 */
function knownZone(zone: string): string {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone: zone })
    return zone
  } catch {
    return 'UTC'
  }
}

/** "Tue, Mar 3, 9:05 am PST"; null without a time. */
export function formatInZone(iso: string | null, timeZone: string): string | null {
  // Null and unreadable text both end as NaN and so as null, and the caller chooses its own words
  // for that.
  const at = Date.parse(iso ?? '')
  if (Number.isNaN(at)) return null
  const zone = knownZone(timeZone)
  return `${formatDate(at, 'weekdayMonthDay', zone)}, ${timeInZone(at, zone)}`
}
