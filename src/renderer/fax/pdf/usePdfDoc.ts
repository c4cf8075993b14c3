import { useEffect, useState } from 'react'

import { openPdf, type PdfDoc } from './pdfRenderer.ts'

/** Keeps the document open while it is shown. */
export function usePdfDoc(pdfB64: string): { doc: PdfDoc | null; failed: boolean } {
  const [opened, setOpened] = useState<{ from: string; doc: PdfDoc | null } | null>(null)

  useEffect(() => {
    let wanted = true
    const open = async () => openPdf(Uint8Array.fromBase64(pdfB64))
    const opening = open().catch(() => null)
    void opening.then((doc) => wanted && setOpened({ from: pdfB64, doc }))
    return () => {
      wanted = false
      void opening.then((doc) => doc?.destroy())
    }
  }, [pdfB64])

  return opened?.from === pdfB64 ? { doc: opened.doc, failed: !opened.doc } : { doc: null, failed: false }
}
