/*
 * Shows a PDF one large page at a time, with a column of thumbnails and a toolbar. The chosen page
 * is the only state of its own; the counter, both arrows, the large page and the marked thumbnail
 * follow from it and the page count. Below the toolbar stands exactly one of four things: a
 * failure, a loading text, a note that there are no pages, or the sheets.
 */
import { useState, type ReactNode } from 'react'

import './faxPages.css'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ChevronDownIcon, ChevronUpIcon } from '#ui/icons/icons.ts'
import { PageLoading } from '#ui/states/PageLoading.tsx'

import { PdfCanvas } from './PdfCanvas.tsx'
import type { PdfDoc } from './pdfRenderer.ts'
import { usePdfDoc } from './usePdfDoc.ts'

export interface FaxPagesProps {
  /**
   * The document is reopened whenever this is another Blob object, even one with the same bytes,
   * so the caller should keep hold of one.
   */
  pdf: Blob
  /**
   * Applies to the large page; the thumbnails have a fixed width.
   */
  width: number
  label: string
  /** The end of the toolbar. The document is null while it opens, and when it can't be drawn. */
  actions: (doc: PdfDoc | null) => ReactNode
}

export function FaxPages({ pdf, width, label, actions }: FaxPagesProps) {
  // No document and no failure together mean that it is still opening.
  const { doc, failed } = usePdfDoc(pdf)
  // Counts from 1 and is kept when another PDF arrives.
  const [chosen, setPage] = useState(1)
  const total = doc?.numPages ?? 0
  // Brings the choice back into range: page 5 chosen earlier becomes 3 in a document of 3 pages.
  // With no pages yet it is 1, which disables both arrows, as 1 === 1 and 1 >= 0. The arrows step
  // from this value, not from the stale choice.
  const page = Math.min(chosen, Math.max(total, 1))

  return (
    <section className="kivo-fax-pages" aria-label={label}>
      <div className="kivo-fax-pages__toolbar">
        <span className="kivo-text-quiet kivo-fax-pages__counter" aria-live="polite">
          Page <b>{total ? page : '–'}</b> of {total || '–'}
        </span>
        <ActionButton look="icon" aria-label="Previous page" disabled={page === 1} onClick={() => setPage(page - 1)}>
          <ChevronUpIcon size={16} />
        </ActionButton>
        <ActionButton look="icon" aria-label="Next page" disabled={page >= total} onClick={() => setPage(page + 1)}>
          <ChevronDownIcon size={16} />
        </ActionButton>
        <div className="kivo-fax-pages__actions">{actions(doc)}</div>
      </div>
      {failed && <p role="alert">These pages couldn’t be drawn. Download the fax to open it in another app.</p>}
      {!failed && !doc && <PageLoading>Opening the pages</PageLoading>}
      {doc && total === 0 && <p role="alert">{FAX_COPY.noPages}</p>}
      {doc && total > 0 && (
        <div className="kivo-fax-pages__sheets">
          <div className="kivo-fax-pages__main">
            <PdfCanvas doc={doc} n={page} width={width} label={`Page ${page} of ${total}`} />
          </div>
          <ol className="kivo-fax-pages__thumbs" aria-label="Pages">
            {Array.from({ length: total }, (_, index) => index + 1).map((n) => (
              <li key={n}>
                <button type="button" aria-label={`Page ${n}`} aria-current={n === page} onClick={() => setPage(n)}>
                  <PdfCanvas doc={doc} n={n} width={64} />
                  {n}
                </button>
              </li>
            ))}
          </ol>
        </div>
      )}
    </section>
  )
}
