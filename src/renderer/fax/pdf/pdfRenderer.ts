// Opens PDFs and draws their pages. Parsing and decoding run in a worker, because this page also carries the calls.
import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist'

export type PdfDoc = Pick<PDFDocumentProxy, 'numPages' | 'getPage'> & { destroy: () => void }

/** The build copies the renderer's fonts, character maps and JPEG 2000 decoder there. */
const assets = (folder: string) => new URL(`/pdf/${folder}/`, location.href).href
/** Browsers refuse larger canvases; a page that is far taller than wide is drawn at a lower resolution. */
const TALLEST_PX = 8192
/** The worker for the next document starts once this one is likely to be drawn. */
const NEXT_WORKER_MS = 400

let loading: Promise<typeof import('pdfjs-dist')> | null = null
let spareWorker: PDFWorker | null = null

function loadPdfRenderer() {
  loading ??= Promise.all([import('pdfjs-dist'), import('pdfjs-dist/build/pdf.worker.min.mjs?url')]).then(
    ([renderer, worker]) => {
      renderer.GlobalWorkerOptions.workerSrc = worker.default
      return renderer
    },
    (error: unknown) => {
      loading = null
      throw error
    },
  )
  return loading
}

function startWorker({ PDFWorker, VerbosityLevel }: typeof import('pdfjs-dist')): PDFWorker {
  return PDFWorker.create({ verbosity: VerbosityLevel.ERRORS })
}

/** Starts a worker ahead of need, for example while the file is still being fetched. */
export function preparePdf(): void {
  loadPdfRenderer().then(
    (renderer) => (spareWorker ??= startWorker(renderer)),
    () => {
      // `openPdf` loads again and reports the failure.
    },
  )
}

/** Rejects for a damaged file and for one that needs a password. The caller destroys the document. */
export async function openPdf(bytes: Uint8Array): Promise<PdfDoc> {
  const renderer = await loadPdfRenderer()
  // Each document has its own worker, so a hostile file can stall only itself and nothing of it stays in memory.
  const worker = spareWorker ?? startWorker(renderer)
  spareWorker = null
  setTimeout(preparePdf, NEXT_WORKER_MS)
  const task = renderer.getDocument({
    // The renderer takes the buffer over.
    data: bytes.slice(),
    worker,
    verbosity: renderer.VerbosityLevel.ERRORS,
    isEvalSupported: false,
    useWasm: false,
    useSystemFonts: true,
    disableAutoFetch: true,
    cMapUrl: assets('cmaps'),
    standardFontDataUrl: assets('standard_fonts'),
    wasmUrl: assets('wasm'),
  })
  function destroy() {
    // A worker that is stuck never confirms.
    const stuck = setTimeout(() => worker.destroy(), 1000)
    void task.destroy().finally(() => {
      clearTimeout(stuck)
      worker.destroy()
    })
  }
  try {
    const doc = await task.promise
    return { numPages: doc.numPages, getPage: (number) => doc.getPage(number), destroy }
  } catch (error) {
    destroy()
    throw error
  }
}

export async function drawPage(
  doc: PdfDoc,
  pageNumber: number,
  canvas: HTMLCanvasElement,
  cssWidth: number,
  pixelRatio = 1,
) {
  const page = await doc.getPage(pageNumber)
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: Math.min((cssWidth / width) * pixelRatio, TALLEST_PX / height) })
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  canvas.style.aspectRatio = `${width} / ${height}`
  // A blank page must not pass for a drawn one, or it would be printed or faxed.
  if (!canvas.getContext('2d')) throw new Error('NO_DRAWING_CONTEXT')
  try {
    await page.render({ canvas, viewport, background: 'white' }).promise
  } finally {
    // A decoded scan takes about 15 MB.
    page.cleanup()
  }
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
