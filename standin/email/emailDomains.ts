/*
 * Lets a practice claim a domain to send from and follow its DNS records until they are found.
 * Claiming creates the domain with the records it needs; the exported functions then set the state
 * of those records, and whether the domain is connected is worked out from them when asked. No
 * real DNS is looked up here. Claiming and connecting need an administrator with a recent sign-in,
 * while checking needs only a signed-in person.
 */
import { createHash } from 'node:crypto'

import { DOMAIN } from '#shared/email/emailDomains.ts'
import { DAY_MS, HOUR_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import {
  emailOf,
  sendMail,
  withEmail,
  withEmailAsAdmin,
  withEmailFresh,
  type DnsRow,
  type DomainRow,
  type PracticeEmail,
} from './emailRecords.ts'

const NOT_FOUND = refuse(404, 'DOMAIN_NOT_FOUND')

function recordsFor(domain: string): DnsRow[] {
  // A record starts as required and not yet found unless more says otherwise, as it does for
  // DMARC.
  const record = (purpose: string, name: string, expected: string, more: Partial<DnsRow> = {}): DnsRow => ({
    purpose,
    name,
    expected,
    required: true,
    state: 'not_yet',
    mistake: null,
    found: [],
    ...more,
  })
  // Comes from the name alone, so a domain has the same expected values whenever they are made.
  // The digest is 43 characters long, and the DKIM row repeats it five times to reach 215.
  const secret = createHash('sha256').update(domain).digest('base64url')
  // The SPF row starts with a value already found at the name, which lacks the second include, so
  // a page can show the present value beside the expected one.
  return [
    record('ownership', `_kivo.${domain}`, `kivo-verify=${secret}`),
    record('spf', domain, 'v=spf1 include:_spf.google.com include:_spf.mail.kivo.example ~all', {
      found: ['v=spf1 include:_spf.google.com ~all'],
    }),
    record('dkim', `kivo._domainkey.${domain}`, `v=DKIM1; k=rsa; p=${secret.repeat(5)}`),
    record('dmarc', `_dmarc.${domain}`, 'v=DMARC1; p=none; rua=mailto:dmarc@mail.kivo.example', { required: false }),
  ]
}

/**
 * Worked out on each call, so losing one required record disconnects the domain at once. With
 * ownership, SPF and DKIM found it is connected, whatever the state of DMARC.
 */
export const isConnected = ({ records }: DomainRow): boolean =>
  records.every(({ required, state }) => !required || state === 'found')

/** The record is in the domain's DNS. */
export function findRecord(domain: DomainRow, row: DnsRow): void {
  // Changes the row in place, so it has to be one of domain.records for the next line to count it.
  Object.assign(row, { state: 'found', mistake: null, found: [row.expected] })
  // Turns true when the last required record is found, and stays true when a record is lost later.
  domain.used ||= isConnected(domain)
}

/**
 * Leaves the domain's used flag alone, so a domain that was connected once can still be told from
 * one that never was.
 */
export function loseRecord(row: DnsRow): void {
  Object.assign(row, { state: 'not_yet', found: [] })
}

/** What the person approves on the DNS host's page. */
export function approveAtDnsHost(domain: DomainRow): void {
  // Optional rows are skipped, so DMARC keeps its state while the domain becomes connected.
  for (const row of domain.records) if (row.required) findRecord(domain, row)
  domain.attempt = { template: 'sending', state: 'returned', host_error: false }
}

/**
 * Claiming a name again gives back the same row with its progress, so a repeated request resets
 * nothing. It looks at this practice only; the caller has to check first that no other practice
 * holds the name.
 */
export function claimDomain(email: PracticeEmail, name: string): DomainRow {
  const known = email.domains.find((one) => one.name === name)
  if (known) return known
  const id = `d_${createHash('sha1').update(name).digest('hex')}`
  // The host is copied, so a later change to the practice's dnsHost applies to the next domain and
  // not to this one.
  const domain = { id, name, host: { ...email.dnsHost }, used: false, attempt: null, records: recordsFor(name) }
  email.domains.push(domain)
  return domain
}

function checkOf({ id, name, host, attempt, records }: DomainRow, ready: boolean) {
  return {
    domain_id: id,
    domain: name,
    status: ready ? 'connected' : 'verifying',
    ready,
    dns_host: { key: host.key, name: host.name },
    connect_automatically: host.connectHost !== null,
    connect_host: host.connectHost,
    connect_attempt: attempt,
    records: records.map((row) => ({ ...row, type: 'TXT' })),
  }
}

export function emailDomainRoutes(world: World): Routes {
  // Searches the practice's own domains only, so the id of another practice's domain gives the
  // same 404 as an unknown one.
  const ofDomain = ({ domains }: PracticeEmail, id = '') => domains.find((one) => one.id === id)
  const isTaken = (name: string, own: PracticeEmail) =>
    world.records.practices.some(({ id }) => {
      const other = emailOf(world, id)
      // emailOf gives the same object for a practice each time, so comparing identity leaves out
      // the caller's own record, and claiming one's own domain again isn't refused.
      return other !== own && other.domains.some((one) => one.name === name)
    })

  return {
    'POST /email/domains': withEmailFresh(world, ({ body }, email) => {
      const name = textOf(recordOf(body).domain)
      if (!DOMAIN.test(name)) return refuse(422, 'DOMAIN_REFUSED')
      if (!email.address) return refuse(409, 'PRACTICE_NOT_READY')
      if (isTaken(name, email)) return refuse(409, 'DOMAIN_UNAVAILABLE')
      const { id } = claimDomain(email, name)
      return ok({ domain_id: id, domain: name })
    }),
    'GET /email/domains/:id/check': withEmail(world, ({ params }, email) => {
      const domain = ofDomain(email, params.id)
      return domain ? ok({ check: checkOf(domain, isConnected(domain)) }) : NOT_FOUND
    }),
    'POST /email/domains/:id/connect-url': withEmailFresh(world, ({ params, body }, email) => {
      const domain = ofDomain(email, params.id)
      const template = textOf(recordOf(body).template)
      if (!domain) return NOT_FOUND
      if (!domain.host.connectHost) return refuse(409, 'DOMAIN_CONNECT_NOT_OFFERED')
      // Only the sending template is followed as an attempt, which approveAtDnsHost later moves
      // from waiting to returned. Another template still gets its URL but leaves the last attempt
      // as it was.
      if (template === 'sending') domain.attempt = { template, state: 'waiting', host_error: false }
      const query = new URLSearchParams({ domain: domain.name, template })
      return ok({
        url: `https://${domain.host.connectHost}/connect?${query.toString()}`,
        expires_at: new Date(world.now() + HOUR_MS).toISOString(),
        dmarc_starter_available: domain.records.some(({ purpose, found }) => purpose === 'dmarc' && found.length === 0),
      })
    }),
    'POST /email/domains/:id/send-steps': withEmailAsAdmin(world, ({ params, body }, email, { practiceId }) => {
      const domain = ofDomain(email, params.id)
      const { to, note } = recordOf(body)
      if (!domain) return NOT_FOUND
      if (!/^[^@\s]+@[^@\s]+$/.test(textOf(to))) return refuse(422, 'INVALID_ADDRESS')
      if (textOf(note).length > 280) return refuse(422, 'INVALID_NOTE', {}, 'Keep the note to 280 characters.')
      // Takes each required record, found or not, as one line of name and expected value; DMARC
      // stays out.
      const missing = domain.records
        .filter(({ required }) => required)
        .map(({ name, expected }) => `${name}: ${expected}`)
      sendMail(world, practiceId, {
        to: textOf(to),
        subject: `DNS settings for ${domain.name}`,
        text: [textOf(note), ...missing].join('\n'),
      })
      return ok({ sent: true, expires_at: new Date(world.now() + 14 * DAY_MS).toISOString() })
    }),
  }
}
