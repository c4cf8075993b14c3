/*
 * Checks what emailPage makes of plain settings objects, without rendering anything or faking a
 * bridge. Each case lays a few changed fields over one working set of settings and looks at the
 * kind, the main button, the rows or the wording.
 */
import { expect, test } from 'vitest'

import type { EmailSettings } from '#shared/email/emailSettings.ts'

import { emailPage } from './emailPage.ts'

/**
 * Unchanged, these settings give the kind kivo_only, because the domain is null.
 */
const SETTINGS: EmailSettings = {
  status: 'ready',
  address: 'willow@mail.example',
  from_name: 'Willow',
  team_regular_allowed: true,
  sending_paused: false,
  trust_limits: { emails_per_day: 1200 },
  domain: null,
  suggested_local_part: null,
  terms_current: true,
}
/**
 * Returns the domain inside an object, ready to be spread next to other fields such as
 * sending_paused.
 */
const domain = (status: 'connected' | 'needs_attention' | 'verifying', missing: 'signing' | null = null) => ({
  domain: { id: 'd', name: 'w.example', status, found: 1, total: 3, missing, checked_at: null },
})
/**
 * One count is null and one is 1, so a single line of numbers shows both the unknown and the known
 * case.
 */
const usage = {
  state: 'ok',
  usage: { period_start: '', period_end: '', sent: 1200, didnt_arrive: null, marked_spam: 1 },
} as const

/**
 * Usage is handed over for read-only access too, so a missing month there is the doing of
 * emailPage.
 */
function page(settings: Partial<EmailSettings>, access: 'full' | 'read_only' = 'full', ownAddress = true) {
  return emailPage({
    settings: { state: 'ok', access, settings: { ...SETTINGS, ...settings } },
    usage,
    owner: 'Dana Reyes',
    ownAddress,
  })
}

// The paused case also has a connected domain, which shows that the pause wins over "ready".
test.each([
  { settings: { status: 'not_set_up' }, kind: 'not_set_up', leadsTo: { kind: 'setup' } },
  {
    settings: { sending_paused: true, ...domain('connected') },
    kind: 'paused_by_kivo',
    leadsTo: { kind: 'path', path: '/help' },
  },
  {
    settings: domain('needs_attention', 'signing'),
    kind: 'needs_attention',
    leadsTo: { kind: 'wizard', request: { step: 'fix', domainId: 'd' } },
  },
  {
    settings: domain('verifying'),
    kind: 'domain_checking',
    leadsTo: { kind: 'wizard', request: { step: 'continue', domainId: 'd' } },
  },
  { settings: domain('connected'), kind: 'ready' },
  { settings: {}, kind: 'kivo_only' },
] as const)('$kind offers its step, and members only look', ({ settings, kind, leadsTo }) => {
  expect(page(settings)).toMatchObject({ kind, readOnly: false })
  // The last two cases have no leadsTo, so for them this checks that there is no main button.
  expect(page(settings).primary?.to).toEqual(leadsTo)

  const seen = page(settings, 'read_only')
  // The month is undefined before e-mail is set up and null for members afterwards; both count as
  // absent here.
  expect([seen.primary, seen.secondary, seen.month ?? null]).toEqual([undefined, undefined, null])
  // "Open" only leads to another page, so members may keep it. Any other action would offer them a
  // change.
  expect((seen.rows ?? []).filter(({ action }) => action && action.label !== 'Open')).toEqual([])
})

test('a connected domain without an address sends nothing, and says so', () => {
  expect(page(domain('connected')).status?.text).toBe('Emails come from w.example · Working')
  // Only the last argument differs from the line above, so the changed text comes from the missing
  // address.
  const without = page(domain('connected'), 'full', false)
  expect(without.status?.text).toContain('Emails still come from willow@mail.example.')
  expect(without.primary?.to).toEqual({ kind: 'section', section: 'email-addresses' })
})

test('the rows follow the domain, and the month leaves out what isn’t known', () => {
  const keys = (settings: Partial<EmailSettings>) => page(settings).rows?.map(({ key }) => key)
  // Checks that these rows are present without fixing their order or the rest of the list.
  expect(keys({})).toEqual(expect.arrayContaining(['address', 'limit', 'own']))
  expect(keys(domain('connected'))).not.toEqual(expect.arrayContaining(['address']))
  expect(page({}).month).toBe('1,200 sent · 1 marked as spam')
  expect(page(domain('needs_attention', 'signing')).attention?.missing).toBe(
    '“Signs your emails” is missing from w.example.',
  )
  expect(page({ status: 'not_set_up' }, 'read_only').lead).toContain('Dana Reyes')
})
