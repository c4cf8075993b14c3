/*
 * Decides whether a client is texted that their visit is cancelled, and gives the dialog a note, a
 * card with a switch and a send function to match. All three follow from who cancelled, whether
 * the visit is still ahead, and whether the client can be reached. The hook sends nothing itself:
 * the caller runs send once the cancel has succeeded.
 */
import { Switch } from 'antd'
import { useState } from 'react'

import { useReach } from '#renderer/data/clients/useReach.ts'
import { settle } from '#renderer/data/reading/failure.ts'
import { bookedAt, isBookedOnline, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import { textOutcome } from '#renderer/messages/texting/sendTexts.ts'
import { clientFirstName, clientLabel } from '#renderer/schedule/model/scheduleWords.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { hourForClient } from '#shared/clients/clientReach.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { cancelledText } from '#shared/messages/moments.ts'
import type { CancelWhoDraft } from '#shared/schedule/cancelWhoDraft.ts'
import { apptInZone } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

/**
 * Both endings complete a sentence that starts "The visit of … on …".
 */
const NOT_TEXTED = 'is cancelled, but the text didn’t go out. Let them know yourself.'
const PERHAPS_TEXTED = 'is cancelled, but Kivo can’t tell whether the text went out. Look in Messages.'

/** The text to a client whose visit the practice cancels. `send` is null if none goes out, and `note` then says who tells them. */
export function useCancelledText(
  item: ScheduleItem,
  { textLineFor, zone, zoneOf, now }: Schedule,
  { who, rescheduled }: CancelWhoDraft,
) {
  // Null means the switch hasn't been touched, so the default below applies and follows the draft.
  const [choice, setChoice] = useState<boolean | null>(null)
  const practice = usePracticeName()
  const toast = useToast()
  const line = textLineFor(item)
  const { phone, text } = useReach(item.clientPhone, {
    lineId: line?.id,
    given: { at: bookedAt(item), by: item.clientName },
  })
  if (item.start <= now) return { note: null, card: null, send: null }

  const isOffered = who === 'practice' && line !== undefined && phone !== null && text.enabled
  // The user's choice wins. Untouched, the switch is on only if texting is a clear yes and the
  // visit isn't rescheduled; ticking rescheduled turns it off, but the user can still turn it on.
  const isWanted = isOffered && (choice ?? (text.may === 'yes' && !rescheduled))

  async function send(lineId: string, to: string) {
    const visit = cancelledText(practice, hourForClient(item.start, zoneOf(item), zone, isBookedOnline(item)))
    const words = rescheduled ? visit : `${visit} Text us here to find another time.`
    // settle hands back a failure as a value, so nothing is thrown to the caller, which doesn't
    // wait. Success stays silent.
    const { failure } = await settle(() => textOutcome(lineId, to, words))
    if (!failure) return
    const cancelled = `The visit of ${clientLabel(item)} on ${apptInZone(item.start, zone)}`
    toast.warning(`${cancelled} ${failure.kind === 'unknown' ? PERHAPS_TEXTED : NOT_TEXTED}`, UNTIL_READ)
  }
  // While a text is wanted the note is false and renders nothing. The reason loses its final full
  // stop because the sentence runs on after it.
  return {
    note:
      !isWanted &&
      (phone && text.reason
        ? `${text.reason.replace(/\.$/, '')}, so call to let them know.`
        : `${clientFirstName(item)} isn’t told automatically, so call or text to let them know.`),
    card: isOffered && (
      <label className="kivo-schedule__card">
        <strong className="kivo-schedule__lines">
          Text {firstName(eitherName(item.clientName)) ?? 'the client'} that it’s cancelled
        </strong>
        <Switch checked={isWanted} onChange={setChoice} />
      </label>
    ),
    send: isWanted ? () => send(line.id, phone) : null,
  }
}
