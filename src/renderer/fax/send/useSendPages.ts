import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { openPdf, preparePdf, type PdfDoc } from '#renderer/fax/pdf/pdfRenderer.ts'
import { MAX_FAX_BYTES } from '#shared/practice/fax.ts'

import { buildFaxPdf } from './buildFaxPdf.ts'
import type { StartDoc } from './openSendFax.ts'
import { isPdf, pagesOf, type FaxSendPage } from './sendPages.ts'

/** Resolves with the document, or with the sentence that says why there is none. */
export type DocSource = () => Promise<StartDoc | string>

const PIECE_BYTES = 256 * 1024

/** A file that changes on the disk can’t be read any more. It is copied in pieces, so that the page stays responsive. */
async function inMemory(file: File): Promise<Blob> {
  const pieces: Blob[] = []
  for (let from = 0; from < file.size; from += PIECE_BYTES)
    pieces.push(new Blob([await file.slice(from, from + PIECE_BYTES).arrayBuffer()]))
  return new Blob(pieces)
}

export const fromFile =
  (file: File): DocSource =>
  async () => {
    if (file.size > MAX_FAX_BYTES) return refusalText('PDF_TOO_LARGE')
    const pdf = await inMemory(file)
    return (await isPdf(pdf)) ? { name: file.name.replace(/\.pdf$/i, ''), pdf } : refusalText('INVALID_PDF')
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
    const { pdf: file, name, sub = null, dropFirstPage } = given
    const pdf = await openPdf(file)
    const key = `d${opening.docs.push(pdf)}`
    if (pdf.numPages === 0) return onError(FAX_COPY.noPages)
    const added = pagesOf({ key, name, sub, file, pdf, skip: dropFirstPage && pdf.numPages > 1 ? 1 : 0 })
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

  const addStartDocs = useEffectEvent(() => startDocs.forEach((doc) => add(async () => doc)))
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
