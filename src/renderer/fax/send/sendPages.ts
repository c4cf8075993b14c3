import type { PdfDoc } from '#renderer/fax/pdf/pdfRenderer.ts'

export interface FaxSendDoc {
  key: string
  name: string
  sub: string | null
  file: Blob
  pdf: PdfDoc
  /** 1 when its first page was dropped. */
  skip: 0 | 1
}

export interface FaxSendPage {
  key: string
  doc: FaxSendDoc
  /** Counted from 1 in the whole document, before any drop. */
  n: number
}

const PDF_HEADER = '%PDF-'
const LONGEST_RUN = 3

export const isPdf = async (file: Blob): Promise<boolean> =>
  file.size > PDF_HEADER.length && (await file.slice(0, PDF_HEADER.length).text()) === PDF_HEADER

export const pagesOf = (doc: FaxSendDoc): FaxSendPage[] =>
  Array.from({ length: doc.pdf.numPages }, (_, index) => ({ key: `${doc.key}:${index + 1}`, doc, n: index + 1 })).slice(
    doc.skip,
  )

/** A single page, or the first page of a stack. */
export interface ThumbItem {
  page: FaxSendPage
  stack?: FaxSendPage[]
}

/** A long run of consecutive pages shows as two pages and a stack, until its document is expanded. */
export function thumbItems(pages: readonly FaxSendPage[], expanded: readonly FaxSendDoc[]): ThumbItem[] {
  const runs: FaxSendPage[][] = []
  for (const [index, page] of pages.entries()) {
    const before = pages[index - 1]
    if (before?.doc === page.doc && before.n + 1 === page.n) runs.at(-1)?.push(page)
    else runs.push([page])
  }
  return runs.flatMap((run) => {
    const [singles, third] = [run.map((page) => ({ page })), run[2]]
    if (!third || run.length <= LONGEST_RUN || expanded.includes(third.doc)) return singles
    return [...singles.slice(0, 2), { page: third, stack: run.slice(2) }]
  })
}

/** Puts a page at the index that the target has now. */
export function movePage(pages: readonly FaxSendPage[], page: FaxSendPage, target: FaxSendPage | undefined) {
  const to = target ? pages.indexOf(target) : -1
  if (to < 0 || target === page || !pages.includes(page)) return pages
  return pages.filter((other) => other !== page).toSpliced(to, 0, page)
}
