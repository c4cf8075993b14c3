/*
 * Holds the wording of the connect steps: fixed texts, small functions that fit a domain, host or
 * address into a sentence, and one message for each error code. The panels read the texts directly
 * and look up errors by code. Sentences needed in more than one place are constants at the top, so
 * they stay the same throughout.
 */
import { NO_REPLIES } from '#renderer/email/settings/emailCopy.ts'
import type { DomainsCode } from '#shared/email/emailDomains.ts'

/**
 * Ends the messages for which adding the settings by hand is the way forward.
 */
const GUIDED = 'Add the settings yourself instead.'
/**
 * Shared by 'malformed' and 'failed', which the person can't tell apart.
 */
const TRY_AGAIN = 'That didn’t work. Nothing changed. Try again.'
const ADMINS = 'Only owners and admins can connect a domain.'

/**
 * Must stand above DOMAINS_ERROR_TEXT, which reads freshSignIn from it while the module loads.
 */
export const CONNECT_COPY = {
  claiming: 'Looking up who manages your domain…',
  how: 'How to connect',
  automatic: 'Connect automatically',
  guided: 'I’ll add the settings myself',
  guidedSub: 'We’ll show you each one and check it as you go.',
  guidedButton: 'Show me the first setting',
  send: 'Send the steps to someone else',
  sendSub: 'For whoever manages your website.',
  sendButton: 'Send the steps',
  cancelled: 'Nothing was changed at your DNS host. Choose how to connect.',
  notYet: 'Not there yet. Changes can take up to an hour. We’ll keep checking and email you.',
  dmarc: 'Also add a DMARC setting (recommended)',
  dmarcWhy: 'Protects your name from fake emails.',
  connectedLead: 'Kivo found every setting.',
  connectedPanel: `Clients see the new address on their next email. ${NO_REPLIES}`,
  test: 'Send me a test',
  testing: 'Sending…',
  tested: 'Sent to your email. It can take a minute to arrive.',
  back: 'Back',
  tryAgain: 'Try again',
  done: 'Done',
  freshSignIn: 'Sign in again to confirm it’s you. Connecting a domain needs a fresh sign-in.',
}

/**
 * Uses || so that an empty domain also becomes "your domain", not just null.
 */
export const connectLabel = (domain: string | null): string => `Connect ${domain || 'your domain'}`

/**
 * Replaces null alone, so autoButton(null) reads "Sign in to your DNS host". An empty name would
 * pass through here, whereas hostLine treats it as unknown.
 */
const hostOr = (name: string | null) => name ?? 'your DNS host'

/**
 * An unknown host gets a sentence of its own, since the general wording would say nothing useful
 * here.
 */
export const hostLine = (name: string | null): string =>
  name ? `Your domain is managed at ${name}.` : 'We couldn’t tell who manages your domain.'
export const autoSub = (name: string | null): string => `Sign in to ${hostOr(name)} and approve. About a minute.`
export const autoButton = (name: string | null): string => `Sign in to ${hostOr(name)}`

export const connectedTitle = (domain: string): string => `${domain} is connected`
export const connectedFrom = (address: string): string => `Your emails now come from ${address}`

/**
 * The Record type makes the compiler ask for a text for each DomainsCode, so a new code can't be
 * left without a message. The panels index it straight from state.error and have no fallback of
 * their own.
 */
export const DOMAINS_ERROR_TEXT: Record<DomainsCode, string> = {
  DOMAIN_REFUSED: 'This domain can’t be connected. Keep the Kivo address, or use your website’s domain.',
  DOMAIN_UNAVAILABLE: 'Another practice already uses this domain in Kivo. If it’s yours, contact support.',
  DOMAIN_ALREADY_CONNECTED: 'This domain is already connected. Open it in Settings › Email.',
  DOMAIN_CONNECT_NOT_OFFERED: `Connect automatically isn’t available for this domain. ${GUIDED}`,
  DOMAIN_CONNECT_UNAVAILABLE: `Connect automatically isn’t available right now. ${GUIDED}`,
  DOMAIN_RECORDS_NOT_READY:
    'Kivo is still preparing your domain’s settings. Try again in a minute, or add the settings yourself.',
  DMARC_EXISTS: 'Your domain already has a DMARC setting, so Kivo won’t add one.',
  PRACTICE_NOT_READY:
    'Finish setting up your practice first: the owner’s identity check and the BAA. Then connect your domain.',
  PRACTICE_CHECK_UNAVAILABLE:
    'We couldn’t check your practice’s setup just now. Nothing changed. Try again in a minute.',
  FRESH_SIGN_IN_REQUIRED: CONNECT_COPY.freshSignIn,
  RATE_LIMITED: 'Too many tries. Wait a few minutes, then try again.',
  EMAIL_FORBIDDEN: ADMINS,
  offline: 'Connect to the internet to connect your domain.',
  not_found:
    'Connect automatically isn’t ready for this domain yet. Add the settings yourself, or try again in a few minutes.',
  forbidden: ADMINS,
  signed_out: 'Sign in again to connect your domain.',
  malformed: TRY_AGAIN,
  failed: TRY_AGAIN,
  blocked: `Kivo couldn’t open your DNS host’s page safely. ${GUIDED}`,
  no_url: 'That sign-in link has ended. Try again.',
}
