/*
 * Keeps the wording that the settings row and the sheet share, so the same state reads the same in
 * both. The functions expect numbers already in display form.
 */
import type { ForwardingLine } from './useForwardingCheck.ts'

export const STATE_WORDS = {
  works: 'Forwarding works',
  not_reaching: 'Not reaching Kivo yet',
  unchecked: 'Not checked yet',
  checking: 'Checking now…',
}

export const MAY_TAKE_MINUTES = 'It can take a few minutes to start working.'

export const outgoingNote = (number: string): string =>
  `Calls you make and texts you send show ${number}. Texts sent to your old number don’t reach Kivo.`

export const didNotArrive = ({ forwardedFrom }: ForwardingLine): string =>
  `Kivo called ${forwardedFrom} and the call didn’t arrive.`
