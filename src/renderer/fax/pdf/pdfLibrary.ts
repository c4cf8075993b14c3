// The PDF renderer itself, for `drawingWorker.ts`.
// Its "legacy" builds, because the others draw nothing before Chromium 145.
/* oxlint-disable import/default -- The build turns these two imports into the files' addresses. */
import type { PDFDocumentProxy } from 'pdfjs-dist'
import rendererUrl from 'pdfjs-dist/legacy/build/pdf.min.mjs?url'
import parserUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'

/** The build copies the renderer's fonts, character maps and image decoders there. */
const assets = (folder: string) => new URL(`/pdf/${folder}/`, location.href).href
/** The picture of a huge scan is kept no larger than this, which is plenty for a printed page. */
const LARGEST_PICTURE_BYTES = 64 * 1024 * 1024
/** Browsers refuse larger canvases; a page that is far taller than wide is drawn at a lower resolution. */
const TALLEST_PX = 8192

export const loadRenderer = () => import(/* @vite-ignore */ rendererUrl) as Promise<typeof import('pdfjs-dist')>

/** After this the renderer parses on the calling thread instead of starting a worker for it. */
export const loadParser = (): Promise<unknown> => import(/* @vite-ignore */ parserUrl)

/** The renderer takes the buffer of `data` over. */
export async function openDocument(data: Uint8Array, surroundings: object = {}) {
  const { getDocument, GlobalWorkerOptions, VerbosityLevel } = await loadRenderer()
  GlobalWorkerOptions.workerSrc = parserUrl
  return getDocument({
    data,
    verbosity: VerbosityLevel.ERRORS,
    isImageDecoderSupported: false,
    useWasm: false,
    useSystemFonts: true,
    useWorkerFetch: true,
    disableAutoFetch: true,
    canvasMaxAreaInBytes: LARGEST_PICTURE_BYTES,
    cMapUrl: assets('cmaps'),
    standardFontDataUrl: assets('standard_fonts'),
    wasmUrl: assets('wasm'),
    ...surroundings,
  })
}

export async function renderPage(
  pdf: PDFDocumentProxy,
  pageNumber: number,
  pixelsWide: number,
  canvas: OffscreenCanvas,
): Promise<ImageBitmap> {
  const page = await pdf.getPage(pageNumber)
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: Math.min(pixelsWide / width, TALLEST_PX / height) })
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  try {
    // The renderer's types know only the element.
    await page.render({ canvas: canvas as unknown as HTMLCanvasElement, viewport, background: 'white' }).promise
    return await createImageBitmap(canvas)
  } finally {
    canvas.width = canvas.height = 0
    // A decoded scan takes about 15 MB.
    page.cleanup()
  }
}
