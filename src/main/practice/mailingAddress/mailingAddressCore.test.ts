/*
 * Checks what save gives back when the answer to the change is lost or carries no address.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives } from '#main/core/api/testRequest.ts'

import { createMailingAddress } from './mailingAddressCore.ts'

/**
 * Already trimmed and with an upper-case state, so save's tidying leaves it equal to what the GET
 * route returns.
 */
const ADDRESS = { line1: 'PO Box 7', line2: '', city: 'Austin', state: 'TX', postal_code: '78704' }

// None of the three answers holds an address under mailing_address, which is what save's usable
// check looks for.
test.each([new AnswerLostError(), gives(null), gives({})])(
  'after %o to a change, the stored address is shown',
  async (answer) => {
    const routes: Parameters<typeof createTestRequest>[0] = {
      'PUT /practice/mailing-address': answer,
      'GET /practice/mailing-address': gives({ mailing_address: ADDRESS, can_edit: true }),
    }
    const mailing = createMailingAddress({ ...createTestRequest(routes), warn: () => {} })
    expect(await mailing.save(ADDRESS)).toMatchObject({ address: ADDRESS, canEdit: true })
    await expect(mailing.save({ ...ADDRESS, city: 'Waco' })).rejects.toThrow('mailing_address_save_failed')
  },
)
