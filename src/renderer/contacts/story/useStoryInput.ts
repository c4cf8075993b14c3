import { useMemo } from 'react'

import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import type { Activity } from '#renderer/contacts/useActivity.ts'
import { gather, isIncomplete, type Gathered } from '#renderer/data/reading/gather.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { bookedFor } from '#renderer/data/visits/bookedFor.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { bookedAt, isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { tidyPayer } from '#shared/clients/contactPayments.ts'
import { fullName, type ClinicianOption, type PersonRecord } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { eitherName, phonesEverOf, type WasTheirs } from '#shared/clients/phoneOwners.ts'
import { hadEmail } from '#shared/clients/sameEmail.ts'
import { currentLines, type KnownLine, type LineRecord } from '#shared/lines/lines.ts'
import { SAID, type ConversationRecord } from '#shared/messages/messages.ts'
import { DAY_MS, dayOf, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'

import type { StoryVisit } from './buildStory.ts'

const DAYS_BACK = 180
const DAYS_AHEAD = 365
/** Kivo looks no further back once nobody has come for so many years. */
const EMPTY_YEARS = 2
const NONE: never[] = []

/** Whatever is older may be missing from a list that was read up to this limit, which is newest first. */
const reachOf = (times: readonly number[], limit: number): number => times[limit - 1] ?? -Infinity

async function readCalls(phones: string[], limit: number) {
  const { calls, voicemails } = window.kivo
  const [made, left] = await Promise.all([calls.listWith(phones, { limit }), voicemails.listWith(phones, { limit })])
  const reaches = [made, left].map((rows) =>
    reachOf(
      rows.map(({ created_at }) => created_at),
      limit,
    ),
  )
  return { calls: made, voicemails: left, reach: Math.max(...reaches) }
}

async function readTexts({ id, contact_phone: phone }: ConversationRecord, limit: number) {
  const messages = await window.kivo.messages.listDecrypted(id, { limit, withoutFiles: true })
  const times = messages.map(({ created_at }) => created_at).toSorted((one, other) => other - one)
  const texts = messages
    .filter(({ status }) => SAID.includes(status))
    .map(({ id, conversation_id, direction, body, created_at, automatic }) => ({
      id,
      conversation_id,
      direction,
      body,
      created_at,
      automatic,
      phone,
    }))
  return [{ texts, reach: reachOf(times, limit) }]
}

const dayFromNow = (offset: number) => dayOf(Date.now() + offset * DAY_MS)

const readRecentVisits = (lines: readonly LineRecord[]) =>
  readVisits(lines, { from: dayFromNow(-DAYS_BACK), to: dayFromNow(DAYS_AHEAD) })

/** They overlap with the recent ones, which move on with the day. Nothing tells when the practice's first visit was. */
async function readEarlierVisits(lines: readonly LineRecord[]): Promise<Gathered<ScheduleItem>> {
  const years: Gathered<ScheduleItem>[] = []
  while (years.length < EMPTY_YEARS || years.slice(-EMPTY_YEARS).some(({ rows }) => rows.length > 0)) {
    const to = 1 - DAYS_BACK - 365 * years.length
    years.push(await readVisits(lines, { from: dayFromNow(to - 364), to: dayFromNow(to) }))
  }
  return { rows: years.flatMap(({ rows }) => rows), incomplete: years.some(({ incomplete }) => incomplete) }
}

/** A parent, say, books from a phone of their own, in the client's name. Clients also book with a new or a mistyped number. */
function isInTheirName(visit: ScheduleItem, contact: PersonRecord): boolean {
  const payerPhones = [tidyPayer(contact.usually_paid_by)?.phone, ...(contact.former_payer_phones ?? [])]
  const name = fullName(contact).toLowerCase()
  return (
    name !== '' &&
    eitherName(visit.clientName).trim().toLowerCase() === name &&
    (payerPhones.some((phone) => samePhone(phone, visit.clientPhone)) ||
      hadEmail(contact, visit.clientEmail, bookedAt(visit)))
  )
}

export function visitsOf(
  items: readonly ScheduleItem[],
  wasTheirs: WasTheirs,
  members: readonly ClinicianOption[],
  contact?: PersonRecord,
): StoryVisit[] {
  return items
    .filter(
      (item) =>
        wasTheirs(item.clientPhone, bookedAt(item), item.clientName) || (contact && isInTheirName(item, contact)),
    )
    .map(({ id, start, status, createdAt, cancelledAt, clinicianSub, clientName, clientPhone, clientEmail }) => {
      const forOther = contact ? bookedFor(clientName, fullName(contact), contact.former_names) : null
      return {
        id,
        phone: clientPhone,
        bookedFor: forOther,
        ...(contact && eitherName(clientName).trim() && !forOther && { isInTheirName: true }),
        email: clientEmail,
        start,
        live: isLive(status),
        bookedAt: Date.parse(createdAt ?? '') || null,
        cancelledAt: Date.parse(cancelledAt ?? '') || null,
        clinician: members.find((member) => member.id === clinicianSub)?.name ?? null,
      }
    })
}

type Reachable = Pick<PersonRecord, 'emails' | 'former_emails'> &
  Partial<Pick<PersonRecord, 'first_name' | 'last_name'>>

/**
 * Leaves out those that were booked with the email address of somebody else on the same phone. A family may have one address,
 * which only one of them has in Contacts, so a visit in the client's own name stays, unless that one is called so, too.
 */
export function withoutSharers(visits: StoryVisit[], contact: Reachable, sharers: readonly Reachable[]): StoryVisit[] {
  const isOf =
    ({ email, bookedAt, start }: StoryVisit) =>
    (one: Reachable) =>
      hadEmail(one, email, bookedAt ?? start)
  const name = fullName(contact).toLowerCase()
  const namesakes = sharers.filter((one) => fullName(one).toLowerCase() === name)
  const kept = visits.filter(
    (visit) => isOf(visit)(contact) || !(visit.isInTheirName ? namesakes : sharers).some(isOf(visit)),
  )
  return kept.length < visits.length ? kept : visits
}

/**
 * Whether there may be visits ahead of a client that can't be told to be theirs. The service shows every line only to those
 * who run the practice.
 */
export const mayHaveMore = (admin: boolean, unreadable: readonly ScheduleItem[], now: number): boolean =>
  !admin || unreadable.some(({ start }) => start > now)

/** The visits that were booked under a number while it was the contact's. */
export function useVisitsOf(
  wasTheirs: WasTheirs,
  lines: readonly KnownLine[],
  members: readonly ClinicianOption[],
  contact?: PersonRecord,
) {
  const current = currentLines(lines)
  const lineIds = current.map(({ id }) => id)
  // All contacts share one read of the calendars.
  const appointments = useLoad({
    key: ['schedule', 'allVisits', lineIds],
    load: () => readRecentVisits(current),
    // No signal announces a visit, and whoever opens the next contact may have that client on the phone.
    live: { pollMs: 5 * MINUTE_MS },
    freshMs: 10_000,
  })
  const earlier = useLoad({
    key: ['schedule', 'earlierVisits', lineIds],
    load: () => readEarlierVisits(current),
    enabled: appointments.data !== undefined,
    freshMs: HOUR_MS,
  })
  const [recentRows, earlierRows] = [appointments.data?.rows ?? NONE, earlier.data?.rows ?? NONE]
  const visits = useMemo(() => {
    const recent = new Set(recentRows.map(({ id }) => id))
    const all = [...recentRows, ...earlierRows.filter(({ id }) => !recent.has(id))]
    return visitsOf(all, wasTheirs, members, contact)
  }, [recentRows, earlierRows, wasTheirs, members, contact])
  // They may be anybody's: those on colleagues' lines have no number that could be read here.
  const unreadable = [...recentRows, ...earlierRows].filter(({ phoneShut }) => phoneShut)
  return { visits, unreadable, appointments, earlier }
}

/** One contact's newest calls and texts, up to `most` of each, and the visits. For a component keyed by the contact. */
export function useStoryInput(
  contact: PersonRecord,
  wasTheirs: WasTheirs,
  activity: Activity,
  lines: readonly KnownLine[],
  members: readonly ClinicianOption[],
  most: number,
) {
  const phones = useMemo(() => phonesEverOf(contact), [contact])
  const calls = useLoad({
    key: ['contacts', 'calls', phones, most],
    load: () => readCalls(phones, most),
    live: { signals: ['calls'] },
    enabled: phones.length > 0,
    keepPrevious: true,
  })
  const convs = useMemo(
    () => activity.convs.filter(({ contact_phone }) => hasPhone({ phones }, contact_phone)),
    [activity.convs, phones],
  )
  const texts = useLoad({
    key: ['contacts', 'texts', convs.map(({ id }) => id), most],
    load: () => gather(convs, (conversation) => readTexts(conversation, most)),
    live: { signals: ['sms'], pollMs: false },
    keepPrevious: true,
  })

  const threads = texts.data?.rows ?? NONE
  const theirTexts = useMemo(
    () => threads.flatMap((thread) => thread.texts.filter(({ phone, created_at }) => wasTheirs(phone, created_at))),
    [threads, wasTheirs],
  )
  const { visits, unreadable, appointments, earlier } = useVisitsOf(wasTheirs, lines, members, contact)

  return {
    calls: calls.data?.calls ?? NONE,
    voicemails: calls.data?.voicemails ?? NONE,
    texts: theirTexts,
    /** Calls and texts before that moment may be missing. */
    reach: Math.max(calls.data?.reach ?? -Infinity, ...threads.map(({ reach }) => reach)),
    visits,
    unreadable,
    calendar: appointments.loading ? 'loading' : isIncomplete(appointments) ? 'unknown' : 'known',
    knowsAllVisits: earlier.data !== undefined && ![appointments, earlier].some(isIncomplete),
    loading: activity.loading || calls.loading || texts.loading || appointments.loading || earlier.loading,
    incomplete: activity.incomplete || calls.failed || calls.stale || [texts, appointments, earlier].some(isIncomplete),
    reload: () => Promise.all([activity, calls, texts, appointments, earlier].map((read) => read.reload())),
  } as const
}
