/*
 * Claims a domain, checks its DNS records, opens the sign-in page of its DNS host and sends the
 * steps to an address. Three calls share a map in memory and need this order: check stores the
 * host, connectUrl files a link under its template, and openConnect takes it out again. The
 * service's data is cleaned before use, and refusals come back as codes. Sending the steps uses
 * none of that shared state.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import {
  STEPS_SERVER_CODES,
  type CheckAnswer,
  type ClaimAnswer,
  type ConnectInput,
  type ConnectTemplate,
  type ConnectUrlAnswer,
  type DomainsCode,
  type DomainsFailure,
  type OpenConnectAnswer,
  type SendStepsAnswer,
  type SendStepsInput,
} from '#shared/email/emailDomains.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { domainsFailureOf, stepsFailureOf } from './domainFailures.ts'
import { cleanCheck, cleanClaim, cleanConnectUrl, connectUrlAllowed } from './domainRecords.ts'

/**
 * Counts pairs of practice and domain. When one falls out, its links go too, and a new check is
 * needed.
 */
const KEPT = 20
/**
 * The longest that a link is kept, even if the service lets it live longer.
 */
const URL_MAX_MS = 30 * MINUTE_MS

interface Held {
  /** Where the last check says that the DNS host's sign-in page is. */
  host: string | null
  /**
   * One link for each template at most; a newer one replaces the older.
   */
  urls: Partial<Record<ConnectTemplate, { url: string; expiresAt: number }>>
}

export interface EmailDomainsDeps {
  request: ApiRequest
  practiceId: () => Promise<string | null>
  openInBrowser: (url: string) => Promise<void>
  now: () => number
  info: LogEvent
  warn: LogEvent
}

const refused = (code: DomainsCode): DomainsFailure => ({ ok: false, code })

/**
 * Connects a practice's own domain. The sign-in link of its DNS host never leaves the main process, and is opened once, and
 * only on the host that the last check named.
 */
