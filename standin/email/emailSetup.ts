/*
 * Answers a practice's requests about its email settings, usage, terms and first setup. The
 * wrappers from emailRecords.ts hand each handler the practice's PracticeEmail record, which the
 * handlers read or change in place. The terms must be accepted before setup, because setup
 * compares the accepted version with TERMS. A successful setup fills the record through
 * makeAddress and answers with the same settings view that the settings route gives.
 */
import { recordOf, textOf } from '#shared/values/read.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { isConnected } from './emailDomains.ts'
import { withEmail, withEmailAsAdmin, withEmailFresh, type DomainRow, type PracticeEmail } from './emailRecords.ts'

const EMAIL_DOMAIN = 'mail.kivo.example'

/**
 * A new terms_version outdates earlier acceptances: terms_current turns false and setup refuses
 * until the terms are accepted again.
 */
const TERMS = { terms_version: '2026-1', aup_version: '2026-1' }
const RESERVED = ['admin', 'kivo', 'support', 'postmaster']
/**
 * Matches anywhere in a name and in any case, so "Riverbank Clinic" is held as well as "First
 * Bank".
 */
const HELD_NAME = /bank|insur/i

const MISSING = { ownership: 'ownership', spf: 'sending', dkim: 'signing' } as Partial<Record<string, string>>

function domainSummary({ id, name, used, records }: DomainRow) {
  const required = records.filter((row) => row.required)
  const missing = required.filter(({ state }) => state !== 'found')
  // With three required records of which two are found, found is 2, total is 3 and missing is
  // worded from the purpose of the one left. No missing record means connected, even when none is
  // required.
  return {
    id,
    name,
    status: missing.length === 0 ? 'connected' : used ? 'needs_attention' : 'verifying',
    found: required.length - missing.length,
    total: required.length,
    missing: MISSING[missing[0]?.purpose ?? ''] ?? null,
  }
}

export function settingsOf(email: PracticeEmail, practiceName: string) {
  const { address, fromName, paused, teamMaySend, termsAccepted, domains } = email
  // The last connected domain wins. Without one, the last in the list is shown, so a domain still
  // being verified appears too; an empty list ends as null.
  const domain = domains.findLast(isConnected) ?? domains.at(-1)
  return {
    status: paused ? 'paused_by_kivo' : address ? 'ready' : 'not_set_up',
    address,
    from_name: fromName,
    display_name_state: HELD_NAME.test(fromName ?? '') ? 'held_for_review' : 'approved',
    team_regular_allowed: teamMaySend,
    sending_paused: paused,
    trust_limits: { emails_per_day: 200 },
    domain: domain ? domainSummary(domain) : null,
    suggested_local_part: practiceName
      .toLowerCase()
      .replaceAll(/[^a-z0-9]/g, '')
      .slice(0, 32),
    terms_current: termsAccepted === TERMS.terms_version,
  }
}

/** The practice's first address, on the shared sending domain. */
export function makeAddress(email: PracticeEmail, practiceId: string, local_part: string, display_name: string): void {
  // Nothing is checked here: the setup route validates both values first and refuses a second
  // setup, which would push another sender with the same id.
  email.address = `${local_part}@${EMAIL_DOMAIN}`
  email.fromName = display_name
  email.termsAccepted = TERMS.terms_version
  email.senders.push({
    id: `sender-${practiceId}`,
    kind: 'practice',
    local_part,
    domain_id: null,
    domain: null,
    display_name,
    owner_sub: null,
  })
}

export function emailSetupRoutes(world: World): Routes {
  const settingsFor = (email: PracticeEmail, practiceId: string) =>
    settingsOf(email, world.records.practices.find(({ id }) => id === practiceId)?.displayName ?? '')

  const termsOf = ({ termsAccepted }: PracticeEmail) => ({
    ...TERMS,
    terms_url: 'https://kivo.example/legal/email-terms',
    aup_url: 'https://kivo.example/legal/acceptable-use',
    accepted: termsAccepted === TERMS.terms_version,
  })

  return {
    'GET /email/settings': withEmail(world, (_request, email, caller) =>
      ok({
        access: isAdmin(world, caller) ? 'full' : 'read_only',
        settings: settingsFor(email, caller.practiceId),
      }),
    ),
    'GET /email/usage': withEmailAsAdmin(world, (_request, { sent }) => {
      const month = new Date(world.now()).toISOString().slice(0, 7)
      return ok({
        period_start: `${month}-01`,
        period_end: `${month}-28`,
        sent: sent.length,
        didnt_arrive: 0,
        marked_spam: 0,
      })
    }),
    'GET /email/terms': withEmail(world, (_request, email) => ok(termsOf(email))),
    'POST /email/terms/accept': withEmailAsAdmin(world, ({ body }, email) => {
      const { terms_version, aup_version } = recordOf(body)
      if (terms_version !== TERMS.terms_version || aup_version !== TERMS.aup_version)
        return refuse(409, 'EMAIL_TERMS_OUTDATED')
      email.termsAccepted = TERMS.terms_version
      return ok(termsOf(email))
    }),
    'POST /email/setup': withEmailFresh(world, ({ body, headers }, email, { practiceId }) => {
      const key = textOf(headers['x-idempotency-key'])
      // A repeated request gets the stored answer. This must come before the checks below, or the
      // retry would be refused because the address now exists.
      if (email.setup?.key === key) return ok(email.setup.answer)
      const localPart = textOf(recordOf(body).local_part)
      const name = textOf(recordOf(body).display_name)
      if (email.termsAccepted !== TERMS.terms_version) return refuse(409, 'EMAIL_TERMS_REQUIRED')
      if (email.address) return refuse(409, 'EMAIL_ALREADY_SET_UP')
      // The lookahead limits the length to 3 to 32 characters; the rest allows a dot or hyphen
      // only singly between letters or digits. "front-desk" passes, "front--desk" and "-desk"
      // don't.
      if (!/^(?=.{3,32}$)[a-z0-9]+([.-][a-z0-9]+)*$/.test(localPart)) return refuse(422, 'LOCAL_PART_INVALID')
      if (RESERVED.includes(localPart)) return refuse(422, 'LOCAL_PART_RESERVED')
      if (!name || name.length > 80) return refuse(422, 'NAME_INVALID')
      makeAddress(email, practiceId, localPart, name)
      const answer = { settings: settingsFor(email, practiceId), created: true }
      // Stored only after success, so a refused attempt can be corrected and sent again under the
      // same key.
      email.setup = { key, answer }
      return ok(answer)
    }),
  }
}
