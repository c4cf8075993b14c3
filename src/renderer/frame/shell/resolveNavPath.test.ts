/*
 * Pins down how requested paths are turned into router paths or people, and how the route table is
 * filtered and searched. Most cases are tables of input and expected output, so a new alias or
 * page rule can be covered by adding a row. Some expectations are computed from the route table,
 * while others, such as the count of visible pages, are fixed and must follow its changes.
 */
import { expect, test } from 'vitest'

import { paymentsRouteHidden, routeForPath, ROUTES, visibleRoutes } from './navRoutes.ts'
import { resolveNavPath } from './resolveNavPath.ts'

// Each row is a request and the router path it must become. Several hold edge cases: a segment
// already encoded isn't encoded twice, '/messages/%E0%A4%A' can't be decoded and falls back to the
// list, and in '/fax?x=1?y=2' whatever follows the second question mark is dropped. In
// '/settings/payments?x=1' the given query wins over the payments tab.
test.each([
  ['/', '/dashboard'],
  ['/home/anything', '/dashboard'],
  [' /dashboard ', '/dashboard'],
  ['/somewhere', '/dashboard'],
  ['/help', '/help'],
  ['/settings', '/settings'],
  ['/settings?tab=shortcuts', '/settings?tab=shortcuts'],
  ['/settings/payments', '/settings?tab=payments'],
  ['/settings/payments?x=1', '/settings?x=1'],
  ['/settings/team', '/settings'],
  ['/conversations/ln_1::+15551234567', '/messages/ln_1%3A%3A%2B15551234567'],
  ['/conversations/ln_1%3A%3Aa%2Fb%3F%40example.com', '/messages/ln_1%3A%3Aa%2Fb%3F%40example.com'],
  ['/conversations/+15551234567', '/messages/%2B15551234567'],
  ['/conversations/+15551234567?line=ln_1', '/messages/%2B15551234567?line=ln_1'],
  ['/conversations/hello', '/messages'],
  ['/messages/%2B15551234567', '/messages/%2B15551234567'],
  ['/messages/(503)%20555-0171', '/messages/%2B15035550171'],
  ['/messages/%E0%A4%A', '/messages'],
  ['/messages/secure/s_9', '/messages/secure/s_9'],
  ['/messages/group/g_9', '/messages/group/g_9'],
  ['/messages/secure', '/messages'],
  ['/secure-chat/s_9', '/messages/secure/s_9'],
  ['/secure-chat', '/messages'],
  ['/calls?call=c_1', '/calls?call=c_1'],
  ['/calls?tab=voicemail&call=c_1', '/calls?tab=voicemail&call=c_1'],
  ['/calls/c_1', '/calls'],
  ['/voicemail?call=c_1', '/calls?tab=voicemail'],
  ['/lines?fax=get', '/lines?fax=get'],
  ['/lines/ln_1/details', '/lines/ln_1/details'],
  ['/lines//port-out/po_1/', '/lines/port-out/po_1'],
  ['/numbers', '/lines'],
  ['/schedule?view=waitlist', '/schedule?view=waitlist'],
  ['/website-chat', '/website-chat'],
  ['/audit', '/activity'],
  ['/payments/requests', '/payments/requests'],
  ['/faxes/sent/F1', '/faxes/sent/F1'],
  ['/fax?x=1?y=2', '/faxes?x=1'],
  ['/forms', '/forms/inbox'],
  ['/forms/inbox', '/forms/inbox'],
  ['/forms/lists/L1', '/forms/newsletters/lists/L1'],
  ['/forms/bogus/x', '/forms/inbox'],
  ['/forms/faxes/sent/F1', '/faxes/sent/F1'],
  ['/forms/automations/a%20b', '/forms/automations/a%20b'],
  ['/flows', '/forms/automations'],
  ['/templates?x=1', '/forms/templates'],
  ['/team?thread=channel%3Aabc', '/team-chat?thread=channel%3Aabc'],
  ['/contacts', '/contacts'],
])('%s opens %s', (request, path) => expect(resolveNavPath(request)).toEqual({ kind: 'route', path }))

// Built from the table, so a page added there is checked without a new row here.
test('links can open every page of the sidebar', () => {
  const paths = ROUTES.map(({ path }) => path)
  expect(paths.map((path) => resolveNavPath(path))).toEqual(paths.map((path) => ({ kind: 'route', path })))
})

// Both prefixes, encoded or not, must give the same plain number; the contact target carries no
// encoding.
test.each(['/contacts/%2B15551234567', '/contact/%2B15551234567', '/contact/+15551234567'])(
  '%s opens a person',
  (path) => expect(resolveNavPath(path)).toEqual({ kind: 'contact', phone: '+15551234567' }),
)

test('a path belongs to the page above it', () => {
  const idOf = (path: string) => routeForPath(path).id
  // '/voicemail' ends at the dashboard because this lookup knows only the table's own paths;
  // aliases are the resolver's job. The newsletters row shows that deeper paths still find their
  // page.
  expect(
    ['/payments/requests?x=1', '/help/', '/forms/newsletters/lists/abc', '/lines/abc/ai', '/voicemail', '/'].map(idOf),
  ).toEqual(['payments', 'help', 'forms-newsletters', 'lines', 'dashboard', 'dashboard'])
})

test('people see the pages of their build and their role', () => {
  const idsOf = (...who: Parameters<typeof visibleRoutes>) => visibleRoutes(...who).map(({ id }) => id)
  // Someone who is no admin, in a build without practice scope. The list also fixes the order.
  expect(idsOf(false)).toEqual(
    'dashboard schedule calls messages lines contacts team-chat website-chat settings help'.split(' '),
  )
  // An admin with practice scope sees the whole table, so this number changes with every row added
  // or removed.
  expect(idsOf(true, true)).toHaveLength(20)
  expect(idsOf(false, true, ['payments'])).not.toContain('payments')
})

// A capability still unknown hides payments, as does a state outside the shown ones. Blocked stays
// visible, and read-only depends on the actions.
test.each([
  [null, true],
  [{ state: 'available' }, true],
  [{ state: 'blocked' }, false],
  [{ state: 'read_only', actions: { refund: false } }, true],
  [{ state: 'read_only', actions: { refund: true } }, false],
])('payments of %j are hidden: %s', (capability, hidden) => expect(paymentsRouteHidden(capability)).toBe(hidden))
