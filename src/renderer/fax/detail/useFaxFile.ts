import { useEffect, useState } from 'react'

import { opensFile } from '#renderer/fax/model/faxRules.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { preparePdf } from '#renderer/fax/pdf/pdfRenderer.ts'
import type { FaxAnswer, FaxRecord } from '#shared/practice/fax.ts'

export type FaxFile = ReturnType<typeof useFaxFile>

/** The PDF of the open fax. It stays out of the request cache, so that it leaves memory with the pane. */
export function useFaxFile(fax: FaxRecord) {
  const [answer, setAnswer] = useState<FaxAnswer<{ pdf: Blob }> | null>(null)
  const { id, status } = fax
  // A file that was refused is asked for again when the fax moves on; one that has opened doesn't change.
  const [refusedAt, setRefusedAt] = useState(status)
  if (answer?.ok === false && refusedAt !== status) setAnswer(null)
  const wanted = opensFile(fax) && answer === null

  useEffect(() => {
    if (!wanted) return
    let current = true
    preparePdf()
    void window.kivo.fax
      .open(id)
      .catch((error: unknown) => {
        const code = String(error).includes('VAULT_LOCKED') ? 'VAULT_LOCKED' : 'FAX_FILE_UNREADABLE'
        return { ok: false, code, message: null } as const
      })
      .then((opened) => {
        if (!current) return
        setRefusedAt(status)
        setAnswer(opened)
      })
    return () => void (current = false)
  }, [id, status, wanted])

  const refusal = fax.locked ? { code: 'FAX_KEY_MISSING', message: null } : answer?.ok === false ? answer : null
  return {
    pdf: answer?.ok ? answer.pdf : null,
    code: refusal?.code,
    error: refusal && refusalText(refusal.code, refusal.message),
    retry: () => setAnswer(null),
  }
}
