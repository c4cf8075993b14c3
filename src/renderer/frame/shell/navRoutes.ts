/*
 * Holds the table of pages that the sidebar, the search and the path lookups are built on,
 * together with the rules for who sees which page. The id and path types are derived from the
 * table itself, so a new row extends them without further edits. Callers first narrow the table by
 * role, build and hidden ids; separately, a router path is traced back to the row it belongs to.
 * Whether payments is among the hidden ids can be worked out from the practice's capability.
 */
import { recordOf } from '#shared/values/read.ts'

interface RouteRow {
  readonly id: string
  readonly path: string
  readonly label: string
  /** Where the sidebar puts the page. */
  readonly group: 'top' | 'phone' | 'forms' | 'more' | 'bottom'
  /** What else the search palette finds it by. */
  readonly keywords: readonly string[]
  /**
   * A missing flag means no restriction; a row with both flags, such as newsletters, needs both
   * conditions met.
   */
  readonly practiceScopeOnly?: boolean
  readonly adminOnly?: boolean
}

/** Every page of the sidebar and of the search, in their order. */
export const ROUTES = [
  {
    id: 'dashboard',
    path: '/dashboard',
    label: 'Today',
    group: 'top',
    keywords: ['home', 'today', 'dashboard', 'to do', 'need you'],
  },
  {
    id: 'schedule',
    path: '/schedule',
    label: 'Schedule',
    group: 'top',
    keywords: ['appointments', 'calendar', 'booking'],
  },
  {
    id: 'payments',
    path: '/payments',
    label: 'Payments',
    group: 'top',
    practiceScopeOnly: true,
    keywords: ['payments', 'payment requests', 'get paid', 'refunds', 'payouts', 'receipts'],
  },
  {
    id: 'calls',
    path: '/calls',
    label: 'Calls',
    group: 'phone',
    keywords: ['missed', 'history', 'voicemail', 'recordings'],
  },
  {
    id: 'messages',
    path: '/messages',
    label: 'Messages',
    group: 'phone',
    keywords: ['texts', 'sms', 'secure chat', 'conversations'],
  },
  { id: 'lines', path: '/lines', label: 'Lines', group: 'phone', keywords: ['numbers', 'phone numbers'] },
  { id: 'contacts', path: '/contacts', label: 'Contacts', group: 'top', keywords: ['people', 'clients'] },
  { id: 'team-chat', path: '/team-chat', label: 'Team chat', group: 'top', keywords: ['team', 'staff'] },
  {
    id: 'forms-inbox',
    path: '/forms/inbox',
    label: 'Inbox',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms', 'submissions', 'intake'],
  },
  {
    id: 'forms-sent',
    path: '/forms/sent',
    label: 'Sent',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms', 'packets', 'waiting', 'reminders'],
  },
  {
    id: 'forms-my',
    path: '/forms/my-forms',
    label: 'My forms',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms', 'builder', 'publish'],
  },
  {
    id: 'forms-packets',
    path: '/forms/packets',
    label: 'Packets',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms', 'bundles'],
  },
  {
    id: 'forms-templates',
    path: '/forms/templates',
    label: 'Templates',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms'],
  },
  {
    id: 'forms-automations',
    path: '/forms/automations',
    label: 'Automations',
    group: 'forms',
    practiceScopeOnly: true,
    keywords: ['forms', 'flows', 'workflows'],
  },
  {
    id: 'forms-newsletters',
    path: '/forms/newsletters',
    label: 'Newsletters',
    group: 'forms',
    practiceScopeOnly: true,
    adminOnly: true,
    keywords: ['newsletter', 'newsletters', 'mailing lists', 'lists', 'subscribers', 'forms'],
  },
  {
    id: 'faxes',
    path: '/faxes',
    label: 'Faxes',
    group: 'more',
    practiceScopeOnly: true,
    keywords: ['fax', 'faxes', 'send a fax', 'fax contacts', 'referrals', 'records', 'fax number'],
  },
  { id: 'website-chat', path: '/website-chat', label: 'Website chat', group: 'more', keywords: ['chatbot', 'widget'] },
  {
    id: 'activity',
    path: '/activity',
    label: 'Activity log',
    group: 'more',
    adminOnly: true,
    keywords: ['audit'],
  },
  {
    id: 'settings',
    path: '/settings',
    label: 'Settings',
    group: 'bottom',
    keywords: ['account', 'team', 'preferences'],
  },
  {
    id: 'help',
    path: '/help',
    label: 'Help',
    group: 'bottom',
    keywords: ['support', 'diagnostics', 'contact', 'articles'],
  },
] as const satisfies readonly RouteRow[]

/**
 * The literal ids survive because the table is declared `as const`; with a plain annotation this
 * would widen to string.
 */
export type RouteId = (typeof ROUTES)[number]['id']
export type RoutePath = (typeof ROUTES)[number]['path']
export type NavRoute = RouteRow & { readonly id: RouteId }

/**
 * The same rows under a wider type, so that the optional flags can be read on rows that don't
 * declare them.
 */
const routes: readonly NavRoute[] = ROUTES
/**
 * The fallback is whichever row comes first, so the dashboard has to stay at the top of the table.
 */
const [TODAY] = ROUTES

/**
 * Keeps the order of the table. Without the second argument the practice-only pages are left out,
 * even for an admin.
 */
export const visibleRoutes = (admin: boolean, practiceScope = false, hidden: readonly RouteId[] = []): NavRoute[] =>
  routes.filter(
    (route) => (admin || !route.adminOnly) && (practiceScope || !route.practiceScopeOnly) && !hidden.includes(route.id),
  )

/** The page that a router path belongs to; Today for a path of no page. */
export function routeForPath(path: string): NavRoute {
  // The query plays no part in the match: '/payments/requests?x=1' is looked up as
  // '/payments/requests'.
  const [before = ''] = path.split('?')
  // '/help/' becomes '/help'. A bare '/' becomes empty, matches no row and so ends at Today.
  const base = before.replace(/\/+$/, '')
  // The added slash keeps a path from claiming a longer word that merely begins the same:
  // '/linesmen' is not under '/lines'. '/forms' alone has no row and also gives Today.
  return routes.find((route) => base === route.path || base.startsWith(`${route.path}/`)) ?? TODAY
}

/**
 * Any state not listed here, apart from read_only, hides the page, including one added later.
 */
const PAYMENTS_SHOWN_STATES = ['onboarding', 'on', 'paused', 'blocked']

/** Takes the payments capability, or nothing while it is unknown. */
export function paymentsRouteHidden(capability: unknown): boolean {
  const { state, actions } = recordOf(capability)
  // Read-only payments stay visible while at least one action is exactly true: { refund: true }
  // shows the page, { refund: false } hides it.
  if (state === 'read_only') return !Object.values(recordOf(actions)).includes(true)
  return !PAYMENTS_SHOWN_STATES.some((shown) => shown === state)
}
