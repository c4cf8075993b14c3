/*
 * Decides whether a contact's number can be called and texted, and which reason to show if not.
 * The raw text is first reduced to a number that can be dialled; with one, each line that texts is
 * asked about it, and the answers are merged into a single consent. That consent and the raw text
 * then give the state of both buttons.
 */
import { useLoad } from '#renderer/data/useLoad.ts'
import type { RecipientCheck } from '#shared/bulkTexts.ts'
import { normalizePhone } from '#shared/contacts.ts'
import { readDialled, samePhone } from '#shared/phone.ts'

const EMERGENCY_REASON = 'That’s an emergency number, so it can’t be called or texted from here.'
const OPTED_OUT_REASON = 'This number opted out of texts.'
const BLOCKED_REASON = 'This number is blocked.'

type TextConsent = 'unknown' | 'ok' | 'opted_out' | 'blocked'

interface ReachAction {
  enabled: boolean
  reason: string | null
}

export interface ReachActions {
  phone: string | null
  call: ReachAction
  text: ReachAction
  /** Shown under the buttons. */
  hint: string | null
}

/** A number abroad keeps its country code; the dialer says whether it may be called. */
function reachNumber(raw: string | null): string | null {
  const dialled = readDialled(raw ?? '')
  if (dialled.kind === 'abroad') return normalizePhone(dialled.number)
  return dialled.kind === 'us' ? dialled.number : null
}

/** From the checks of all texting lines; null stands for a check that failed. */
export function textConsentFrom(phone: string, checks: readonly (RecipientCheck | null)[]): TextConsent {
  const answers = checks.filter((check) => check !== null)
  // One missing answer outweighs the rest, since the line that failed might be the one that can
  // text. The same result covers a practice with no texting lines, where `every` below would
  // otherwise hold for an empty list and report an opt-out.
  if (answers.length === 0 || answers.length < checks.length) return 'unknown'
  const isIn = (numbers: string[]) => numbers.some((number) => samePhone(number, phone))
  // A single line that neither lists the number as opted out nor as blocked is enough.
  if (answers.some(({ opted_out, blocked }) => !isIn(opted_out) && !isIn(blocked))) return 'ok'
  // Opted out needs every line to agree. With an opt-out on one line and a block on another, the
  // result is 'blocked'.
  return answers.every(({ opted_out }) => isIn(opted_out)) ? 'opted_out' : 'blocked'
}

export function reachActions({ raw, consent }: { raw: string | null; consent: TextConsent }): ReachActions {
  const phone = reachNumber(raw)
  if (!phone) {
    // Only an emergency number gets an explanation; empty or unreadable input turns both buttons
    // off without one.
    const reason = readDialled(raw ?? '').kind === 'emergency' ? EMERGENCY_REASON : null
    return { phone, call: { enabled: false, reason }, text: { enabled: false, reason }, hint: reason }
  }
  const reason = { opted_out: OPTED_OUT_REASON, blocked: BLOCKED_REASON, ok: null, unknown: null }[consent]
  return { phone, call: { enabled: true, reason: null }, text: { enabled: !reason, reason }, hint: reason }
}

async function readConsent(phone: string): Promise<TextConsent> {
  const { lines } = window.kivo
  const texting = (await lines.list()).filter(({ sms_enabled }) => sms_enabled)
  // Each check catches its own failure, so one line that fails becomes null instead of rejecting
  // the whole batch.
  const checks = await Promise.all(texting.map(({ id }) => lines.checkRecipients(id, [phone]).catch(() => null)))
  return textConsentFrom(phone, checks)
}

/** Whether a number can be called and texted. While that is unknown Text stays on: the service checks every send. */
export function useReach(raw: string | null): ReachActions {
  const phone = reachNumber(raw)
  const { data: consent = 'unknown' } = useLoad({
    key: ['contacts', 'textConsent', phone],
    // The empty string only satisfies the type: without a number the read is disabled.
    load: () => readConsent(phone ?? ''),
    enabled: phone !== null,
  })
  return reachActions({ raw, consent })
}
