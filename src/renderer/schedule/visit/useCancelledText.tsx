import { Switch } from 'antd'
import { useState } from 'react'

import { useReach } from '#renderer/data/clients/useReach.ts'
import { useSharersNote } from '#renderer/data/clients/useSharersNote.ts'
import { settle } from '#renderer/data/reading/failure.ts'
import { bookedAt, isBookedOnline, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import { textOutcome } from '#renderer/messages/texting/sendTexts.ts'
import { clientFirstName, clientLabel } from '#renderer/schedule/model/scheduleWords.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import { hourForClient, TELL_OTHERS } from '#shared/clients/clientReach.ts'
import { CHANNEL_PREF_HINT } from '#shared/clients/contactPayments.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { cancelledText } from '#shared/messages/moments.ts'
import type { CancelWhoDraft } from '#shared/schedule/cancelWhoDraft.ts'
import { apptInZone, HOUR_MS } from '#shared/time/day.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { firstName } from '#shared/values/words.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

const NOT_TEXTED = 'is cancelled, but the text didn’t go out. Let them know yourself.'
const UNTOLD = 'is cancelled without a text. Make sure that they know.'
const PERHAPS_TEXTED = 'is cancelled, but Kivo can’t tell whether the text went out. Look in Messages.'

/**
 * Tells a client that the practice cancels their visit. Left for later it is easily forgotten, and then the client comes.
 * `send` is null where nothing will be texted. `note` says whom the practice has to tell itself, and `remind` does so afterwards.
 */
export function useCancelledText(
  item: ScheduleItem,
  { textLineFor, sameTimeOnPhone, zone, zoneOf, now }: Schedule,
  { who, rescheduled }: CancelWhoDraft,
) {
  const [choice, setChoice] = useState<boolean | null>(null)
  const practice = usePracticeName()
  const toast = useToast()
  const line = textLineFor(item)
  const { phone, text } = useReach(item.clientPhone, {
    lineId: line?.id,
    given: { at: bookedAt(item), by: item.clientName },
  })
  const sharersNote = useSharersNote({ name: item.clientName, phone })
  if (item.start <= now) return { card: null, note: null, send: null, remind: null }
  if (who === 'client') return { card: null, note: TELL_OTHERS, send: null, remind: null }

  const cancelled = `The visit of ${clientLabel(item)} on ${apptInZone(item.start, zone)}`
  // Where others are texted, whoever isn't is easily forgotten. Somebody who switches the text off has another way in mind, and
  // a client who has a new time knows.
  const remind =
    line && choice === null && !rescheduled ? () => toast.warning(`${cancelled} ${UNTOLD}`, UNTIL_READ) : null
  const first = clientFirstName(item)
  if (who !== 'practice' || !phone || !line || text.may === 'no') {
    const reason = phone && text.may === 'no' ? `${text.reason} ` : ''
    const how = text.may === 'yes' ? 'call or text to let them know' : 'let them know yourself'
    return {
      card: null,
      note: `${reason}${first} isn’t told automatically, so ${how}.${who === 'practice' ? ` ${TELL_OTHERS}` : ''}`,
      send: null,
      remind,
    }
  }

  const other = sameTimeOnPhone(item)
  const isWanted = choice ?? (text.may === 'yes' && !other)
  const isSecureOnly = text.reason === CHANNEL_PREF_HINT.secure_only
  const otherWay = isSecureOnly ? 'tell them yourself' : `call ${formatPhone(phone)}`
  const hour = hourForClient(item.start, zoneOf(item), zone, isBookedOnline(item))
  const visit = cancelledText(practice, hour)
  const words = rescheduled ? visit : `${visit} Text us here to find another time.`
  async function send(lineId: string, to: string) {
    const { failure } = await settle(() => textOutcome(lineId, to, words))
    if (failure) toast.warning(`${cancelled} ${failure.kind === 'unknown' ? PERHAPS_TEXTED : NOT_TEXTED}`, UNTIL_READ)
  }
  return {
    note: TELL_OTHERS,
    card: (
      <label className="kivo-schedule__card">
        <span className="kivo-schedule__lines">
          <strong>Text {firstName(item.clientName) ?? 'the client'} that it’s cancelled</strong>
          {text.reason && <small>{text.reason}</small>}
          {!other && sharersNote && <small>{sharersNote}</small>}
          {other && (
            <small>
              {other.clientName ?? 'Somebody else'} has the same phone and a visit at the same time. The text doesn’t
              say whose is cancelled.
            </small>
          )}
          {isWanted && !rescheduled && item.start < now + HOUR_MS && (
            <small>This text may reach them too late. Call them.</small>
          )}
          <small>{isWanted ? `“${words}”` : `${first} won’t know unless you ${otherWay}.`}</small>
          {isWanted && item.actionLineId && item.actionLineId !== line.id && (
            <small>From {lineLabel(line)}. Replies come back to that line.</small>
          )}
        </span>
        <Switch checked={isWanted} onChange={setChoice} />
      </label>
    ),
    send: isWanted ? () => send(line.id, phone) : null,
    remind: isWanted ? null : remind,
  }
}
