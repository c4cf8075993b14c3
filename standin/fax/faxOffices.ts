/*
 * Keeps the offices a practice faxes with. Each has a record sealed by a member's computer, plus a
 * fax number in the clear by which offices are told apart and faxes are matched. Changes are made
 * in the practice's shared record and then announced, so that its other computers can catch up.
 */
import { faxE164 } from '#shared/clients/phone.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { timestamp, type World } from '#standin/world.ts'

import { announceOffices, sealedIn, storeOffice, withFax, withFaxAsAdmin, type OfficeRow } from './faxRecords.ts'

const INVALID = refuse(422, 'INVALID_BODY', {}, 'A fax contact needs a sealed record and a fax number.')
const NOT_FOUND = refuse(404, 'FAX_CONTACT_NOT_FOUND', {}, 'That fax contact was deleted.')

/**
 * Works on a copy, so the stored number survives; a field set to undefined is left out when
 * written as JSON.
 */
const shown = (office: OfficeRow) => ({ ...office, fax_number: undefined })

export function faxOfficeRoutes(world: World): Routes {
  function fieldsIn(body: unknown, practiceId: string) {
    // Both parts must be valid. A record sealed with an older practice key yields null here, and
    // the request is refused as INVALID.
    const [sealed, fax_number] = [sealedIn(world, practiceId, body), faxE164(textOf(recordOf(body).fax_number))]
    return sealed && fax_number ? { ...sealed, fax_number } : null
  }

  return {
    'GET /fax/contacts': withFax(world, (_request, { offices }) => ok({ items: offices.map(shown) })),
    'POST /fax/contacts': withFax(world, ({ body }, { offices }, { practiceId }) => {
      const fields = fieldsIn(body, practiceId)
      if (!fields) return INVALID
      // One office per number: posting a known number returns the stored office with 200 and
      // created false, and the newly sent record is not saved.
      const known = offices.find(({ fax_number }) => fax_number === fields.fax_number)
      const office = known ?? storeOffice(world, practiceId, { ...fields, source: textOf(recordOf(body).source) })
      return { status: known ? 200 : 201, body: { data: shown(office), created: !known } }
    }),
    'PUT /fax/contacts/:office': withFax(world, ({ params, body }, { offices }, { practiceId }) => {
      const [office, fields] = [offices.find(({ id }) => id === params.office), fieldsIn(body, practiceId)]
      if (!office) return NOT_FOUND
      if (!fields) return INVALID
      // Guards against lost updates. If two computers both read rev 3, the first save makes it 4
      // and the second, still sending 3, gets the conflict.
      if (recordOf(body).if_rev !== office.rev) return refuse(409, 'FAX_CONTACT_REV_CONFLICT')
      // The office itself is skipped, so it can be saved again with its number unchanged.
      if (offices.some((other) => other !== office && other.fax_number === fields.fax_number)) {
        return refuse(409, 'FAX_CONTACT_NUMBER_TAKEN')
      }
      Object.assign(office, fields, { rev: office.rev + 1, updated_at: timestamp(world) })
      announceOffices(world, practiceId)
      return ok({ data: shown(office) })
    }),
    'DELETE /fax/contacts/:office': withFaxAsAdmin(world, ({ params }, { offices, faxes }, { practiceId }) => {
      const index = offices.findIndex(({ id }) => id === params.office)
      if (index < 0) return NOT_FOUND
      offices.splice(index, 1)
      // Faxes outlive the office, so their links are cleared rather than left pointing at a
      // deleted id.
      for (const { row } of faxes) if (row.fax_contact_id === params.office) row.fax_contact_id = null
      announceOffices(world, practiceId)
      return ok()
    }),
  }
}
