/*
 * Cancels one visit after asking who called it off. The dialog keeps a draft of the answer,
 * confirm turns it into a payload, and one attempt per visit key goes out through sendOnce. The
 * attempt reads the calendar before it cancels, and ends as cancelled or as a refusal. After a
 * cancel the visit is marked and deselected, and the text to the client goes out if one is wanted.
 * A refusal leaves the dialog open, a failure closes it, and the schedule reloads in all three
 * cases.
 */
import { useState } from 'react'

import { usePhoneNow } from '#renderer/data/clients/usePastOwners.ts'
import { settle } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { readCalendarVisits } from '#renderer/data/visits/readVisits.ts'
import { bookedAt, isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { ScheduledTexts } from '#renderer/messages/texting/ScheduledTexts.tsx'
import { clientLabel, visitDayLabel, visitSpan } from '#renderer/schedule/model/scheduleWords.ts'
import { reloadSchedule } from '#renderer/schedule/useSchedule.ts'
import { useSendOnce, type Attempt } from '#renderer/schedule/useSendOnce.ts'
import { cancelWhoPayload, initialCancelWho, type CancelWho } from '#shared/schedule/cancelWhoDraft.ts'
import { addDays, dayOf } from '#shared/time/day.ts'
import { parseApiError } from '#shared/values/apiErrorText.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { CancelWhoAsked } from './CancelWhoAsked.tsx'
import { useCancelledText } from './useCancelledText.tsx'
import type { VisitProps } from './VisitDetail.tsx'

const WORDS = {
  failure: 'Couldn’t cancel it. Try again.',
  codes: { UNKNOWN: 'Kivo can’t tell whether it was cancelled. The schedule will show it once you’re back online.' },
}

const NOT_TOLD = 'The client hasn’t been texted: if it was, let them know yourself.'

/**
 * A refusal is a normal result, not an error. It is shown inside the dialog, whereas a failure
 * goes to the schedule's action error once the dialog has closed.
 */
type Outcome = 'cancelled' | { refusal: string }

/** A visit on a line that was removed is listed with the booking pages', but is still the line's appointment. */
async function cancelVisit({ kind, id, lineId }: ScheduleItem, who: CancelWho): Promise<void> {
  const { lines, schedule } = window.kivo
  if (kind !== 'booking') return lines.cancelAppointment(id, who)
  if (!lineId) return schedule.cancelFormsBooking(id, who)
  await lines.cancelAppointment(id, who).catch((error: unknown) => {
    // Only a 404 moves on to the booking forms. Any other error is rethrown, so a cancel that may
    // have gone through isn't repeated by the second route.
    if (parseApiError(error)?.status !== 404) throw error
    return schedule.cancelFormsBooking(id, who)
  })
}

function cancelAttempt(item: ScheduleItem, who: CancelWho): Attempt<Outcome> {
  const { id, calendarId, start } = item
  async function isGone(): Promise<boolean> {
    // Reads a day to either side, so a visit close to midnight is found whichever zone its day is
    // counted in. One on 3 March is looked for from 2 to 4 March.
    const visits = await readCalendarVisits(calendarId, {
      from: dayOf(addDays(start, -1)),
      to: dayOf(addDays(start, 1)),
    })
    // Gone means either absent from the calendar or still listed with a status that isn't live.
    return !visits.some((visit) => visit.id === id && isLive(visit.status))
  }
  return {
    // A failed read counts as not gone here, so being unable to check doesn't block the cancel.
    async send() {
      // The client may have done so, or a colleague, and would be texted a second time.
      if (await isGone().catch(() => false)) return { refusal: 'This visit is already cancelled.' }
      try {
        await cancelVisit(item, who)
        return 'cancelled'
      } catch (error) {
        const refusal = parseApiError(error)
        // This code alone is something the user can correct in the dialog. The rest is rethrown
        // for settle to put into words.
        if (refusal?.code !== 'client_asked_at_invalid') throw error
        return { refusal: refusal.message ?? 'Check when the client asked.' }
      }
    },
    // Reads instead of cancelling again. It gives undefined while the visit is still live and,
    // unlike send, lets a failed read reject.
    lookUp: async () => ((await isGone()) ? 'cancelled' : undefined),
  }
}

/** Clients are offered the time only within the hours that can be booked. */
async function opensAgain({ calendarId, start }: ScheduleItem, zone: string | null): Promise<boolean> {
  const times = await window.kivo.schedule.openTimes(calendarId, dayOf(start, zone ?? undefined))
  // Compares instants rather than strings, so a slot written with another UTC offset still
  // matches. If no times come back, the answer is false.
  return times?.slots.some((slot) => Date.parse(slot.start) === start) ?? false
}

export function CancelDialog({ item, schedule }: VisitProps) {
  // The initializer runs once, on mount. A suggested time on the item comes before the time of a
  // cancel reply, and later changes to either don't overwrite what the user has entered.
  const [draft, setDraft] = useState(() =>
    initialCancelWho(Date.now(), item.suggestedClientAskedAt ?? schedule.cancelReplies.get(item.id), schedule.zone),
  )
  const [error, setError] = useState<string | null>(null)
  const tell = useCancelledText(item, schedule, draft)
  const clientPhone = usePhoneNow(item.clientPhone, bookedAt(item), item.clientName)
  // Asked only for an appointment still to come on an enabled line calendar. Otherwise opens stays
  // undefined and the sentence about the time is left out.
  const { data: opens } = useLoad({
    key: ['schedule', 'opensAgain', item.key],
    load: () => opensAgain(item, schedule.zoneOf(item)),
    enabled:
      item.kind === 'appointment' &&
      item.start > schedule.now &&
      schedule.lineCalendars.some(({ id, enabled }) => id === item.calendarId && enabled),
  })
  const sendOnce = useSendOnce<Outcome>()
  const close = () => schedule.setCancelling(null)

  const cancel = useAction(
    (who: CancelWho) => settle(() => sendOnce(item.key, () => cancelAttempt(item, who)), WORDS),
    {
      onDone: (settled) => {
        if (settled.failure) {
          const { kind, text } = settled.failure
          // The text is sent only in the cancelled branch below, so when the outcome is unknown
          // and a text was due, the user has to hear that it didn't go.
          schedule.setActionError(item, kind === 'unknown' && tell.send ? `${text} ${NOT_TOLD}` : text)
        } else if (settled.result !== 'cancelled') {
          reloadSchedule()
          // Returns before close, so the refusal can be read and the answer changed.
          return setError(settled.result.refusal)
        } else {
          schedule.markCancelled(item)
          schedule.select(null)
          // Not awaited: the dialog closes at once, and send reports its own failure in a toast.
          void tell.send?.()
        }
        close()
        reloadSchedule()
      },
    },
  )

  function confirm() {
    // Takes the clock at the click, not schedule.now, so the time the client asked is checked
    // against the moment of confirming.
    const details = cancelWhoPayload(draft, Date.now(), item.createdAt)
    setError(details.ok ? null : details.error)
    if (details.ok) cancel.run(details.value)
  }

  return (
    <Dialog
      title="Cancel this appointment?"
      cancelLabel="Keep it"
      action={{ label: 'Cancel appointment', danger: true, disabled: !draft.who, onClick: confirm }}
      busy={cancel.busy}
      error={error}
      onClose={close}
    >
      <div className="kivo-schedule__stack">
        <p>
          {clientLabel(item)}, {visitDayLabel(item.start, schedule.now)}, {visitSpan(item, schedule.zone)}.
          {opens && ' The time opens up again.'} {tell.note}
        </p>
        <CancelWhoAsked
          draft={draft}
          now={schedule.now}
          onChange={(next) => {
            setDraft(next)
            setError(null)
          }}
        />
        {tell.card}
        <ScheduledTexts phones={clientPhone ? [clientPhone] : []} />
      </div>
    </Dialog>
  )
}
