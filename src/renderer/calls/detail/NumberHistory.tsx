/*
 * Gathers what else happened with a caller's number: recent calls, the latest text of each
 * conversation, and the next appointments. Calls come in as a prop, already limited to this
 * caller; texts and appointments are loaded here by number and then limited by who held it at the
 * time. All three become rows of one shape, with the past sorted newest first and the coming
 * appointments after it, soonest first.
 */
import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { historyRow } from '#renderer/calls/model/callWords.ts'
import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { bookedFor } from '#renderer/data/visits/bookedFor.ts'
import { withPhonesNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import type { CallKind } from '#shared/calls/callKind.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { pastOwnerAt } from '#shared/clients/phoneOwners.ts'
import { currentLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { SAID } from '#shared/messages/messages.ts'
import { apptInZone, DAY_MS, dayOf, MINUTE_MS } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import {
  CalendarIcon,
  MessageIcon,
  MissedVoicemailIcon,
  PhoneAiIcon,
  PhoneIncomingIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  type KivoIcon,
} from '#ui/icons/icons.ts'

import { Steps, type StepRow } from './CallPane.tsx'
import { dayAndTime, historyHeading } from './detailWords.ts'

/**
 * Kinds that aren't listed get the incoming phone icon where the rows are built.
 */
const CALL_ICON: Partial<Record<CallKind, KivoIcon>> = {
  voicemail: MissedVoicemailIcon,
  outgoing: PhoneOutgoingIcon,
  missed: PhoneMissedIcon,
  ai: PhoneAiIcon,
  crisis: PhoneAiIcon,
}

/**
 * Carries the time as a number for sorting; the shown time is already text.
 */
type HistoryRow = StepRow & { at: number }

/** The last texts of each conversation with the number, newest first. */
async function readTexts(phone: string) {
  // One list for each conversation, not one for all, so that the component can pick a text from
  // each.
  const threads = []
  for (const { id, line_id, contact_phone } of await window.kivo.conversations.listAll()) {
    if (!samePhone(contact_phone, phone)) continue
    // The conversations are read one after another, and a failure in one fails the whole load.
    // Only up to 20 messages are asked for, so an older text can't turn up.
    const messages = await window.kivo.messages.listDecrypted(id, { limit: 20 })
    // Sorted here, so the order in which the messages arrive doesn't matter. The component relies
    // on it when it takes the first match.
    const newestFirst = messages
      .filter(({ status }) => SAID.includes(status))
      .toSorted((one, other) => other.created_at - one.created_at)
    threads.push(
      newestFirst.map(({ id: key, created_at, body }) => ({ id: key, lineId: line_id, at: created_at, body })),
    )
  }
  return threads
}

/** The coming ones. A line that can't be asked counts as having none. */
async function readAppointments(phone: string, lines: readonly LineRecord[]) {
  const now = Date.now()
  // Whole UTC days, starting a day early because the local date can lag behind the UTC one. The
  // exact limit is the test of start against now below.
  const range = { from: dayOf(now - DAY_MS, 'UTC'), to: dayOf(now + 90 * DAY_MS, 'UTC') }
  // The client may call from another number than the one with which they booked.
  const rows = await withPhonesNow((await readVisits(lines, range)).rows)
  // Either the number of the booking or the one given up may match. If createdAt is missing or
  // unreadable, Date.parse gives NaN and the start time stands in as bookedAt.
  return rows
    .filter(({ status, start }) => isLive(status) && start >= now)
    .filter(({ clientPhone, gaveUp }) => samePhone(clientPhone, phone) || samePhone(gaveUp, phone))
    .map(({ id, start, createdAt, clientName }) => ({
      id,
      at: start,
      bookedAt: Date.parse(createdAt ?? '') || start,
      clientName,
    }))
    .sort((one, other) => one.at - other.at)
}

interface NumberHistoryProps {
  item: CallItem
  /** All with this caller, newest first. */
  calls: readonly CallItem[] | undefined
  lines: readonly KnownLine[]
  name: string | undefined
  now: number
}

/** Recent calls and texts with the caller, then their coming appointments. */
export function NumberHistory({ item: { phone, call: opened }, calls = [], lines, name, now }: NumberHistoryProps) {
  // Appointments are asked of the current lines only, while lineName searches all of them, so a
  // call on a former line can still show its name.
  const current = currentLines(lines)
  const directory = useDirectory()
  const zone = usePracticeZone()
  const texts = useLoad({
    key: ['calls', 'texts', phone],
    load: () => readTexts(phone),
    live: { signals: ['sms'], pollMs: false },
  })
  // The line ids are in the key, so the visits are read again when the set of current lines
  // changes.
  const appointments = useLoad({
    key: ['calls', 'appointments', phone, current.map(({ id }) => id)],
    load: () => readAppointments(phone, current),
    // No signal announces a visit.
    live: { pollMs: 5 * MINUTE_MS },
  })
  // The number may have passed from one client to another, and neither's history is the other's.
  const owners = usePastOwners()
  const holderAt = (at: number) => pastOwnerAt(owners, phone, at)?.personId
  // Compares owners, not numbers. With no past owner at either time both are undefined, so
  // everything counts as the caller's.
  const isOfCaller = (at: number) => holderAt(at) === holderAt(opened.created_at)
  const lineName = (lineId: string) => lines.find(({ id }) => id === lineId)?.display_name ?? ''

  // The cut to five comes before the opened call is dropped: if it is among the five newest, four
  // rows remain, and if it is older, five do.
  const callRows = calls
    .slice(0, 5)
    .filter(({ call }) => call.id !== opened.id)
    .map((other): HistoryRow => {
      const { id, line_id, created_at: at } = other.call
      const { title, detail } = historyRow(other, lineName(line_id), dayAndTime(at, now))
      return { key: id, at, icon: CALL_ICON[other.kind] ?? PhoneIncomingIcon, title, sub: detail }
    })
  // At most one text from each conversation: the newest that was sent while the caller had the
  // number. A conversation in which none qualifies adds nothing.
  const newestTexts = (texts.data ?? []).flatMap((thread) => thread.find(({ at }) => isOfCaller(at)) ?? [])
  const textRows = newestTexts.map(({ id, lineId, at, body }): HistoryRow => {
    // Line breaks and runs of spaces become single spaces before the cut at 80 characters, so
    // “Hi\n\n there” reads “Hi there”. A body with nothing left is shown as plain “Text”.
    const start = body.replace(/\s+/g, ' ').trim().slice(0, 80)
    return {
      key: `m:${id}`,
      at,
      icon: MessageIcon,
      title: start ? `Text: “${start}”` : 'Text',
      sub: dots(dayAndTime(at, now), lineName(lineId)),
    }
  })
  // Taken from every contact that has this number, since more than one may share it.
  const formerNames = (directory.data?.entries ?? []).flatMap(({ contact }) =>
    contact.phones.some((one) => samePhone(one, phone)) ? (contact.former_names ?? []) : [],
  )
  // Judged by when it was booked, as the start lies ahead and says nothing about who held the
  // number then. The list is sorted by start, so the first two are the next two.
  const nextVisits = (appointments.data ?? []).filter(({ bookedAt }) => isOfCaller(bookedAt)).slice(0, 2)
  // The prefixes a: and m: keep the ids of appointments and texts from clashing with call ids in
  // the joined list.
  const appointmentRows = nextVisits.map(({ id, at, clientName }): HistoryRow => {
    const client = bookedFor(clientName, name, formerNames)
    return {
      key: `a:${id}`,
      at,
      icon: CalendarIcon,
      title: 'Booked appointment',
      sub: dots(apptInZone(at, zone), client && `for ${client}`),
    }
  })

  // Only the past is sorted. Sorting the appointments in as well would put the furthest one on
  // top.
  const past = [...callRows, ...textRows].sort((one, other) => other.at - one.at)
  return <Steps heading={historyHeading(name)} rows={[...past, ...appointmentRows]} />
}
