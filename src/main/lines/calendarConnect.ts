import { textOf } from '#shared/values/read.ts'

/** Where a provider asks for the person's consent. */
const CONSENT_HOSTS = new Map([
  ['google', 'accounts.google.com'],
  ['microsoft', 'login.microsoftonline.com'],
])

export function calendarStartUrlPath(provider: string): string {
  if (!CONSENT_HOSTS.has(provider)) throw new Error('Unknown calendar provider')
  return `/oauth/${provider}/start-url`
}

/** The page that goes to the browser is the provider's own, and carries the state that ties it to this line. */
export function isCalendarConsentUrl(provider: string, value: unknown): boolean {
  const url = URL.parse(textOf(value))
  return (
    url?.protocol === 'https:' && url.host === CONSENT_HOSTS.get(provider) && Boolean(url.searchParams.get('state'))
  )
}
