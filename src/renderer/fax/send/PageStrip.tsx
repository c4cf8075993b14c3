/*
 * Draws the pages of a fax as a strip of thumbnails that can be moved, removed and added to. The
 * parent owns the page list: moves and removals go out as a new array through onChange, and an
 * added document goes out as a source through onAdd. Local state holds just the documents that
 * were opened up and the page being dragged. Dragging and the Alt-arrow keys both end in the same
 * move step, while a stack has no drag or key handlers and must be opened first.
 */
import './pageStrip.css'
import { Dropdown } from 'antd'
import { useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { flushSync } from 'react-dom'

import { PdfCanvas } from '#renderer/fax/pdf/PdfCanvas.tsx'
import { FileChooser } from '#ui/FileChooser.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'

import { movePage, thumbItems, type FaxSendDoc, type FaxSendPage } from './sendPages.ts'
import type { ClientForm } from './useClientForms.ts'
import { fromFile, type DocSource } from './useSendPages.ts'

export const THUMB_WIDTH = 92

interface PageStripProps {
  pages: readonly FaxSendPage[]
  /** The cover page's thumbnail, while it is on. */
  cover: ReactNode
  forms: readonly ClientForm[]
  onChange: (pages: readonly FaxSendPage[]) => void
  onAdd: (source: DocSource) => void
}

export function PageStrip({ pages, cover, forms, onChange, onAdd }: PageStripProps) {
  // Documents whose pages are shown one by one. The strip adds to this list and takes nothing out,
  // so an opened stack stays open while the strip is mounted.
  const [expanded, setExpanded] = useState<readonly FaxSendDoc[]>([])
  const [dragged, setDragged] = useState<FaxSendPage | null>(null)

  // An unchanged list is recognised by identity: when movePage hands back the same array, neither
  // the state nor the parent is touched. This matters in a drag, where entering a thumbnail calls
  // this again and again.
  function move(page: FaxSendPage, target: FaxSendPage | undefined) {
    const moved = movePage(pages, page, target)
    if (moved === pages) return
    // Otherwise the page that is being moved could vanish into a stack.
    if (!expanded.includes(page.doc)) setExpanded([...expanded, page.doc])
    onChange(moved)
  }

  function moveByKey(event: KeyboardEvent<HTMLElement>, page: FaxSendPage) {
    const { altKey, key, currentTarget } = event
    if (!altKey || (key !== 'ArrowLeft' && key !== 'ArrowRight')) return
    event.preventDefault()
    // Past either end the lookup gives undefined as the target: the first page moved left looks up
    // index -1. The update is flushed at once so that the items already stand in their new order
    // when the next line restores the focus, which a moved element can lose.
    flushSync(() => move(page, pages[pages.indexOf(page) + (key === 'ArrowLeft' ? -1 : 1)]))
    currentTarget.focus()
  }

  return (
    <ol className="kivo-text-caption kivo-page-strip" aria-label="Pages to send">
      {cover && (
        <li>
          {cover}
          <b>Cover page</b>
          preview →
        </li>
      )}
      {thumbItems(pages, expanded).map(({ page, stack }) => {
        const { doc, n } = page
        // Skipped pages at the start don't count: in a document of 5 pages with a skip of 1, page
        // 3 reads "page 2 of 4", and a stack of four that starts at page 2 reads "pages 1–4 of 4".
        const [k, m] = [n - doc.skip, doc.pdf.numPages - doc.skip]
        const caption = stack ? `pages ${k}–${k + stack.length - 1} of ${m}` : `page ${k} of ${m}`
        const sheet = <PdfCanvas doc={doc.pdf} n={n} width={THUMB_WIDTH} />
        return (
          <li key={page.key} data-dragged={page === dragged}>
            {stack ? (
              <button
                type="button"
                className="kivo-page-strip__stack"
                aria-label={`${doc.name}, ${caption}. Show each page`}
                onClick={() => setExpanded([...expanded, doc])}
              >
                {sheet}
              </button>
            ) : (
              <div
                className="kivo-page-strip__page"
                role="img"
                tabIndex={0}
                aria-label={`${doc.name}, ${caption}. Alt and arrow keys move it.`}
                draggable
                onDragStart={() => setDragged(page)}
                onDragEnter={() => dragged && move(dragged, page)}
                onDragOver={(event) => dragged && event.preventDefault()}
                onDragEnd={() => setDragged(null)}
                onKeyDown={(event) => moveByKey(event, page)}
              >
                {sheet}
              </div>
            )}
            {pages.find((other) => other.doc === doc) === page && <b title={doc.name}>{doc.name}</b>}
            {m > 1 ? caption : doc.sub}
            <button
              type="button"
              className="kivo-page-strip__remove"
              aria-label={`Remove ${stack ? caption : `page ${k}`} of ${doc.name}`}
              onClick={() => onChange(pages.filter((other) => !(stack ?? [page]).includes(other)))}
            >
              <XIcon size={12} />
            </button>
          </li>
        )
      })}
      <AddPages forms={forms} onAdd={onAdd} />
    </ol>
  )
}

/**
 * The file entry clicks the chooser's input through the ref, and a form entry hands over its
 * source directly. Forms are keyed by their index, which can't clash with the word that keys the
 * file entry.
 */
function AddPages({ forms, onAdd }: Pick<PageStripProps, 'forms' | 'onAdd'>) {
  const chooser = useRef<HTMLInputElement>(null)
  const items = [
    { key: 'file', label: 'A PDF on this computer', onClick: () => chooser.current?.click() },
    ...forms.map(({ label, source }, key) => ({ key, label, onClick: () => onAdd(source) })),
  ]
  return (
    <li>
      <Dropdown trigger={['click']} autoFocus destroyOnHidden menu={{ items }}>
        <button type="button" className="kivo-page-strip__add" aria-haspopup="menu">
          <PlusIcon size={18} />
          Add pages
        </button>
      </Dropdown>
      {forms.length > 0 ? 'PDF or form' : 'PDF'}
      <FileChooser ref={chooser} accept=".pdf,application/pdf" onChoose={(file) => onAdd(fromFile(file))} />
    </li>
  )
}
