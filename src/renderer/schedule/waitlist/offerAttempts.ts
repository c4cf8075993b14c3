// The service has no idempotency key for offers. After a lost answer, a changed `offered_at` shows who was reached.
import { beforeSending } from '#renderer/data/reading/failure.ts'
import type { Bookable } from '#renderer/lines/hours/bookingForms.ts'
import { isTimeOpen } from '#renderer/lines/hours/isTimeOpen.ts'
import type { Attempt } from '#renderer/schedule/useSendOnce.ts'
import type {
  ChannelResult,
  OfferOpeningRequest,
  OfferOpeningResult,
  WaitlistEntry,
} from '#shared/schedule/schedule.ts'
import { isAdmin } from '#shared/team/roles.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** A colleague has offered a time since the dialog showed the list: a client would be told twice, or the wrong one told. */
const CHANGED = 'LIST_CHANGED'
const CLOSED = 'TIME_CLOSED'
export const OFFER_STOPPED = {
  [CHANGED]: 'The waitlist has changed meanwhile, so nothing was sent. Check whom you offer the time.',
  [CLOSED]: 'Nobody can book that time any more, so nothing was sent. Pick another.',
}

type Offers = Pick<WaitlistEntry, 'id' | 'offered_at'>

/**
 * Reads the waitlist before an offer, which goes out only if those whom it reaches were offered nothing since the dialog
 * showed them. The returned function finds which of them have been offered a time by then.
 */
async function watchOffers(shown: readonly Offers[]): Promise<() => Promise<WaitlistEntry[]>> {
  const readShown = async () =>
    (await window.kivo.schedule.waitlist()).filter((entry) => shown.some(({ id }) => id === entry.id))
  const wasOffered = ({ id, offered_at }: Offers) => offered_at !== shown.find((one) => one.id === id)?.offered_at
  const entries = await beforeSending(readShown())
  if (entries.length < shown.length || entries.some(wasOffered)) throw new Error(CHANGED)
  return async () => (await readShown()).filter(wasOffered)
}

export interface OfferedToOne {
  texted: boolean
  reason: string | null
}

export async function offerToOneAttempt(shown: Offers, text: boolean): Promise<Attempt<OfferedToOne>> {
  const offeredSince = await watchOffers([shown])
  return {
    send: () => window.kivo.schedule.offerWaitlist(shown.id, text),
    async lookUp() {
      const [entry] = await offeredSince()
      return entry && { texted: text && entry.offer_texted, reason: null }
    },
  }
}

export const NO_TIME_OPEN = 'No time is open within a week.'

/** Whether clients could book what is offered: that time or, for null, any within a week. */
export async function isOfferOpen(on: Bookable, at: number | null): Promise<boolean> {
  const now = Date.now()
  const isOpen = await (at === null ? isTimeOpen(on, now, now + 7 * DAY_MS) : isTimeOpen(on, at))
  if (isOpen !== null) return isOpen
  // Admins see every line that the practice has. For others the service decides, since the line may only be hidden from them.
  const session = await window.kivo.auth.getSession()
  return !!session && !isAdmin(session)
}

/**
 * `preview` is the dry run of the same request, and `entries` the waitlist that the dialog shows. The preview stands in for the
 * parts of a lost answer that can't be read back.
 */
export async function offerOpeningAttempt(
  request: OfferOpeningRequest,
  preview: OfferOpeningResult,
  entries: readonly WaitlistEntry[],
): Promise<Attempt<OfferOpeningResult | null>> {
  const { line_id, form_id = '', slot_start } = request
  const on = line_id ? { line_id } : { form_id }
  if (!(await beforeSending(isOfferOpen(on, slot_start ? Date.parse(slot_start) : null)))) throw new Error(CLOSED)
  const offeredSince = await watchOffers(entries.filter(({ id }) => preview.results.some((person) => person.id === id)))
  const outcome = (planned: ChannelResult, confirmed: boolean): ChannelResult =>
    planned.status === 'ready' ? { ...planned, status: confirmed ? 'sent' : 'unconfirmed' } : planned
  return {
    send: () => window.kivo.schedule.offerOpening(request),
    async lookUp() {
      const offered = await offeredSince()
      if (offered.length === 0) return undefined
      const results = preview.results.flatMap((person) => {
        const entry = offered.find(({ id }) => id === person.id)
        return entry
          ? { ...person, sms: outcome(person.sms, entry.offer_texted), email: outcome(person.email, false) }
          : []
      })
      return { ...preview, dry_run: false, offered: offered.length, results }
    },
  }
}
