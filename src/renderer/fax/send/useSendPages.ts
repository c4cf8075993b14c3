import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { openPdf, preparePdf, type PdfDoc } from '#renderer/fax/pdf/pdfRenderer.ts'
import { MAX_FAX_BYTES } from '#shared/fax.ts'

import { buildFaxPdf } from './buildFaxPdf.ts'
import type { StartDoc } from './openSendFax.ts'
import { isPdfBytes, pagesOf, type FaxSendPage } from './sendPages.ts'

/** Resolves with the document, or with the sentence that says why there is none. */
export type DocSource = () => Promise<(Omit<StartDoc, 'pdfB64'> & { bytes: Uint8Array }) | string>

export const fromBase64 =
  ({ pdfB64, ...doc }: StartDoc): DocSource =>
  async () => ({ ...doc, bytes: Uint8Array.fromBase64(pdfB64) })

export const fromFile =
  (file: File): DocSource =>
  async () => {
    if (file.size > MAX_FAX_BYTES) return refusalText('PDF_TOO_LARGE')
    const bytes = new Uint8Array(await file.arrayBuffer())
    return isPdfBytes(bytes) ? { name: file.name.replace(/\.pdf$/i, ''), bytes } : refusalText('INVALID_PDF')
  }

/** What one opening of the dialog holds. Nothing that arrives after it has ended is added anywhere. */
interface Opening {
  ended: boolean
  docs: PdfDoc[]
  /** Documents are added in the order in which they were asked for, and released after the last work on them. */
  queue: Promise<unknown>
}

export type SendPages = ReturnType<typeof useSendPages>

/** The pages of one fax. For a component that is mounted anew for every opening of the dialog. */
export function useSendPages(startDocs: readonly StartDoc[], onError: (text: string) => void) {
  const [pages, setPages] = useState<readonly FaxSendPage[]>([])
  const [adding, setAdding] = useState(startDocs.length > 0)
  const current = useRef<Opening>({ ended: true, docs: [], queue: Promise.resolve() })

  async function open(opening: Opening, source: DocSource) {
    const given = await source()
    if (opening.ended) return
    if (typeof given === 'string') return onError(given)
    const { bytes, name, sub = null, dropFirstPage } = given
    const pdf = await openPdf(bytes)
    const key = `d${opening.docs.push(pdf)}`
    if (pdf.numPages === 0) return onError(FAX_COPY.noPages)
    const added = pagesOf({ key, name, sub, bytes, pdf, skip: dropFirstPage && pdf.numPages > 1 ? 1 : 0 })
    if (!opening.ended) setPages((before) => [...before, ...added])
  }

  function add(source: DocSource) {
    const opening = current.current
    setAdding(true)
    const last = opening.queue
      .then(() => open(opening, source))
      .catch(() => onError(refusalText('INVALID_PDF')))
      .finally(() => current.current.queue === last && setAdding(false))
    opening.queue = last
  }

  const addStartDocs = useEffectEvent(() => startDocs.map(fromBase64).forEach(add))
  useEffect(() => {
    const opening: Opening = { ended: false, docs: [], queue: Promise.resolve() }
    current.current = opening
    preparePdf()
    addStartDocs()
    return () => {
      opening.ended = true
      void opening.queue.then(() => opening.docs.forEach((doc) => doc.destroy()))
    }
  }, [])

  /** Goes on when the dialog is closed meanwhile. */
  function build() {
    const building = buildFaxPdf(pages)
    current.current.queue = Promise.allSettled([current.current.queue, building])
    return building
  }

  return { pages, setPages, adding, add, build }
}
