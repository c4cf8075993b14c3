/*
 * Lists, searches, orders, renames and releases the practice's fax numbers through the API. Rows
 * from the API count only when faxNumberFromApi or availableNumberFromApi can read them, and
 * failed answers become refusals. Ordering goes through sendOnce, which also gets a lookup in the
 * practice's own list to find an order that was already carried out. Nothing is cached here, so
 * each call asks the API again.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { digitsOf, faxE164 } from '#shared/clients/phone.ts'
import type { AvailableFaxNumber, FaxAnswer, FaxNumber, FaxNumbersResult } from '#shared/practice/fax.ts'
import { listOf } from '#shared/values/read.ts'

import { bodyOf, hasRow, isNotFound, refusalFrom, refused, rowOf, writeRefusal, type FaxCoreDeps } from './faxApi.ts'
import { availableNumberFromApi, faxNumberFromApi } from './faxRecords.ts'

const PATH = '/fax/numbers'
const pathOf = (id: string) => `${PATH}/${idInPath(id)}`
/**
 * An unreadable row becomes an empty array, which flatMap drops, so one bad row doesn't cost the
 * others.
 */
const numbersIn = (rows: unknown) => listOf(rows).flatMap((row) => faxNumberFromApi(row) ?? [])

type OwnNumber = FaxAnswer<{ number: FaxNumber }>

/** The practice's own fax numbers. */
export function createFaxNumbers({ request, sendOnce, log }: FaxCoreDeps) {
  async function numbers(): Promise<FaxNumbersResult> {
    const answer = await request(PATH)
    if (isNotFound(answer, 'FAX_DISABLED')) return { status: 'off', numbers: [] }
    const body = bodyOf(answer)
    // The list itself decides: an answer without an array counts as an error, so a failed load
    // isn't mistaken for a practice without numbers.
    if (!Array.isArray(body.numbers)) {
      return { status: 'error', numbers: [], message: refusalFrom(answer).message ?? 'Fax numbers couldn’t load.' }
    }
    // Released numbers get their status from the list they came in, because faxNumberFromApi reads
    // a row without a status as active.
    return {
      status: 'ok',
      numbers: numbersIn(body.numbers).filter(({ status }) => status === 'active'),
      released: numbersIn(body.released).map((number) => ({ ...number, status: 'released' })),
    }
  }

  async function searchNumbers(areaCode: string): Promise<FaxAnswer<{ numbers: AvailableFaxNumber[] }>> {
    const digits = digitsOf(areaCode)
    // North American area codes start with 2 to 9, so 212 is searched and 112 is refused without a
    // request. Only three digits get past this line, so they can go into the URL unencoded.
    if (!/^[2-9]\d{2}$/.test(digits)) return refused('INVALID_AREA_CODE')
    const answer = await request(`${PATH}/available?area_code=${digits}&limit=20`)
    const found = bodyOf(answer).numbers
    if (!Array.isArray(found)) return refusalFrom(answer)
    return { ok: true, numbers: found.flatMap((row) => availableNumberFromApi(row) ?? []) }
  }

  // Null means that the list was read and the number isn't in it. An unreadable list throws
  // instead, because null would then claim that the order never happened. A match is dressed up as
  // a 201 answer, so orderNumber handles it like a fresh order.
  async function findOrdered(phoneNumber: string): Promise<ServiceAnswer | null> {
    const rows = bodyOf(await request(PATH)).numbers
    if (!Array.isArray(rows)) throw new Error('FAX_NUMBERS_NOT_READ')
    const data: unknown = rows.find((row) => faxNumberFromApi(row)?.phoneNumber === phoneNumber)
    return data ? { status: 201, outcome: 'done', data: { data } } : null
  }

  async function orderNumber(phoneNumber: string, displayName: string): Promise<OwnNumber> {
    const wanted = faxE164(phoneNumber)
    if (!wanted) return refused('INVALID_FAX_NUMBER')
    // The target is the normalised number, so two spellings of the same number give the same
    // target.
    const answer = await sendOnce(
      { operation: 'fax number', target: wanted, content: null },
      () => ({ phone_number: wanted, display_name: displayName.trim() || 'Fax' }),
      ({ body }) => request(PATH, { method: 'POST', body, refusals: ['FAX_NOT_CONFIGURED'], usable: hasRow }),
      () => findOrdered(wanted),
    )
    const number = answer.status === 201 && faxNumberFromApi(rowOf(answer))
    if (!number) return writeRefusal(answer)
    log('fax_number_added', { id: number.id })
    return { ok: true, number }
  }

  async function renameNumber(id: string, displayName: string): Promise<OwnNumber> {
    const name = displayName.trim().slice(0, 100)
    if (!name) return refused('NAME_REQUIRED')
    const answer = await request(pathOf(id), { method: 'PATCH', body: { display_name: name }, usable: hasRow })
    const number = faxNumberFromApi(rowOf(answer))
    return number ? { ok: true, number } : writeRefusal(answer)
  }

  async function releaseNumber(id: string, confirmPhoneNumber: string): Promise<FaxAnswer> {
    const answer = await request(pathOf(id), { method: 'DELETE', body: { confirm_phone_number: confirmPhoneNumber } })
    if (answer.outcome !== 'done') return writeRefusal(answer)
    log('fax_number_released', { id })
    return { ok: true }
  }

  return { numbers, searchNumbers, orderNumber, renameNumber, releaseNumber }
}
