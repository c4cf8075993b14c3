import { useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { usePracticeDay } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import type { GroupTextPrefill } from '#renderer/messages/group/openGroupText.ts'
import { useSenderLine } from '#renderer/messages/texting/useSenderLine.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { clinicianOptions, worksAlone } from '#shared/clients/contacts.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { BULK_MAX_BODY, inQuietHours, isAbsence, type BulkText, type GroupMoment } from '#shared/messages/bulkTexts.ts'
import { momentInfo } from '#shared/messages/moments.ts'
import { useNow } from '#ui/useNow.ts'

import {
  audienceOf,
  canCancelAppointments,
  fixedRowOf,
  initialChoice,
  matchAppointmentDays,
  type AudienceChoice,
} from './audienceChoice.ts'
import { bodyProblems, placeholdersFor, renderSample } from './groupBody.ts'
import { useAbsence } from './useAbsence.ts'
import { useClosing } from './useClosing.ts'
import { useGroupCount } from './useGroupCount.ts'
import { useGroupSend } from './useGroupSend.ts'

export interface GroupTextComposerProps {
  lines: readonly LineRecord[]
  prefill: GroupTextPrefill | null
  onClose: () => void
  onSent: (item: BulkText) => void
}

interface Draft extends AudienceChoice {
  /** The days count from the practice's today. */
  hasDays: boolean
  moment: GroupMoment | null
  body: string
  /** An edited body survives a change of the moment. */
  edited: boolean
  /** What happens to the appointments of those who get the text. It is asked, since neither goes without saying. */
  visits: 'cancel' | 'keep' | null
  /** Whether the day is closed for bookings with the appointments. Null until somebody has chosen. */
  closes: boolean | null
  when: 'now' | 'later'
  sendAt: number | null
}

const prefillBody = ({ body, moment }: GroupTextPrefill) =>
  (body ?? momentInfo(moment).template).slice(0, BULK_MAX_BODY)

function initialDraft(prefill: GroupTextPrefill | null, today: string): Draft {
  return {
    ...initialChoice(prefill, today),
    hasDays: false,
    moment: prefill?.moment ?? null,
    body: prefill ? prefillBody(prefill) : '',
    edited: false,
    visits: null,
    closes: null,
    when: 'now',
    sendAt: null,
  }
}

const daysOf = ({ days, clinicianDays, dayChoice, namedOn }: AudienceChoice) => ({
  days,
  clinicianDays,
  dayChoice,
  namedOn,
})

const loadClinicians = async () => clinicianOptions(await window.kivo.users.list())

export type GroupComposer = ReturnType<typeof useGroupComposer>

export function useGroupComposer({ lines, prefill, onSent }: GroupTextComposerProps) {
  // Until the practice's day is known, nobody is counted.
  const { today, isKnown } = usePracticeDay()
  const [draft, setDraft] = useState(() => initialDraft(prefill, today))
  const change = (patch: Partial<Draft>) => setDraft((current) => ({ ...current, ...patch }))
  const practiceName = usePracticeName() || 'Your practice'
  const mailingLists = useMailingLists()
  const clinicians = useLoad({ key: ['messages', 'clinicians'], load: loadClinicians })
  const { data: users = [] } = usePracticeUsers()
  const { textLines, line, setLineId } = useSenderLine(lines, prefill?.lineId)

  // Each default is taken once and then stays, so that a reload never changes who gets the text.
  const firstList = mailingLists.lists?.[0]
  const [firstClinician, ...otherClinicians] = clinicians.data ?? []
  if (!draft.listId && firstList) change({ listId: firstList.list_id })
  // Where it is still to be said who is out, it stays empty: the first one's clients would be told.
  if (draft.clinicianId === null && firstClinician && otherClinicians.length === 0)
    change({ clinicianId: firstClinician.id })
  if (isKnown && !draft.hasDays) change({ ...daysOf(initialChoice(prefill, today)), hasDays: true })
  // The chosen dates stay. After midnight, only their name changes.
  else if (draft.namedOn !== today)
    change({
      namedOn: today,
      ...(draft.dayChoice !== 'pick' && { dayChoice: matchAppointmentDays(draft.days, today) }),
    })

  const { moment, body } = draft
  const fixedRow = fixedRowOf(prefill)
  const picked = draft.hasDays ? audienceOf(draft, prefill) : null
  const absence = useAbsence(line?.id, isAbsence(moment) ? picked : null, lines)
  const audience = absence.audience ?? picked
  const kind = audience?.kind ?? draft.row
  const isOver = !!audience && 'to' in audience && !!audience.to && audience.to < today
  const mayCancel = canCancelAppointments(moment, kind)
  const cancelOn = mayCancel && draft.visits === 'cancel'
  const target =
    line && audience && moment
      ? { lineId: line.id, audience, options: { moment, ...(cancelOn && { cancel_appointments: true }) } }
      : null
  const count = useGroupCount(target, body)
  const closable = useClosing({
    moment,
    audience: cancelOn ? picked : null,
    lineId: prefill?.lineId,
    today,
    practiceName,
    lines,
    clinicians: clinicians.data ?? [],
  })
  const closing = closable && (draft.closes ?? !closable.isDoubtful) ? closable : null
  const { preview, lastPreview } = count
  const sendAt = draft.when === 'later' ? draft.sendAt : null
  const waits = draft.when === 'now' && lastPreview?.quiet_now && !lastPreview.quiet_hours_exception
  const now = useNow().getTime()
  const calls = absence.callsAt((waits && Date.parse(lastPreview.next_allowed_at ?? '')) || (sendAt ?? now))
  const keep = ({ id }: BulkText) => absence.keep(id, calls)
  const sending = useGroupSend(
    () => {
      // Somebody may have booked since.
      void absence.reload()
      return count.count()
    },
    (item) => {
      keep(item)
      onSent(item)
    },
    // Whoever leaves the page before the text goes out finds these people in it all the same.
    keep,
  )

  const placeholders = placeholdersFor(kind, preview?.placeholders)
  const problems = bodyProblems(body, kind, placeholders)
  const inQuiet =
    sendAt !== null && lastPreview !== null && inQuietHours(lastPreview.quiet_hours, lastPreview.timezone, sendAt)
  // A chosen cancellation stays in sight whatever the server says: it is still part of the request.
  const offersCancel =
    cancelOn || (mayCancel && (!lastPreview || (lastPreview.cancel_allowed ?? lastPreview.group_ready)))
  const isUndecided = offersCancel && draft.visits === null
  const hasPeople = preview !== null && preview.sendable > 0 && preview.sendable <= preview.daily_limit
  const isReady =
    hasPeople &&
    !absence.loading &&
    !isOver &&
    !isUndecided &&
    body.trim() !== '' &&
    problems.length === 0 &&
    !inQuiet &&
    (draft.when === 'now' || sendAt !== null)

  function pickMoment(picked: GroupMoment): void {
    const { audiences, template } = momentInfo(picked)
    const usual = fixedRow && audiences.includes(fixedRow) ? fixedRow : audiences[0]
    // Visits that the practice booked name no clinician, and the service would leave them out.
    const row = usual === 'clinician_day' && worksAlone(users) ? 'appointments' : usual
    change({
      moment: picked,
      row,
      visits: null,
      ...(!(draft.edited && body.trim()) && { body: template, edited: false }),
    })
  }

  return {
    draft,
    change,
    pickMoment,
    editBody: (text: string) => change({ body: text.slice(0, BULK_MAX_BODY), edited: true }),
    today,
    prefill,
    fixedRow,
    lines,
    textLines,
    line,
    setLineId,
    mailingLists,
    clinicians,
    hasAudience: audience !== null,
    /** The days of the chosen appointments have passed. */
    isOver,
    count,
    calls,
    /** Some calendars couldn’t be read. */
    callsIncomplete: absence.incomplete,
    placeholders,
    problems,
    sample: body.trim() && (lastPreview?.sample ?? renderSample(body, practiceName, today)),
    offersCancel,
    /** It must be chosen first what happens to the appointments. */
    isUndecided,
    closable,
    /** What is closed when the text is sent. */
    closing,
    inQuiet,
    sending,
    /** Null while the text can't be sent. */
    request: target && preview && isReady ? { target, body, sendAt, shown: preview, closing } : null,
  }
}
