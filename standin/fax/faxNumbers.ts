/*
 * Lets a practice list, order, rename and release its fax numbers. Reading is open to members,
 * while searching and changing need an admin. Rows live in the practice's fax record and are never
 * removed here: a release only changes the status, which every lookup for a rename or release
 * respects.
 */
import { faxE164 } from '#shared/clients/phone.ts'
import { isSending } from '#shared/practice/fax.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { addFaxNumber, faxOf, withFax, withFaxAsAdmin, type PracticeFax } from './faxRecords.ts'

/** An area code without numbers, for trying the empty result. */
const SOLD_OUT = '212'

/**
 * Released rows stay in the same list, so going through this makes a released number answer 404
 * instead of being renamed or released again.
 */
const activeIn = ({ numbers }: PracticeFax) => numbers.filter(({ status }) => status === 'active')

export function faxNumberRoutes(world: World): Routes {
  // Looks across all practices and ignores the status, so a released number still counts as taken.
  const isTaken = (phone: string) =>
    world.records.practices.some(({ id }) =>
      faxOf(world, id).numbers.some(({ phone_number }) => phone_number === phone),
    )

  return {
    'GET /fax/numbers': withFax(world, (_request, fax) =>
      ok({ numbers: activeIn(fax), released: fax.numbers.filter(({ status }) => status === 'released') }),
    ),
    'GET /fax/numbers/available': withFaxAsAdmin(world, ({ query }) => {
      const area = query.get('area_code')
      // Area code 503 gives +15035550120 to +15035550129; numbers already taken are filtered out
      // below.
      const offered = area === SOLD_OUT ? [] : Array.from({ length: 10 }, (_, digit) => `+1${area}555012${digit}`)
      return ok({ numbers: offered.filter((phone) => !isTaken(phone)).map((phone_number) => ({ phone_number })) })
    }),
    'POST /fax/numbers': withFaxAsAdmin(world, ({ body }, _fax, { practiceId }) => {
      const { phone_number, display_name } = recordOf(body)
      // Normalised before the check, since isTaken compares strings exactly.
      const phone = faxE164(textOf(phone_number))
      if (!phone) return refuse(422, 'INVALID_FAX_NUMBER')
      if (isTaken(phone)) return refuse(409, 'NUMBER_UNAVAILABLE')
      return { status: 201, body: { data: addFaxNumber(world, practiceId, phone, textOf(display_name)) } }
    }),
    'PATCH /fax/numbers/:number': withFaxAsAdmin(world, ({ params, body }, fax) => {
      const number = activeIn(fax).find(({ id }) => id === params.number)
      if (!number) return refuse(404, 'FAX_NUMBER_NOT_FOUND')
      number.display_name = textOf(recordOf(body).display_name)
      return ok({ data: number })
    }),
    'DELETE /fax/numbers/:number': withFaxAsAdmin(world, ({ params, body }, fax) => {
      const number = activeIn(fax).find(({ id }) => id === params.number)
      if (!number) return refuse(404, 'FAX_NUMBER_NOT_FOUND')
      if (recordOf(body).confirm_phone_number !== number.phone_number) return refuse(422, 'CONFIRMATION_REQUIRED')
      // A fax still on its way refers to this number, so the release has to wait until it ends.
      if (fax.faxes.some(({ row }) => row.fax_number_id === number.id && isSending(row))) {
        return refuse(409, 'FAX_NUMBER_SENDING')
      }
      // The row is kept so that the fax_number_id of older faxes still leads to a number.
      number.status = 'released'
      return ok()
    }),
  }
}
