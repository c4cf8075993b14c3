import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { permitFor, type Permit, type ReachFacts } from '#shared/clients/clientReach.ts'
import { normalizePhone, type PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone, readDialled, samePhone } from '#shared/clients/phone.ts'
import { leaverOf, type ClientName } from '#shared/clients/phoneOwners.ts'
import type { RecipientCheck } from '#shared/messages/bulkTexts.ts'
import { andList } from '#shared/values/words.ts'

import { useChannelPref } from './useChannelPref.ts'
import { usePastOwners } from './usePastOwners.ts'

const EMERGENCY_REASON = 'That’s an emergency number, so it can’t be called or texted from here.'

interface ReachAction {
  enabled: boolean
  reason: string | null
}

export interface ReachActions {
  phone: string | null
  call: ReachAction
  text: ReachAction & Permit
  /** Whether they may be texted an invitation to a secure chat. */
  invite: Permit
  /** Shown under the buttons. */
  hint: string | null
}

/** A number abroad keeps its country code; the dialer says whether it may be called. */
function reachNumber(raw: string | null): string | null {
  const dialled = readDialled(raw ?? '')
  if (dialled.kind === 'abroad') return normalizePhone(dialled.number)
  return dialled.kind === 'us' ? dialled.number : null
}

/** From the checks of all lines that may text; null stands for a check that failed. */
export function stoppedBy(phone: string, checks: readonly (RecipientCheck | null)[]): ReachFacts {
  const answers = checks.filter((check) => check !== null)
  if (answers.length === 0 || answers.length < checks.length) return {}
  const isIn = (numbers: string[]) => numbers.some((number) => samePhone(number, phone))
  if (answers.some(({ opted_out, blocked }) => !isIn(opted_out) && !isIn(blocked))) return {}
  return answers.every(({ opted_out }) => isIn(opted_out)) ? { optedOut: true } : { blocked: true }
}

export function reachActions(raw: string | null, facts: ReachFacts): ReachActions {
  const phone = reachNumber(raw)
  if (!phone) {
    const reason = readDialled(raw ?? '').kind === 'emergency' ? EMERGENCY_REASON : null
    const no = { enabled: false, may: 'no', reason } as const
    return { phone, call: no, text: no, invite: no, hint: reason }
  }
  const text = permitFor('text', facts)
  return {
    phone,
    call: { enabled: true, reason: null },
    text: { ...text, enabled: text.may !== 'no' },
    invite: permitFor('invite', facts),
    hint: text.reason,
  }
}

/** A child's contact may hold the phones of both parents, and what is meant for one isn't for the other. */
export function whichPhoneNote(phone: string | null, { phones }: Pick<PersonRecord, 'phones'>): string | null {
  if (!phone || phones.length < 2) return null
  const others = phones.filter((one) => !samePhone(one, phone))
  return `Calls and texts go to ${formatPhone(phone)}, not to ${andList(others.map(formatPhone))}.`
}

async function readStops(phone: string, lineId: string | undefined): Promise<ReachFacts> {
  const { lines } = window.kivo
  const texting = lineId ? [{ id: lineId }] : (await lines.list()).filter(({ sms_enabled }) => sms_enabled)
  const checks = await Promise.all(texting.map(({ id }) => lines.checkRecipients(id, [phone]).catch(() => null)))
  return stoppedBy(phone, checks)
}

interface ReachOptions {
  /** The line that a text would go out from; any that can text if it isn't given. */
  lineId?: string | undefined
  /** When the client gave the number, and their name. Somebody else may have it by now. */
  given?: { at: number; by: ClientName }
}

/** Whether a number can be called and texted. A line that can't be asked stops nothing: the service checks every text. */
export function useReach(raw: string | null, { lineId, given }: ReachOptions = {}): ReachActions {
  const phone = reachNumber(raw)
  const pref = useChannelPref(phone)
  const owners = usePastOwners()
  const { data: stops } = useLoad({
    key: ['contacts', 'textStops', phone, lineId],
    load: () => readStops(phone ?? '', lineId),
    enabled: phone !== null,
  })
  const givenUp = given !== undefined && leaverOf(owners, phone, given.at, given.by) !== undefined
  return reachActions(raw, { pref: stops && pref, givenUp, ...stops })
}
