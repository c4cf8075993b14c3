import { PDFDocument } from '@cantoo/pdf-lib'

export interface CopyRequest {
  docs: Blob[]
  /** `doc` is an index into `docs`; `n` counts from 1. */
  pages: { doc: number; n: number }[]
}

export type CopyResult = { pdf: Blob } | { uncopyable: number[] }

/** Without dates, the same pages give the same bytes, by which a repeated send is recognised. */
const UNDATED = { updateMetadata: false }

/** Null for a document that is encrypted or damaged, and for a form: what is filled in lives outside its pages. */
async function copyInto(target: PDFDocument, file: Blob, pageNumbers: number[]) {
  try {
    const source = await PDFDocument.load(await file.arrayBuffer(), { ...UNDATED, throwOnInvalidObject: true })
    if (source.catalog.getAcroForm()?.getFields().length) return null
    return await target.copyPages(
      source,
      pageNumbers.map((n) => n - 1),
    )
  } catch {
    return null
  }
}

/** One PDF of the given pages, copied as they are, or the documents whose pages have to go as images. */
export async function copyPages({ docs, pages }: CopyRequest): Promise<CopyResult> {
  const target = await PDFDocument.create(UNDATED)
  const copies = []
  // One call a document, so that what its pages share is copied once.
  for (const [index, file] of docs.entries()) {
    const pageNumbers = pages.filter(({ doc }) => doc === index).map(({ n }) => n)
    copies.push(await copyInto(target, file, pageNumbers))
  }
  const uncopyable = copies.flatMap((copied, index) => (copied ? [] : index))
  if (uncopyable.length > 0) return { uncopyable }
  for (const { doc } of pages) target.addPage(copies[doc]?.shift())
  const pdf = await target.save({ addDefaultPage: false, updateFieldAppearances: false })
  return { pdf: new Blob([pdf as Uint8Array<ArrayBuffer>]) }
}
