import { recordOf, textOf } from '#shared/values/read.ts'

const FETCHED = 20

export interface AvailableNumber {
  number: string
  /** "Portland, OR", or empty. */
  region: string
}

/** Only what is set is asked for. */
export interface WantedNumber {
  type: 'local' | 'toll_free'
  country?: 'US' | 'CA'
  area_code?: string
  city?: string
  state?: string
  /** Digits that the number has in it. */
  contains?: string
}

function regionText(region: unknown): string {
  const entries = [region].flat().map(recordOf)
  const named = (type: string) => textOf(entries.find(({ region_type }) => region_type === type)?.region_name)
  const city = named('rate_center')
    .toLowerCase()
    .replace(/\b[a-z]/g, (first) => first.toUpperCase())
  return named('note') || [city, named('state')].filter(Boolean).join(', ')
}

/** The numbers that the service offers for a new line. */
export async function findNumbers(wanted: WantedNumber): Promise<AvailableNumber[]> {
  const given = Object.entries(wanted).filter(([, value]) => value !== '')
  const found = await window.kivo.lines.searchAvailable({
    country: 'US',
    ...Object.fromEntries(given),
    limit: FETCHED,
  })
  return found
    .map(recordOf)
    .map(({ phone_number, region }) => ({ number: textOf(phone_number), region: regionText(region) }))
    .filter(({ number }) => number)
}
