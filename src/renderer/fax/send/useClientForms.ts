/*
 * Offers a client's submitted forms as documents for a fax. The list is loaded from the submission
 * ids, while a form's PDF is made when its `source` is called. A source resolves with the document
 * or with a sentence that says what went wrong, as `DocSource` asks.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

import type { DocSource } from './useSendPages.ts'

const MOST_FORMS = 8

export interface ClientForm {
  label: string
  source: DocSource
}

async function readForms(submissionIds: readonly string[]) {
  const forms = await Promise.all(submissionIds.map((id) => window.kivo.formsInbox.get(id)))
  // Sorting comes before the cut, so with ten forms the two oldest are left out.
  return forms
    .filter((form) => form !== null)
    .map((row) => ({ id: row.submission_id, name: row.form_title || 'Form', at: row.received_at }))
    .sort((one, other) => other.at - one.at)
    .slice(0, MOST_FORMS)
}

/** The forms that a client sent in, to be added to a fax. Empty when they can't be read. */
export function useClientForms(submissionIds: readonly string[] = []): ClientForm[] {
  const { data = [] } = useLoad({
    key: ['fax', 'client forms', submissionIds],
    load: () => readForms(submissionIds),
    enabled: submissionIds.length > 0,
  })
  return data.map(({ id, name, at }) => {
    const day = at ? formatDate(at, 'date') : null
    // A rejected call becomes null here, so both kinds of failure end as a sentence instead of a
    // throw.
    async function source() {
      const made = await window.kivo.fax.submissionPdf([id]).catch(() => null)
      if (!made) return 'Couldn’t make the PDF. Try again.'
      if (!made.ok) return refusalText(made.code, made.message)
      return { pdf: new Blob([Uint8Array.fromBase64(made.pdfB64)]), name, sub: day && `received ${day}` }
    }
    return { label: dots(name, day), source }
  })
}
