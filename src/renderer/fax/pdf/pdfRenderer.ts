// Opens PDFs and draws their pages. That runs in a worker, because this page also carries the calls.
import type { DrawingAnswer, DrawingRequest } from './drawingWorker.ts'

export interface PdfDoc {
  numPages: number
  render: (pageNumber: number, pixelsWide: number) => Promise<ImageBitmap>
  destroy: () => void
}

/** The worker for the next document starts once this one is likely to be drawn. */
const NEXT_WORKER_MS = 400

function startWorker() {
  const worker = new Worker(new URL('./drawingWorker.ts', import.meta.url), { type: 'module' })
  const waiting = new Set<(answer: DrawingAnswer) => void>()
  let ended = false

  function end() {
    ended = true
    worker.terminate()
    for (const settle of waiting) settle('failed')
  }
  worker.addEventListener('error', end)

  const ask = (request: DrawingRequest) =>
    new Promise<DrawingAnswer>((resolve) => {
      if (ended) return resolve('failed')
      const { port1, port2 } = new MessageChannel()
      function settle(answer: DrawingAnswer) {
        waiting.delete(settle)
        port1.close()
        resolve(answer)
      }
      waiting.add(settle)
      port1.addEventListener('message', ({ data }: MessageEvent<DrawingAnswer>) => settle(data))
      port1.start()
      worker.postMessage(request, [port2])
    })

  return { ask, end }
}

let spareWorker: ReturnType<typeof startWorker> | null = null

/** Starts a worker ahead of need, for example while the file is still being fetched. */
export function preparePdf(): void {
  spareWorker ??= startWorker()
}

/** Rejects for a damaged file and for one that needs a password. The caller destroys the document. */
export async function openPdf(file: Blob): Promise<PdfDoc> {
  // Each document has its own worker, so a hostile file can stall only itself and nothing of it stays in memory.
  const { ask, end } = spareWorker ?? startWorker()
  spareWorker = null
  setTimeout(preparePdf, NEXT_WORKER_MS)
  const numPages = await ask({ file })
  if (typeof numPages !== 'number') {
    end()
    throw new Error('PDF_NOT_OPENED')
  }

  async function render(pageNumber: number, pixelsWide: number) {
    const drawn = await ask({ pageNumber, pixelsWide })
    if (typeof drawn === 'object') return drawn
    throw new Error('PAGE_NOT_DRAWN')
  }

  return { numPages, render, destroy: end }
}

export async function drawPage(doc: PdfDoc, pageNumber: number, canvas: HTMLCanvasElement, pixelsWide: number) {
  const drawn = await doc.render(pageNumber, pixelsWide)
  canvas.width = drawn.width
  canvas.height = drawn.height
  canvas.style.aspectRatio = `${drawn.width} / ${drawn.height}`
  const context = canvas.getContext('bitmaprenderer')
  // A blank page must not pass for a drawn one, or it would be printed or faxed.
  if (!context) throw new Error('NO_DRAWING_CONTEXT')
  context.transferFromImageBitmap(drawn)
}

/** Encodes off the page's thread, which `toDataURL` would block for up to a second. */
async function dataUrlOf(canvas: HTMLCanvasElement, type: string): Promise<string> {
  const blob = await new Promise<Blob | null>((encoded) => canvas.toBlob(encoded, type, 0.7))
  if (!blob) throw new Error('PAGE_NOT_ENCODED')
  return `data:${type};base64,${new Uint8Array(await blob.arrayBuffer()).toBase64()}`
}

/** 150 and 200 pixels per inch of a Letter page. JPEG keeps a colour scan within the size limit of a fax. */
const IMAGES = { print: { width: 1275, type: 'image/png' }, send: { width: 1700, type: 'image/jpeg' } }

/** The pages as data URLs, drawn one at a time. */
export async function pageImages(
  doc: PdfDoc,
  purpose: keyof typeof IMAGES,
  pageNumbers = Array.from({ length: doc.numPages }, (_, index) => index + 1),
): Promise<string[]> {
  const { width, type } = IMAGES[purpose]
  const images: string[] = []
  for (const pageNumber of pageNumbers) {
    const canvas = document.createElement('canvas')
    try {
      await drawPage(doc, pageNumber, canvas, width)
      images.push(await dataUrlOf(canvas, type))
    } finally {
      canvas.width = canvas.height = 0
    }
  }
  return images
}
