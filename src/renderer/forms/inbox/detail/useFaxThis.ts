import { findWhoWrote, type Sender } from '#renderer/data/clients/whoWrote.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { faxClientOf, openSendFax } from '#renderer/fax/send/openSendFax.ts'
import { useMounted } from '#ui/useMounted.ts'

/** Opens the fax dialog with the submissions' PDF, and with the contact who sent them. */
export function useFaxThis(ids: string[], sender: Sender) {
  const isMounted = useMounted()
  return useAction(async () => {
    const pdf = await window.kivo.fax.submissionPdf(ids).catch(() => null)
    if (!pdf?.ok)
      return { ok: false, error: pdf ? refusalText(pdf.code, pdf.message) : 'Couldn’t make the PDF. Try again.' }
    const person = await findWhoWrote(sender).catch(() => undefined)
    // Over another client's submission, the dialog would seem to fax that one.
    if (!isMounted()) return
    openSendFax({
      docs: [{ pdf: new Blob([Uint8Array.fromBase64(pdf.pdfB64)]), name: pdf.name.replace(/\.pdf$/i, '') }],
      client: person && faxClientOf(person),
    })
  })
}
