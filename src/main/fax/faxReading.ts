/*
 * Reads faxes, their files and the saved label names from the API and opens the sealed parts. Rows
 * go through faxesOf, which opens the other party's number and a custom label before faxFromApi
 * builds the record. Opened numbers and names stay in two maps between reads, until forget drops
 * one fax's number or clear empties both. Along the way, listFrom and labels record in the shared
 * features object what the service turns out to support.
 */
import { idInPath } from '#main/core/api/paths.ts'
import {
  newestFirst,
  type FaxAnswer,
  type FaxFeatures,
  type FaxListResult,
  type FaxRecord,
  type SavedFaxLabel,
} from '#shared/practice/fax.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import {
  bodyOf,
  isNotFound,
  isUnsupported,
  openedIn,
  refusalFrom,
  refused,
  rowOf,
  sealedIn,
  type FaxCoreDeps,
} from './faxApi.ts'
import { faxFromApi, labelTextOf } from './faxRecords.ts'

/**
 * With 100 faxes asked for per page, one call asks for at most 500; nextCursor lets listOlder go
 * on from there.
 */
const LIST_PAGES = 5
export const FIRST_PAGE = '/faxes?limit=100'

/**
 * The keys double as the type that must stand inside the sealed file, since openFile compares the
 * two.
 */
const FILES = {
  fax: { path: 'file', fallback: 'FAX_FAILED', mismatch: 'fax_open_mismatch' },
  fax_confirmation: {
    path: 'confirmation',
    fallback: 'FAX_CONFIRMATION_MISSING',
    mismatch: 'fax_confirmation_mismatch',
  },
}

export const faxApiPath = (faxId: string) => `/faxes/${idInPath(faxId)}`

