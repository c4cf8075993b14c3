import { Switch } from 'antd'
import { useState } from 'react'

import { useReach } from '#renderer/contacts/useReach.ts'
import { settle } from '#renderer/data/failure.ts'
import { usePastOwners } from '#renderer/data/usePastOwners.ts'
import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import { textOutcome } from '#renderer/messages/texting/sendTexts.ts'
import { clientFirstName } from '#renderer/schedule/model/scheduleWords.ts'
import type { Schedule } from '#renderer/schedule/useSchedule.ts'
import type { CancelWhoDraft } from '#shared/cancelWhoDraft.ts'
import { apptLabel } from '#shared/day.ts'
import { pastOwnerAt } from '#shared/phoneOwners.ts'
import { firstName } from '#shared/words.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

const NOT_TEXTED = 'The visit is cancelled, but the text didn’t go out. Let them know yourself.'
const PERHAPS_TEXTED = 'The visit is cancelled. Kivo can’t tell whether the text went out: look in Messages.'

/**
 * Tells a client that the practice cancels their visit. Left for later it is easily forgotten, and then the client comes.
 * `send` is null where nothing will be texted.
 */
export function useCancelledText(
  item: ScheduleItem,
  { textLineFor, zone, now }: Schedule,
  { who, rescheduled }: CancelWhoDraft,
) {
  const [isWanted, setWanted] = useState(true)
  const practice = usePracticeName()
  const toast = useToast()
  const { phone, text } = useReach(item.clientPhone)
  // Whoever has the number now may be another client.
  const movedOn = pastOwnerAt(usePastOwners(), phone, Date.parse(item.createdAt ?? '') || item.start)
  const line = textLineFor(item)
  if (who !== 'practice' || !phone || !line || !text.enabled || movedOn || item.start <= now)
    return { card: null, send: null }

  const visit = `${practice}: your visit on ${apptLabel(item.start, zone ?? undefined)} is cancelled.`
  const words = rescheduled ? visit : `${visit} Text us here to find another time.`
  async function send(lineId: string, to: string) {
    const { failure } = await settle(() => textOutcome(lineId, to, words))
    if (failure) toast.warning(failure.kind === 'unknown' ? PERHAPS_TEXTED : NOT_TEXTED, UNTIL_READ)
  }
  return {
    card: (
      <label className="kivo-schedule__card">
        <span className="kivo-schedule__lines">
          <strong>Text {firstName(item.clientName) ?? 'the client'} that it’s cancelled</strong>
          <small>{isWanted ? `“${words}”` : `${clientFirstName(item)} won’t know unless you call or text.`}</small>
        </span>
        <Switch checked={isWanted} onChange={setWanted} />
      </label>
    ),
    send: isWanted ? () => send(line.id, phone) : null,
  }
}
