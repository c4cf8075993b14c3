/*
 * Reads, saves and removes the practice's mailing address through one API path. A finished answer
 * is parsed into the same info shape whichever call made it, so the screen can take it as the new
 * state. Other outcomes are logged and thrown as an error named after the step.
 */
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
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
  // Returns the error and leaves the throw to the caller, so TypeScript can see that the code
  // after it runs only for a finished answer.
  function failed(what: string, answer: ServiceAnswer): Error {
    warn('mailing_address_failed', { what, status: answer.status, code: errorCodeIn(answer.data) })
    return asApiError(`mailing_address_${what}_failed`, answer)
  }

  /** Null where the service doesn't offer a mailing address. */
  async function get(): Promise<MailingAddressInfo | null> {
    const answer = await request(PATH)
    // Comes before the outcome check, or a service without this feature would be logged and thrown
    // as a failure.
    if (answer.status === 404) return null
    if (answer.outcome !== 'done') throw failed('get', answer)
    return mailingAddressInfoOf(answer.data)
  }

  async function change(what: string, call: ServiceCall): Promise<MailingAddressInfo> {
    const answer = await request(PATH, call)
    if (answer.outcome !== 'done') throw failed(what, answer)
    return mailingAddressInfoOf(answer.data)
  }

  return {
    get,
    save: (given: MailingAddress) => {
      // The input schema lets spaces and lower case through, so they are tidied here: ' tx ' is
      // sent as 'TX'.
      const address = {
        line1: given.line1.trim(),
        line2: given.line2.trim(),
        city: given.city.trim(),
        state: given.state.trim().toUpperCase(),
        postal_code: given.postal_code.trim(),
      }
      const usable = (data: unknown) => isRecordObject(recordOf(data).mailing_address)
      return change('save', { method: 'PUT', body: address, usable, repeatable: true })
    },
    // A removal leaves no address to look for, so an object is enough here, while save asks for
    // one under mailing_address.
    remove: () => change('remove', { method: 'DELETE', usable: isRecordObject }),
  }
}
