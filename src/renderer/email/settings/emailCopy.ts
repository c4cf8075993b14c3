/*
 * Holds the wording of Settings › Email, with small functions where a sentence depends on a name
 * or on counts. emailPage picks most of the texts and the view takes a few directly. The keys
 * offline and error are looked up by the state of the answer, so they have to keep those names.
 */
import type { EmailDomainSetting, EmailDomainSummary } from '#shared/email/emailSettings.ts'

export const SUB = 'Where your emails come from, and whether they’re arriving.'

export const NO_REPLIES = 'Kivo doesn’t show their replies, so ask them to call or text you.'

export const EMAIL_COPY = {
  loading: 'Loading email settings…',
  offline: 'You’re offline. Email settings show again when you’re back online.',
  error: 'Couldn’t load email settings.',
  tryAgain: 'Try again',
  // Only null gives the general words; an empty name would leave a gap in the sentence.
  memberNotSetUp: (owner: string | null) =>
    `Email isn’t set up yet. ${owner ?? 'The owner of your practice'} can turn it on.`,
  lead: `Reminders and other emails that Kivo sends clients then come from your practice’s address. ${NO_REPLIES}`,
  replies: `Clients may answer these emails. ${NO_REPLIES}`,
  setUp: 'Set up email',
  pausedByKivo: 'Kivo has paused sending for your practice. Nothing goes out until it’s cleared. Contact support.',
  attention: 'Needs attention',
  fixIt: 'Fix it',
  sendSteps: 'Send the steps to someone else',
  continueSetup: 'Continue',
  useOwn: 'Use your own address',
  secureLater: 'Can’t be sent from Kivo yet',
}

export const SETTING_NAME: Record<EmailDomainSetting, string> = {
  ownership: 'Proves you own it',
  sending: 'Lets Kivo send for you',
  signing: 'Signs your emails',
  dmarc: 'Protects your name',
}

/** How far the service is with a domain that isn't connected yet. */
export function domainLine({ name, found, total }: EmailDomainSummary): string {
  // Zero is a known count: 0 of 3 gives "Checking w.example · 0 of 3 settings found". One unknown
  // number is enough to leave both out.
  return found === null || total === null
    ? `Checking ${name}`
    : `Checking ${name} · ${found} of ${total} settings found`
}
