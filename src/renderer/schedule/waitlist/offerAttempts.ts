// The service has no idempotency key for offers. After a lost answer, a changed `offered_at` shows who was reached.
import type { Attempt } from '#renderer/schedule/useSendOnce.ts'
import type { ChannelResult, OfferOpeningRequest, OfferOpeningResult, WaitlistEntry } from '#shared/schedule.ts'

/** Reads the waitlist now; the returned function finds the entries that were offered a time since. */
async function watchOffers(): Promise<() => Promise<WaitlistEntry[]>> {
  const entries = await window.kivo.schedule.waitlist().catch(() => Promise.reject(new Error('NOT_SENT')))
  const before = new Map(entries.map(({ id, offered_at }) => [id, offered_at]))
  return async () =>
    (await window.kivo.schedule.waitlist()).filter(({ id, offered_at }) => offered_at && offered_at !== before.get(id))
}

export interface OfferedToOne {
  texted: boolean
  reason: string | null
}

export async function offerToOneAttempt(id: string, text: boolean): Promise<Attempt<OfferedToOne>> {
  const offeredSince = await watchOffers()
  return {
    send: () => window.kivo.schedule.offerWaitlist(id, text),
    async lookUp() {
      const entry = (await offeredSince()).find((one) => one.id === id)
      return entry && { texted: text && entry.offer_texted, reason: null }
    },
  }
}

/** `preview` is the dry run of the same request. It stands in for the parts of a lost answer that can't be read back. */
export async function offerOpeningAttempt(
  request: OfferOpeningRequest,
  preview: OfferOpeningResult,
): Promise<Attempt<OfferOpeningResult | null>> {
  const offeredSince = await watchOffers()
  const outcome = (planned: ChannelResult, confirmed: boolean): ChannelResult =>
    planned.status === 'ready' ? { ...planned, status: confirmed ? 'sent' : 'unconfirmed' } : planned
  return {
    send: () => window.kivo.schedule.offerOpening(request),
    async lookUp() {
      const offered = (await offeredSince()).filter(({ line_id, form_id }) =>
        line_id ? line_id === request.line_id : form_id === request.form_id,
      )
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
