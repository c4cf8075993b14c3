/*
 * Turns the chosen pages into the one PDF that is faxed. A complete document is passed through;
 * otherwise a worker copies the pages, and documents it reports as uncopyable are rendered to
 * images before a second try. Size and composing problems come back as answers, while a worker
 * error rejects.
 */
import type { CopyRequest, CopyResult } from '#renderer/fax/pdf/copyPages.ts'
import { pageImages } from '#renderer/fax/pdf/pdfRenderer.ts'
import { MAX_FAX_BYTES, type FaxAnswer } from '#shared/practice/fax.ts'

import type { FaxSendDoc, FaxSendPage } from './sendPages.ts'

/**
 * Each request has its own worker, which is ended on success and failure alike.
 */
function copyInWorker(request: CopyRequest): Promise<CopyResult> {
  const worker = new Worker(new URL('../pdf/copyPagesWorker.ts', import.meta.url), { type: 'module' })
  return new Promise<CopyResult>((resolve, reject) => {
    worker.addEventListener('message', ({ data }: MessageEvent<CopyResult>) => resolve(data))
    worker.addEventListener('error', () => reject(new Error('PAGES_NOT_COPIED')))
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}

const sendable = (pdf: Blob): FaxAnswer<{ pdf: Blob }> =>
  pdf.size > MAX_FAX_BYTES ? { ok: false, code: 'PDF_TOO_LARGE', message: null } : { ok: true, pdf }

/**
 * A 3-page document is whole only as pages 1, 2, 3 in that order, with nothing added.
 */
const isWhole = (doc: FaxSendDoc, pages: readonly FaxSendPage[]) =>
  pages.length === doc.pdf.numPages && pages.every((page, index) => page.doc === doc && page.n === index + 1)

/** An untouched document goes byte for byte. Other pages are copied, and only those that can't be become images. */
export async function buildFaxPdf(pages: readonly FaxSendPage[]): Promise<FaxAnswer<{ pdf: Blob }>> {
  // Each document once, in order of first use; its index identifies it below.
  const docs = [...new Set(pages.map(({ doc }) => doc))]
  if (docs[0] && isWhole(docs[0], pages)) return sendable(docs[0].file)

  const request: CopyRequest = {
    docs: docs.map(({ file }) => file),
    pages: pages.map(({ doc, n }) => ({ doc: docs.indexOf(doc), n })),
  }
  const first = await copyInWorker(request)
  if ('pdf' in first) return sendable(first.pdf)

  for (const [index, { pdf }] of docs.entries()) {
    if (!first.uncopyable.includes(index)) continue
    const own = request.pages.filter(({ doc }) => doc === index)
    const composed = await window.kivo.fax.composePdf(
      await pageImages(
        pdf,
        'send',
        own.map(({ n }) => n),
      ),
    )
    if (!composed.ok) return composed
    request.docs[index] = new Blob([Uint8Array.fromBase64(composed.pdfB64)])
    // The composed PDF holds only the used pages, in fax order: pages 4 and 2 become 1 and 2.
    // These are the request's own objects, so the second copy sees the new numbers.
    for (const [position, page] of own.entries()) page.n = position + 1
  }
  const second = await copyInWorker(request)
  return 'pdf' in second ? sendable(second.pdf) : { ok: false, code: 'FAX_COMPOSE_FAILED', message: null }
}
