/*
 * Turns form rows and typed addresses into the words and values needed to share a form. Addresses
 * are shortened for display, and brought to one shape where they are compared or checked. The
 * functions that describe a form's state try their cases in order and return the first that fits,
 * so moving a check changes what people read.
 */
import type { FormRow } from '#shared/forms/forms.ts'
import { LEGACY_DEFAULT_ACCENT } from '#shared/formspec/formDefaults.ts'
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'
import { plural, searchFor } from '#shared/values/words.ts'

const withoutWww = (host: string) => host.replace(/^www\./, '')

export const displayLink = (url: string): string => url.replace(/^https?:\/\//, '')

export function hostOf(origin: string): string {
  const url = URL.parse(origin)
  return url ? withoutWww(url.host) : origin
}

/** A "www." host equals the bare one; http never equals https. */
function originKey(origin: string): string {
  const url = URL.parse(origin)
  // `host` includes a port other than the scheme's default, so origins on different ports don't
  // match. Text that can't be parsed is compared as it stands.
  return url ? `${url.protocol}//${withoutWww(url.host)}` : origin
}

export const hasOrigin = (origins: readonly string[], origin: string): boolean =>
  origins.map(originKey).includes(originKey(origin))

export const originForDomain = (domain: string): string =>
  `https://${withoutWww(displayLink(domain.trim().toLowerCase())).replace(/\/.*/s, '')}`

export function domainFromInput(input: string): string | null {
  const typed = input.trim().toLowerCase()
  // `URL.parse` needs a scheme, so https is put before a bare name. `hostname` leaves out the
  // port, and input that can't be parsed becomes an empty string, which the pattern below refuses.
  const domain = withoutWww(URL.parse(/^[a-z]+:\/\//.test(typed) ? typed : `https://${typed}`)?.hostname ?? '')
  return /^[a-z0-9-]+(\.[a-z0-9-]+)+$/.test(domain) ? domain : null
}

export function filterForms<Form extends Pick<FormRow, 'name' | 'public_title' | 'is_enabled'>>(
  forms: Form[],
  tab: 'all' | 'live' | 'drafts',
  query: string,
): Form[] {
  const matches = searchFor(query)
  // `tab === 'live'` is true for live and false for drafts, so one comparison with `is_enabled`
  // serves both tabs.
  return forms.filter(
    (form) => (tab === 'all' || form.is_enabled === (tab === 'live')) && matches([form.name, form.public_title]),
  )
}

export function whereUsed(form: Pick<FormRow, 'is_enabled' | 'packet_count' | 'allowed_origins' | 'hosted_url'>) {
  const [origin, ...more] = form.allowed_origins
  // Has to come before the sites, or a disabled form with sites would read as a website. A
  // disabled form that is in a packet goes on to the cases below.
  if (!form.is_enabled && form.packet_count === 0) return { kind: 'draft', text: 'Draft · not used yet' } as const
  if (origin)
    return {
      kind: 'website',
      text: `Website · ${hostOf(origin)}${more.length > 0 ? ` and ${more.length} more` : ''}`,
    } as const
  if (form.packet_count > 0) return { kind: 'packets', text: `In ${plural(form.packet_count, 'packet')}` } as const
  return { kind: 'link', text: form.hosted_url ? 'Link' : 'Not shared yet' } as const
}

/** "Ana", or "Dr. Ana" after a title. */
function firstName(name: string | null, email: string | null): string {
  const words = (name ?? '').trim().split(/\s+/)
  // Splitting an empty name gives [''], so the join is empty and the address before the @ is used
  // instead.
  return words.slice(0, words[0]?.endsWith('.') ? 2 : 1).join(' ') || email?.split('@')[0] || 'Someone'
}

/** All its recipients have left, so clients can't send it. */
export const lostRecipients = ({ recipient_mode, recipients }: Pick<FormRow, 'recipient_mode' | 'recipients'>) =>
  recipient_mode === 'selected' && recipients.length > 0 && recipients.every(({ active }) => !active)

export function goesTo({ recipient_mode, recipients }: Pick<FormRow, 'recipient_mode' | 'recipients'>): string {
  if (recipient_mode === 'all') return 'Everyone'
  const names = recipients.filter(({ active }) => active).map(({ name, email }) => firstName(name, email))
  // No names means no active recipient: "Nobody" if those listed have all left, "Nobody yet" if
  // the list is empty.
  return names.join(', ') || (recipients.length > 0 ? 'Nobody' : 'Nobody yet')
}

/** The email that asks a web designer to embed a form. */
export const emailStepsBody = (formName: string, domain: string, code: string): string =>
  [
    `Could you add our "${formName}" form to ${domain}?`,
    '',
    '1. In the website editor, add a "code" or "HTML" block to the page where the form should go.',
    '2. Paste this code into it:',
    '',
    code,
    '',
    `3. Publish the page. The form only shows on ${domain}.`,
  ].join('\n')

/** The colour that a new form starts with counts as no choice. */
export function formButtonColor(theme: ThemeSpec): string | null {
  // The theme's own `button` colour wins over the one under `components`.
  const color = theme.button?.color ?? theme.components?.button?.color ?? ''
  return /^#[0-9a-f]{6}$/i.test(color) && color.toUpperCase() !== LEGACY_DEFAULT_ACCENT ? color : null
}

/** Why a shared link doesn't show the latest form. */
export function shareNotice(isLive: boolean, hasLink: boolean, changes: number) {
  // An unpublished form gets this notice whatever its number of changes, since clients have no
  // published version to see.
  if (!isLive) {
    const text = hasLink
      ? 'This form isn’t published yet, so the link won’t open for clients.'
      : 'This form isn’t published yet. Publish it to get its link.'
    return { kind: 'unpublished', action: 'Publish', text } as const
  }
  if (changes === 0) return null
  const text = `${plural(changes, 'change')} not published. Clients see the last published version.`
  return { kind: 'changes', action: 'Publish changes', text } as const
}
