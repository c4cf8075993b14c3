/*
 * Connects the set-up screens to the main process through `window.kivo`. `setupApi` picks the
 * bridge calls together under one interface, so that a test can hand in its own object instead.
 * Reading is forgiving where a blank field will do and strict where a wrong answer would mislead:
 * `prefill` gives null, while `localPartsOn` rejects.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { reloadQueries } from '#renderer/data/reading/queryClient.ts'
import type { DomainsApi } from '#renderer/email/domains/domainsApi.ts'
import type {
  EmailSetupAnswer,
  EmailSetupInput,
  EmailTermsAnswer,
  EmailTermsVersions,
} from '#shared/email/emailSettings.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { SetupPrefill } from './setupReducer.ts'

export interface OwnAddress {
  local_part: string
  domain_id: string
  display_name: string
}

/** What the set-up asks of the main process. */
export interface SetupApi {
  terms: () => Promise<EmailTermsAnswer>
  acceptTerms: (versions: EmailTermsVersions) => Promise<EmailTermsAnswer>
  setup: (input: EmailSetupInput) => Promise<EmailSetupAnswer>
  /** Null when the settings can't be read. */
  prefill: () => Promise<SetupPrefill | null>
  openExternal: (url: string) => void
  domains: DomainsApi
  /** The names of the practice's own addresses on a domain. Rejects when they can't be read. */
  localPartsOn: (domain: string) => Promise<string[]>
  addAddress: (address: OwnAddress) => Promise<{ ok: boolean }>
}

/** The key under which the screens read the e-mail settings. */
export const EMAIL_KEY = ['email'] as const

/**
 * Reads both sources at once, and a failure of either becomes null instead of rejecting the pair.
 * Without the snapshot the form merely starts with fewer values; without the e-mail settings there
 * is nothing to start from, so the result is null. The name is the first of three that isn't
 * blank: a `from_name` of "  " gives way to `organization_name`, then to `name`.
 */
async function prefill(): Promise<SetupPrefill | null> {
  const { settings, emailSettings } = window.kivo
  const [snapshot, email] = await Promise.all([
    settings.getSnapshot().catch(() => null),
    emailSettings.get().catch(() => null),
  ])
  if (email?.state !== 'ok') return null
  const practice = recordOf(recordOf(snapshot).practice)
  const { status, address, from_name, domain, suggested_local_part } = email.settings
  const name = [from_name, practice.organization_name, practice.name].map((one) => textOf(one).trim()).find(Boolean)
  return {
    full: email.access === 'full',
    prefill: {
      name: name ?? null,
      website: textOrNull(textOf(practice.website).trim()),
      suggestedLocalPart: suggested_local_part,
      sharedDomain: kivoConfig.emailDomain,
    },
    current: { setUp: status !== 'not_set_up', address, domain: domain?.name ?? null },
  }
}

export const setupApi = (): SetupApi => {
  const { emailSetup, emailDomains, emailSenders, system } = window.kivo
  return {
    terms: emailSetup.terms,
    acceptTerms: emailSetup.acceptTerms,
    setup: async (input) => {
      // The reload follows whatever the answer says, a refusal included, and isn't awaited, so the
      // screen gets its answer without waiting for the queries.
      const answer = await emailSetup.setup(input)
      // The window may be gone by now.
      void reloadQueries(EMAIL_KEY)
      return answer
    },
    prefill,
    // Fire and forget: a link that fails to open is ignored, and no rejection goes unhandled.
    openExternal: (url) => void system.openExternal(url).catch(() => {}),
    domains: emailDomains,
    // Only the listed domain is put in lower case, so `domain` must come in lower case already. An
    // unread list throws, because an empty array would tell `useOwnAddress` that the domain has no
    // address yet.
    localPartsOn: async (domain) => {
      const listed = await emailSenders.list()
      if (listed.state !== 'ok') throw new Error('email_senders_unread')
      return listed.senders
        .filter((one) => one.kind === 'practice' && one.domain?.toLowerCase() === domain)
        .map(({ local_part }) => local_part)
    },
    addAddress: (address) => emailSenders.save({ op: 'add', kind: 'practice', ...address }),
  }
}
