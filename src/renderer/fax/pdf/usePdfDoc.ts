/*
 * Opens a PDF for as long as a component shows it, and closes it when the file changes or the
 * component goes.
 */
import { useEffect, useState } from 'react'

import { openPdf, type PdfDoc } from './pdfRenderer.ts'

/** Keeps the document open while it is shown. */
export function usePdfDoc(pdf: Blob): { doc: PdfDoc | null; failed: boolean } {
  // `from` tells which file the result belongs to. A null `doc` in it means that opening failed.
  const [opened, setOpened] = useState<{ from: Blob; doc: PdfDoc | null } | null>(null)

  useEffect(() => {
    let wanted = true
    const opening = openPdf(pdf).catch(() => null)
    void opening.then((doc) => wanted && setOpened({ from: pdf, doc }))
    return () => {
      wanted = false
      // Waits for the opening to settle, since the component may go before there is a document.
      // Without this, its worker would keep running.
      void opening.then((doc) => doc?.destroy())
    }
  }, [pdf])

  // After a change of file, the old result lingers for a render. Comparing the files hides it at
  // once, so a document about to be destroyed isn't drawn.
  return opened?.from === pdf ? { doc: opened.doc, failed: !opened.doc } : { doc: null, failed: false }
}
