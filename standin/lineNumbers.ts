/*
 * Offers numbers that no current line has, turns one into a line of the caller's practice, and
 * moves a line that is given up to the released ones. An offer reserves nothing, so the order
 * checks again whether the number is taken. All refusals of an order come before its record is
 * added, so a refused order leaves no line behind.
 */
import { randomUUID } from 'node:crypto'

import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { emergencyRecords } from './emergencyAddresses.ts'
import { isAdmin, lineAnswer, lineRecords, ofLineAsAdmin, releasedLines, setFields, type Line } from './lines.ts'
import { practiceDetailsOf } from './practice/practiceDetails.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, timestamp, type World } from './world.ts'

const CITIES: Record<string, [city: string, state: string]> = {
  503: ['PORTLAND', 'OR'],
  512: ['AUSTIN', 'TX'],
  541: ['EUGENE', 'OR'],
}

/**
 * The position in the pair decides the type: 503 gives PORTLAND as rate_center and OR as state. An
 * area without an entry, such as 971, gives an empty list.
 */
const regionOf = (area: string) =>
  (CITIES[area] ?? []).map((region_name, index) => ({ region_type: index ? 'state' : 'rate_center', region_name }))

/** Finding a free number, making it a line, and giving a line up. */
export function lineNumberRoutes(world: World): Routes {
  // Looks at the lines of all practices. A released line is no longer in lineRecords, so its
  // number is on offer again.
  const isTaken = (number: string) => lineRecords(world).some((line) => line.number === number)

  return {
    'GET /lines/available': signedIn(world, ({ query }) => {
      // Asking for toll-free overrides any area_code.
      const area = query.get('type') === 'toll_free' ? '833' : query.get('area_code') || '503'
      // An area code is three digits and starts with 2 to 9; for "120" the answer is an empty
      // list, not an error.
      if (!/^[2-9]\d\d$/.test(area)) return ok({ numbers: [] })
      // Sixty numbers per area, in a fixed order: for 503 they run from +15035550130 to
      // +15035550189.
      const numbers = Array.from({ length: 60 }, (_, index) => `+1${area}5550${String(130 + index)}`)
      // Taken numbers are dropped before the limit cuts the list, so they don't use up places in
      // it.
      return ok({
        numbers: numbers
          .filter((number) => !isTaken(number) && number.includes(query.get('contains') ?? ''))
          .slice(0, Number(query.get('limit') ?? 20))
          .map((phone_number) => ({ phone_number, region: regionOf(area) })),
      })
    }),

    'POST /lines': signedIn(world, ({ body }, caller) => {
      const { practiceId } = caller
      if (!isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can add lines.')
      const given = recordOf(body)
      const number = textOf(given.phone_number)
      if (isTaken(number)) return refuse(409, 'NUMBER_UNAVAILABLE', {}, 'Someone else took this number.')
      // A toll-free number needs a local line that the practice still has; released lines don't
      // count.
      const local = lineRecords(world).some((line) => line.practiceId === practiceId && !isTollFreeE164(line.number))
      if (isTollFreeE164(number) && !local) return refuse(409, 'TOLL_FREE_NEEDS_LOCAL_LINE')
      const emergency = emergencyRecords(world, practiceId)
      if (!emergency.acknowledged) return refuse(409, 'E911_ACK_REQUIRED')
      // A local number needs an address, either its own or the practice's default. Toll-free
      // numbers skip this check, but not the acknowledgement above.
      if (!isTollFreeE164(number) && !given.emergency_address_id && !emergency.default_id)
        return refuse(409, 'E911_ADDRESS_REQUIRED')

      const forwarded = textOf(given.forwarded_from)
      // Searched within the practice only, so another practice's line can't be named here. Just
      // toll-free lines store the result.
      const via = lineRecords(world).find(
        (line) => line.practiceId === practiceId && line.id === given.emergency_line_id,
      )
      const line: Line = {
        id: randomUUID(),
        practiceId,
        displayName: textOf(given.display_name),
        number,
        // Nobody is on it until they are added, whoever ordered it.
        members: [],
        fields: {
          timezone: practiceDetailsOf(world, practiceId).timezone,
          created_at: timestamp(world),
          emergency_address_id: given.emergency_address_id ?? null,
          // The carriers approve each number first.
          sms_enabled: false,
          forwarded_from: forwarded ? { number: forwarded, check: null } : null,
          ...(isTollFreeE164(number) && {
            emergency_status: 'via_local_line',
            emergency_via: via && { line_id: via.id, number: via.number, display_name: via.displayName },
          }),
        },
      }
      lineRecords(world).push(line)
      return ok({ data: lineAnswer(world, line) })
    }),

    'DELETE /lines/:id': ofLineAsAdmin(world, (line) => {
      // The same record moves from one list to the other with its members and fields, which
      // ofLineWithFeed still needs. Left in both, it would appear twice in linesWithFeed.
      lineRecords(world).splice(lineRecords(world).indexOf(line), 1)
      setFields(line, { line_status: 'released' })
      releasedLines(world).push(line)
      // Toll-free lines that pointed to this one for emergency calls lose the reference, so none
      // names a line that is gone.
      for (const other of lineRecords(world))
        if (recordOf(other.fields?.emergency_via).line_id === line.id) setFields(other, { emergency_via: null })
      return ok()
    }),
  }
}
