/**
 * Finds an app link among command line arguments and turns it into a path of the screens. The
 * link's host picks the base route and its path is appended, while query and fragment are dropped.
 */
export const DEEP_LINK_SCHEMES = ['kivo', 'zivoriri']

const DEEP_LINK_ROUTES: Readonly<Record<string, string>> = { home: '/home', settings: '/settings', help: '/help' }

function isDeepLink(value: string): boolean {
  return DEEP_LINK_SCHEMES.some((scheme) => value.toLowerCase().startsWith(`${scheme}://`))
}

export const findDeepLink = (args: string[]): string | null => args.find(isDeepLink) ?? null

/** The screens' path: kivo://settings/team leads to /settings/team, an unknown place to the start page. */
export function extractDeepLinkPath(value: string): string | null {
  if (!isDeepLink(value) || !URL.canParse(value)) return null
  const { host, pathname } = new URL(value)
  // The own-property check keeps a host such as "constructor" from finding an inherited member.
  const base = Object.hasOwn(DEEP_LINK_ROUTES, host) ? DEEP_LINK_ROUTES[host] : '/home'
  return `${base}${pathname === '/' ? '' : pathname}`
}
