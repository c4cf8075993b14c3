// Parses and draws one PDF. Each request comes with a port for its answer.
import type { PDFDocumentProxy } from 'pdfjs-dist'

import { loadParser, loadRenderer, openDocument, renderPage } from './pdfLibrary.ts'

export type DrawingRequest = { file: Blob } | { pageNumber: number; pixelsWide: number }

/** The page count of an opened document, or a drawn page. */
export type DrawingAnswer = number | ImageBitmap | 'failed'

interface Surface {
  canvas: OffscreenCanvas
}

class CanvasFactory {
  create(width: number, height: number) {
    const canvas = new OffscreenCanvas(width, height)
    return { canvas, context: canvas.getContext('2d', { willReadFrequently: true }) }
  }
  getNoAlphaContext = (canvas: OffscreenCanvas) => canvas.getContext('2d', { alpha: false, willReadFrequently: true })
  reset = ({ canvas }: Surface, width: number, height: number) => void Object.assign(canvas, { width, height })
  destroy = (surface: Surface) => this.reset(surface, 0, 0)
}

/** A worker has no SVG filters. Without them, the renderer computes soft masks and transfer functions itself. */
class FilterFactory {
  addFilter = () => 'none'
  addAlphaFilter = () => 'none'
  addLuminosityFilter = () => 'none'
  addKnockoutFilter = () => 'none'
  destroy() {}
}

const loading = Promise.all([loadRenderer(), loadParser()]).then(() => {
  // The renderer draws in slices, and asks the window for the next turn.
  const requestAnimationFrame = (draw: () => void) => queueMicrotask(draw)
  Object.assign(globalThis, { window: { requestAnimationFrame } })
})
let pdf: PDFDocumentProxy

async function answer(request: DrawingRequest): Promise<DrawingAnswer> {
  await loading
  if ('file' in request) {
    // The worker's own font set stands in for the document's.
    const task = await openDocument(new Uint8Array(await request.file.arrayBuffer()), {
      CanvasFactory,
      FilterFactory,
      ownerDocument: globalThis,
    })
    pdf = await task.promise
    return pdf.numPages
  }
  return renderPage(pdf, request.pageNumber, request.pixelsWide, new OffscreenCanvas(0, 0))
}

addEventListener('message', ({ data, ports: [port] }: MessageEvent<DrawingRequest>) => {
  answer(data).then(
    (answered) => port?.postMessage(answered, answered instanceof ImageBitmap ? [answered] : []),
    () => port?.postMessage('failed'),
  )
})
