import { randomUUID } from 'node:crypto'

import { isTollFreeE164 } from '#shared/phone.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { emergencyRecords } from './emergencyAddresses.ts'
import { isAdmin, lineAnswer, lineRecords, ofLineAsAdmin, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { signedIn, timestamp, type World } from './world.ts'

/** Finding a free number, making it a line, and giving a line up. */
export function lineNumberRoutes(world: World): Routes {
  const isTaken = (number: string) => lineRecords(world).some((line) => line.number === number)

  return {
    'GET /lines/available': signedIn(world, ({ query }) => {
      const area = query.get('type') === 'toll_free' ? '833' : query.get('area_code') || '503'
      const numbers = Array.from({ length: 60 }, (_, index) => `+1${area}5550${String(130 + index)}`)
      return ok({
        numbers: numbers
          .filter((number) => !isTaken(number) && number.includes(query.get('contains') ?? ''))
          .slice(0, Number(query.get('limit') ?? 20))
          .map((phone_number) => ({ phone_number })),
      })
    }),

    'POST /lines': signedIn(world, ({ body }, caller) => {
      const { practiceId } = caller
      if (!isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED', {}, 'Only admins can add lines.')
      const given = recordOf(body)
      const number = textOf(given.phone_number)
      if (isTaken(number)) return refuse(409, 'NUMBER_UNAVAILABLE', {}, 'Someone else took this number.')
      const local = lineRecords(world).some((line) => line.practiceId === practiceId && !isTollFreeE164(line.number))
      if (isTollFreeE164(number) && !local) return refuse(409, 'TOLL_FREE_NEEDS_LOCAL_LINE')
      const emergency = emergencyRecords(world, practiceId)
      if (!emergency.acknowledged) return refuse(409, 'E911_ACK_REQUIRED')
      if (!isTollFreeE164(number) && !given.emergency_address_id && !emergency.default_id)
        return refuse(409, 'E911_ADDRESS_REQUIRED')

      const forwarded = textOf(given.forwarded_from)
      const line: Line = {
        id: randomUUID(),
        practiceId,
        displayName: textOf(given.display_name),
        number,
        // Nobody is on it until they are added, whoever ordered it.
        members: [],
        fields: {
          created_at: timestamp(world),
          emergency_address_id: given.emergency_address_id ?? null,
          forwarded_from: forwarded ? { number: forwarded, check: null } : null,
        },
      }
      lineRecords(world).push(line)
      return ok({ data: lineAnswer(world, line) })
    }),

    'DELETE /lines/:id': ofLineAsAdmin(world, (line) => {
      lineRecords(world).splice(lineRecords(world).indexOf(line), 1)
      return ok()
    }),
  }
}