export function createEmailDomains({ request, practiceId, openInBrowser, now, info, warn }: EmailDomainsDeps) {
  /** Oldest check first. */
  const held = new Map<string, Held>()

  const pathOf = (domainId: string, what: string) => `/email/domains/${idInPath(domainId)}/${what}`
  // The practice is part of the key, so a link fetched for one practice isn't found after a switch
  // to another. A dash takes its place when there is none.
  const keyOf = async (domainId: string) => `${(await practiceId()) ?? '-'}:${domainId}`

  function remember(key: string, host: string | null) {
    const before = held.get(key)
    // A Map keeps its insertion order, and set alone would leave a known key in its old place.
    // Deleting it first makes it the newest.
    held.delete(key)
    // Links outlive a repeated check that names the same host. A changed host drops them all.
    held.set(key, { host, urls: before?.host === host ? before.urls : {} })
    // With 21 entries the first is deleted, and the size test then spares the rest.
    for (const oldest of held.keys()) if (held.size > KEPT) held.delete(oldest)
  }

  /** The usable part of a successful answer, or the failure, which is logged. */
  async function ask<Clean extends object>(
    path: string,
    call: ServiceCall,
    clean: (data: unknown) => Clean | null,
    event: string,
    meta: Record<string, unknown> = {},
  ): Promise<Clean | DomainsFailure> {
    const { status, data }: ServiceAnswer = await request(path, call)
    if (status === 0) return refused('offline')
    const usable = status < 400 ? clean(data) : null
    if (usable) return usable
    // A success that can't be used becomes malformed; any other failure goes by the service's code
    // or status.
    const failure = status < 400 ? refused('malformed') : domainsFailureOf(status, data)
    info(event, { status, code: failure.code, ...meta })
    return failure
  }

  async function claim({ domain }: { domain: string }): Promise<ClaimAnswer> {
    const call = { method: 'POST', body: { domain } }
    const claimed = await ask('/email/domains', call, cleanClaim, 'email_domain_claim_failed')
    // The field "ok" marks a failure here, so a cleaned result must never have a field of that
    // name.
    if ('ok' in claimed) return claimed
    info('email_domain_claimed', { domain_id: claimed.domain_id })
    return { ok: true, ...claimed }
  }

  async function check({ domain_id }: { domain_id: string }): Promise<CheckAnswer> {
    // The key is made before the request, so a switch of practice meanwhile can't file the host
    // under the wrong one.
    const key = await keyOf(domain_id)
    function clean(data: unknown) {
      const checked = cleanCheck(data)
      // An answer about another domain is treated as malformed, and its host is never stored.
      return checked?.view.domain_id === domain_id ? checked : null
    }
    const checked = await ask(pathOf(domain_id, 'check'), {}, clean, 'email_domain_check_failed', { domain_id })
    if ('ok' in checked) return checked
    remember(key, checked.connectHost)
    return { ok: true, check: checked.view }
  }

  async function connectUrl({ domain_id, template }: ConnectInput): Promise<ConnectUrlAnswer> {
    const key = await keyOf(domain_id)
    const event = 'email_domain_connect_url_failed'
    // Without a host from a check, any link would be refused later, so none is asked for.
    if (!held.get(key)?.host) {
      info(event, { code: 'DOMAIN_CONNECT_NOT_OFFERED', domain_id, where: 'app' })
      return refused('DOMAIN_CONNECT_NOT_OFFERED')
    }
    const call = { method: 'POST', body: { template } }
    const clean = (data: unknown) => cleanConnectUrl(data, template)
    const link = await ask(pathOf(domain_id, 'connect-url'), call, clean, event, { domain_id })
    if ('ok' in link) return link

    // A check may have named another host meanwhile.
    const entry = held.get(key)
    // The entry is read after the request, since a check replaces the whole object and a link put
    // into the old one would be lost.
    if (!entry || !connectUrlAllowed(link.url, entry.host)) {
      warn('email_domain_connect_url_refused', { domain_id, template })
      return refused('blocked')
    }
    // The earlier time wins: a two-hour link is kept for 30 minutes, a ten-minute link for ten.
    const expiresAt = Math.min(Date.parse(link.view.expires_at), now() + URL_MAX_MS)
    entry.urls[template] = { url: link.url, expiresAt }
    info('email_domain_connect_url', { domain_id, template })
    return { ok: true, ...link.view }
  }

  async function openConnect({ domain_id, template }: ConnectInput): Promise<OpenConnectAnswer> {
    const entry = held.get(await keyOf(domain_id))
    const link = entry?.urls[template]
    if (!entry || !link) return refused('no_url')
    // No await lies between the lookup and this line, so only one of two simultaneous calls gets
    // the link. It is also gone if it has expired or fails to open, and connectUrl must then fetch
    // another.
    delete entry.urls[template]
    if (link.expiresAt <= now()) return refused('no_url')
    // Tested again at the last moment, against the host that is held now.
    if (!connectUrlAllowed(link.url, entry.host)) {
      warn('email_domain_connect_open_refused', { domain_id, template })
      return refused('blocked')
    }
    try {
      await openInBrowser(link.url)
    } catch {
      // The error may name the link, which signs in to the DNS host.
      info('email_domain_connect_open_failed', { domain_id, template })
      return refused('failed')
    }
    info('email_domain_connect_opened', { domain_id, template })
    return { ok: true }
  }

  async function sendSteps({ domain_id, to, note }: SendStepsInput): Promise<SendStepsAnswer> {
    const { status, data, outcome } = await request(pathOf(domain_id, 'send-steps'), {
      method: 'POST',
      body: { to, ...(note && { note }) },
      refusals: [...STEPS_SERVER_CODES, 'INVALID_NOTE', 'EMAIL_FORBIDDEN'],
    })
    // Only a request that never left is offline. A lost answer also has status 0, but goes on to
    // unknown.
    if (status === 0 && outcome === 'notSent') return { ok: false, code: 'offline' }
    const { sent, expires_at } = recordOf(data)
    const done = outcome === 'done'
    if (done && sent === true && !Number.isNaN(Date.parse(textOf(expires_at)))) {
      info('email_domain_steps_sent', { domain_id })
      return { ok: true, expires_at: textOf(expires_at) }
    }
    // Neither a lost answer nor an unreadable "sent" means that nothing went out.
    const maybeSent = outcome === 'unknown' || (done && sent === true)
    // { sent: true } without a readable date gives unknown, so nobody is told that it failed. {
    // sent: false } goes by the status and gives failed.
    const failure = maybeSent ? ({ ok: false, code: 'unknown' } as const) : stepsFailureOf(status, data)
    // The log gets neither the address nor the note.
    info('email_domain_steps_failed', { status, code: failure.code, domain_id })
    return failure
  }

  return { claim, check, connectUrl, openConnect, sendSteps }
}
