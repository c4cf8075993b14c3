/*
 * Turns an audience description, such as a mailing list or a day's appointments, into the people
 * it stands for, and marks those who can't be texted. membersOf picks the people by kind and sets
 * the reasons that only the source knows; resolveAudience then checks the numbers of those still
 * unmarked. Skipped people stay in the result, so that counts and appointment cancellations can
 * include them. Either step may give back a refusal in place of people.
 */
import { toUsE164 } from '#shared/clients/phone.ts'
import type { SkipReason } from '#shared/messages/bulkTexts.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { isBlocked } from '#standin/calls/history/blockedCalls.ts'
import { textsStoppedBy } from '#standin/contacts/reach.ts'
import { phoneHash } from '#standin/envelopes.ts'
import { lineRecords, type Line } from '#standin/lines.ts'
import { mailingLists } from '#standin/newsletters/mailingLists.ts'
import { refuse, type Answer } from '#standin/router.ts'
import { appointments, waitlist } from '#standin/schedule/records.ts'
import { fullName, type World } from '#standin/world.ts'

export interface Recipient {
  /**
   * Null when a mailing list has no number for the member, when a sealed number wasn't among the
   * opened ones, or when an appointment id matched nothing.
   */
  phone: string | null
  firstName?: string
  appointment?: { id: string; starts_at: string }
  /**
   * Once resolveAudience is through, a person without this can be texted.
   */
  skipped?: SkipReason
}

interface Resolved {
  people: Recipient[]
  /** What the group text's record says about its audience. */
  described: Record<string, unknown>
}

/**
 * Kinds whose people can carry an appointment, which the date and time placeholders and the
 * cancelling of appointments depend on.
 */
export const APPOINTMENT_KINDS = ['appointments', 'clinician_day', 'appointment_ids', 'group_visit']

function membersOf(world: World, practiceId: string, audience: Record<string, unknown>): Resolved | Answer {
  const { kind, line_id, clinician_sub } = audience
  const lineIds = lineRecords(world).flatMap((line) => (line.practiceId === practiceId ? line.id : []))
  // The practice's own lines are the outer bound: a line_id from another practice matches no row,
  // and without a line_id the rows of all the practice's lines count.
  const onLine = (row: { line_id: string | null }) =>
    lineIds.includes(row.line_id ?? '') && (!line_id || row.line_id === line_id)
  const booked = appointments(world).filter((one) => onLine(one) && one.status === 'booked')

  // The service has only a hash of a sealed number, and recognises it among the numbers that the sender's computer opened.
  const opened = new Map(textsIn(audience.line_numbers).map((phone) => [phoneHash(phone), phone]))
  const sealedPerson = ({ contact_hash }: { contact_hash: string }): Recipient => {
    const phone = opened.get(contact_hash)
    return phone ? { phone } : { phone: null, skipped: 'on_line_devices' }
  }
  const clientsOf = (visits: typeof booked) =>
    visits.map((visit) => ({ ...sealedPerson(visit), appointment: { id: visit.id, starts_at: visit.starts_at } }))

  switch (kind) {
    case 'numbers':
      return { people: textsIn(audience.numbers).map((phone) => ({ phone })), described: {} }
    case 'list': {
      const list = mailingLists(world).find((one) => one.practiceId === practiceId && one.list_id === audience.list_id)
      if (!list) return refuse(404, 'LIST_NOT_FOUND')
      const subscribed = list.members.filter(({ status }) => status === 'subscribed')
      // A member without a phone gets no reason here, so that resolveAudience reports no_number
      // rather than missing consent.
      const people = subscribed.map(({ phone, first_name, textingConsent }): Recipient => ({
        phone,
        ...(first_name && { firstName: first_name }),
        ...(phone && !textingConsent && { skipped: 'no_texting_consent' }),
      }))
      return { people, described: { list_name: list.name } }
    }
    case 'waitlist':
      return {
        people: waitlist(world)
          .filter((one) => onLine(one) && one.status === 'waiting')
          .map(sealedPerson),
        described: {},
      }
    case 'active_clients': {
      // A month counts as 31 days, so 3 months reach back 93 days. There is no upper bound: a
      // booked visit in the future also makes a client active.
      const since = world.now() - Number(audience.months) * 31 * DAY_MS
      // Keyed by contact hash, so a client with several visits appears once.
      const clients = new Map(
        booked.filter((one) => Date.parse(one.starts_at) >= since).map((one) => [one.contact_hash, one]),
      )
      return { people: [...clients.values()].map(sealedPerson), described: {} }
    }
    case 'appointment_ids': {
      const ids = textsIn(audience.ids)
      const people = clientsOf(booked.filter(({ id }) => ids.includes(id)))
      // Ids without a booked appointment on the lines in question still show up in the totals: of
      // 5 ids with 3 found, 2 people are added as unavailable.
      const gone = Array.from({ length: ids.length - people.length }, (): Recipient => ({
        phone: null,
        skipped: 'unavailable',
      }))
      return { people: [...people, ...gone], described: { appointment_count: ids.length } }
    }
    case 'group_visit': {
      const first = booked.find(({ id }) => id === audience.session_id)
      if (!first) return refuse(404, 'GROUP_VISIT_NOT_FOUND')
      // A group visit has no record of its own here: it is the booked appointments that share the
      // line and the exact start of the one named by session_id.
      const together = booked.filter((one) => one.line_id === first.line_id && one.starts_at === first.starts_at)
      return { people: clientsOf(together), described: { starts_at: first.starts_at } }
    }
    case 'appointments':
    case 'clinician_day': {
      // Both ends are inclusive and compared as text with starts_at, which follows time order only
      // while they are written in the same ISO form and offset.
      const [from, to] = [textOf(audience.from), textOf(audience.to)]
      const clinician = world.records.people.find(({ sub }) => sub === clinician_sub)
      const visits = booked.filter(
        (one) =>
          one.starts_at >= from && one.starts_at <= to && (!clinician_sub || one.clinician_sub === clinician_sub),
      )
      return { people: clientsOf(visits), described: { from, to, clinician_name: clinician && fullName(clinician) } }
    }
    default:
      return refuse(422, 'INVALID_AUDIENCE')
  }
}

/** Everyone in an audience, each with the reason why they can't be texted, if there is one. */
export function resolveAudience(world: World, line: Line, given: unknown): Resolved | Answer {
  const { practiceId } = line
  const audience = recordOf(given)
  const members = membersOf(world, practiceId, audience)
  // A status field is what tells a refusal from resolved people, so Resolved must not get a field
  // of that name.
  if ('status' in members) return members
  const met = new Set<string>()

  function reasonFor(phone: string | null): SkipReason | null {
    if (!phone) return 'no_number'
    // Numbers are compared as written and remembered before they are validated, so the second copy
    // of an invalid number counts as a duplicate. The order of these tests decides which one
    // reason is reported.
    if (met.has(phone)) return 'duplicates'
    met.add(phone)
    if (!toUsE164(phone)) return 'invalid'
    const stoppedBy = textsStoppedBy(world, practiceId, phone)
    // Whatever stops texts other than an opt-out is reported as missing consent.
    if (stoppedBy) return stoppedBy === 'opted_out' ? stoppedBy : 'no_texting_consent'
    return isBlocked(world, line.id, phone) ? 'blocked' : null
  }

  const people = members.people.map((person) => {
    // A reason from membersOf stands, and that person's number isn't remembered: someone else with
    // the same number is still judged afresh.
    const skipped = person.skipped ?? reasonFor(person.phone)
    return skipped ? { ...person, skipped } : person
  })
  return { people, described: { kind: audience.kind, count: people.length, ...members.described } }
}
