import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { holds } from '#main/core/api/holds.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import type { MailingAddress, MailingAddressInfo } from '#shared/practice/mailingAddress.ts'
import { errorCodeIn, isRecordObject, recordOf } from '#shared/values/read.ts'

import { mailingAddressInfoOf } from './mailingAddressRecords.ts'

export interface MailingAddressDeps {
  request: ApiRequest
  warn: LogEvent
}

const PATH = '/practice/mailing-address'

export function createMailingAddress({ request, warn }: MailingAddressDeps) {
  function failed(what: string, answer: ServiceAnswer): Error {
    warn('mailing_address_failed', { what, status: answer.status, code: errorCodeIn(answer.data) })
    return asApiError(`mailing_address_${what}_failed`, answer)
  }

  /** Null where the service doesn't offer a mailing address. */
  async function get(): Promise<MailingAddressInfo | null> {
    const answer = await request(PATH)
    if (answer.status === 404) return null
    if (answer.outcome !== 'done') throw failed('get', answer)
    return mailingAddressInfoOf(answer.data)
  }

  /** Reads the address back when the answer to a change was lost, or doesn't show it. */
  async function change(what: string, call: ServiceCall, wanted: MailingAddress | null): Promise<MailingAddressInfo> {
    const usable = (data: unknown) => isRecordObject(wanted ? recordOf(data).mailing_address : data)
    const answer = await request(PATH, { ...call, usable })
    if (answer.outcome === 'done') return mailingAddressInfoOf(answer.data)
    if (answer.outcome === 'unknown') {
      const shown = await get().catch(() => null)
      if (shown && (wanted ? holds(shown.address, wanted) : !shown.address)) return shown
    }
    throw failed(what, answer)
  }

  return {
    get,
    save: (given: MailingAddress) => {
      const address = {
        line1: given.line1.trim(),
        line2: given.line2.trim(),
        city: given.city.trim(),
        state: given.state.trim().toUpperCase(),
        postal_code: given.postal_code.trim(),
      }
      return change('save', { method: 'PUT', body: address }, address)
    },
    remove: () => change('remove', { method: 'DELETE' }, null),
  }
}