/** Reads faxes and opens what they hold sealed. */
export function createFaxReading({ request, open, me, log }: FaxCoreDeps, features: FaxFeatures) {
  // A value that fails to open is not cached, so the next read tries again.
  const numbersByFax = new Map<string, string | null>()
  // Keyed by the ciphertext rather than the fax, so a renamed label, which has another ciphertext,
  // doesn't show its old name.
  const namesByCiphertext = new Map<string, string | null>()

  function otherParty(row: Record<string, unknown>): Pick<FaxRecord, 'number' | 'locked'> {
    const id = textOf(row.id)
    const sealed = sealedIn({ ciphertext_b64: row.contact_sealed_b64, key_version: row.key_version })
    if (sealed && !numbersByFax.has(id)) {
      const opened = openedIn(sealed, open)
      // Without the key the fax still shows, marked as locked. A row with no sealed contact at all
      // gives a null number but isn't locked.
      if (opened === undefined) return { number: null, locked: true }
      // An opened contact without a number is stored as null. That is why the check above uses
      // has: get couldn't tell it from one that was never opened.
      numbersByFax.set(id, textOrNull(recordOf(opened).number))
    }
    return { number: numbersByFax.get(id) ?? null, locked: false }
  }

  function customName(value: unknown): string | null {
    const ciphertext = sealedIn(value)?.ciphertext_b64 ?? ''
    // Undefined covers both a name already in the map and one that couldn't be opened. The lookup
    // below settles it: the first gives the stored name, the second null.
    const opened = namesByCiphertext.has(ciphertext) ? undefined : openedIn(value, open)
    if (opened !== undefined) namesByCiphertext.set(ciphertext, labelTextOf(opened))
    return namesByCiphertext.get(ciphertext) ?? null
  }

  /** Leaves out deleted and malformed rows. */
  async function faxesOf(rows: readonly unknown[]): Promise<FaxRecord[]> {
    // When the user can't be determined, the faxes still load; they just don't count as the user's
    // own.
    const sub = await me().catch(() => null)
    return rows.map(recordOf).flatMap((row) => {
      if (row.deleted === true) {
        numbersByFax.delete(textOf(row.id))
        return []
      }
      const labelText = row.label === 'other' ? customName(row.label_text) : null
      return faxFromApi(row, { ...otherParty(row), labelText, me: sub }) ?? []
    })
  }

  const faxOf = async (row: unknown): Promise<FaxRecord | null> => (await faxesOf([row]))[0] ?? null

  async function listFrom(start: string | null): Promise<FaxListResult> {
    const [faxes, rows]: [FaxRecord[], Record<string, unknown>[]] = [[], []]
    let cursor = start
    for (let page = 0; page < LIST_PAGES && (page === 0 || cursor); page++) {
      const answer = await request(cursor ? `${FIRST_PAGE}&cursor=${encodeURIComponent(cursor)}` : FIRST_PAGE)
      if (isNotFound(answer, 'FAX_DISABLED')) return { status: 'off', items: [] }
      const { items, next_cursor } = bodyOf(answer)
      if (!Array.isArray(items)) {
        // If a later page fails, the rows read so far are shown. The cursor still points at the
        // failed page, so listOlder can try it again.
        if (rows.length > 0) break
        return { status: 'error', items: [], message: refusalFrom(answer).message ?? 'Faxes couldn’t load.' }
      }
      rows.push(...items.map(recordOf))
      faxes.push(...(await faxesOf(items)))
      cursor = textOrNull(next_cursor)
    }
    const live = rows.filter(({ deleted }) => deleted !== true)
    // This looks at the raw rows, because faxFromApi turns a missing has_confirmation into false
    // and the difference would be lost. Without live rows there is nothing to judge by, so the
    // earlier value stays.
    if (live.length > 0) features.confirmation = live.some((row) => 'has_confirmation' in row)
    return { status: 'ok', items: newestFirst(faxes), features: { ...features }, nextCursor: cursor }
  }

  async function get(faxId: string): Promise<FaxAnswer<{ fax: FaxRecord | null }>> {
    const answer = await request(faxApiPath(faxId))
    // A fax that is gone is treated as a deleted row, so faxesOf also drops its cached number and
    // the answer is ok with a null fax. Other failures yield no id and become a refusal.
    const row = isNotFound(answer, 'FAX_NOT_FOUND') ? { id: faxId, deleted: true } : rowOf(answer)
    return row.id ? { ok: true, fax: await faxOf(row) } : refusalFrom(answer)
  }

  async function openFile(faxId: string, type: keyof typeof FILES): Promise<FaxAnswer<{ pdfB64: string }>> {
    const { path, fallback, mismatch } = FILES[type]
    const answer = await request(`${faxApiPath(faxId)}/${path}`)
    if (answer.outcome !== 'done') return refusalFrom(answer, fallback)
    const sealed = sealedIn(rowOf(answer))
    if (!sealed) return refused('FAX_FILE_UNREADABLE')
    const opened = openedIn(sealed, open)
    if (opened === undefined) {
      log('fax_open_failed', { faxId, keyVersion: sealed.key_version })
      return refused('FAX_KEY_MISSING')
    }
    // The id inside the seal is what keeps a mixed-up file from showing one client's pages as another's.
    const file = recordOf(opened)
    const pdfB64 = textOrNull(file.pdf_b64)
    if (pdfB64 && file.type === type && file.fax_id === faxId) return { ok: true, pdfB64 }
    log(mismatch, { faxId })
    return refused('FAX_FILE_UNREADABLE')
  }

  async function labels(): Promise<SavedFaxLabel[]> {
    const answer = await request('/fax/labels')
    // Only a clear answer changes the flag: done sets it to true, unsupported to false. After
    // another failure, such as a lost connection, it keeps its value.
    if (isUnsupported(answer) || answer.outcome === 'done') features.labels = answer.outcome === 'done'
    return listOf(bodyOf(answer).items).flatMap((item) => {
      const [hash, text] = [textOrNull(recordOf(item).hash), customName(item)]
      return hash && text ? { hash, text, uses: numberOrNull(recordOf(item).uses) ?? 2 } : []
    })
  }

  return {
    faxOf,
    faxesOf,
    list: () => listFrom(null),
    listOlder: (cursor: string) => listFrom(cursor),
    get,
    open: (faxId: string) => openFile(faxId, 'fax'),
    openConfirmation: (faxId: string) => openFile(faxId, 'fax_confirmation'),
    labels,
    forget: (faxId: string) => void numbersByFax.delete(faxId),
    clear: () => {
      numbersByFax.clear()
      namesByCiphertext.clear()
    },
  }
}
