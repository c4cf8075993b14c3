// The own domain and the address on it, as people type them.
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { oneLine } from '#shared/email/email.ts'
import { isDomainName } from '#shared/email/emailDomains.ts'
import { LOCAL_PART_RE } from '#shared/email/emailSettings.ts'

/** Where anybody gets a mailbox, so that no practice can send as them. */
const FREE_MAIL_DOMAINS = `
gmail.com googlemail.com yahoo.com yahoo.co.uk yahoo.ca yahoo.com.au ymail.com rocketmail.com outlook.com hotmail.com
hotmail.co.uk live.com live.ca msn.com icloud.com me.com mac.com aol.com aim.com proton.me protonmail.com pm.me gmx.com
gmx.net mail.com zoho.com fastmail.com hey.com tutanota.com hushmail.com yandex.com comcast.net xfinity.com verizon.net
att.net sbcglobal.net bellsouth.net cox.net charter.net spectrum.net earthlink.net optonline.net`
  .trim()
  .split(/\s+/)

const KIVO_DOMAINS = [kivoConfig.domain, kivoConfig.emailDomain]

export const OWN_DOMAIN_EXAMPLE = 'willowcounseling.example'

/** The domain in what someone typed, which may be a whole web address. */
export function domainOf(typed: string): string | null {
  // An empty text and one that can't be parsed both give null. The test has to come before `new
  // URL`, which throws on such text.
  const text = typed.trim()
  // A bare `willow.example` has no scheme, and the URL parser needs one.
  const address = /^https?:\/\//i.test(text) ? text : `https://${text}`
  if (!text || !URL.canParse(address)) return null
  const host = new URL(address).hostname
    .toLowerCase()
    .replace(/^www\./, '')
    .replace(/\.$/, '')
  return isDomainName(host) ? host : null
}

export const DOMAIN_TEXT = {
  free_mail: 'Gmail addresses can’t send through Kivo. Keep the Kivo address, or use your website’s domain.',
  kivo_domain: 'This domain can’t be connected. Keep the Kivo address, or use your website’s domain.',
  invalid: `Enter your website’s domain, like ${OWN_DOMAIN_EXAMPLE}.`,
}

export function domainProblem(typed: string): keyof typeof DOMAIN_TEXT | null {
  // An empty field isn't reported as a problem, so null doesn't mean that a domain was entered.
  if (!typed.trim()) return null
  const domain = domainOf(typed.slice(typed.lastIndexOf('@') + 1))
  if (!domain) return 'invalid'
  // The dot in front makes `mail.gmail.com` match `gmail.com`, but not `notgmail.com`.
  const under = (listed: string) => domain === listed || domain.endsWith(`.${listed}`)
  if (FREE_MAIL_DOMAINS.some(under)) return 'free_mail'
  return KIVO_DOMAINS.some(under) ? 'kivo_domain' : null
}

export const cleanLocalPart = (text: string): string => oneLine(text).trim().toLowerCase()

/**
 * A true answer holds for the cleaned text, which can differ from what was typed.
 */
export const localPartLooksRight = (text: string): boolean => LOCAL_PART_RE.test(cleanLocalPart(text))
