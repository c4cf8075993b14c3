/*
 * Checks a received image by its header, has a hidden page redraw it, and checks the result as
 * strictly before handing it on. Jobs wait in a queue, so there is at most one waiting job and one
 * current page. The page is opened on demand, reused for the next job, and closed when idle,
 * crashed, timed out or interrupted. However a page is lost, the job that waits for it gets an
 * outcome, and the queue moves on.
 */
import { imageKindOf, type ImageKind } from '#shared/files/imageKinds.ts'
import type { ImageRebuildJob } from '#shared/files/imageRebuild.ts'
import { oneOf, recordOf } from '#shared/values/read.ts'
import type { ShellPage } from '#shell/api.ts'

import { readImageHeader } from './imageHeaders.ts'

const REBUILD_MAX_INPUT_BYTES = 10 * 1024 * 1024
const REBUILD_MAX_INPUT_EDGE = 8192
const REBUILD_MAX_INPUT_PIXELS = 40_000_000
const REBUILD_MAX_OUTPUT_EDGE = 3000
const REBUILD_MAX_OUTPUT_BYTES = 10 * 1024 * 1024
const REBUILD_JPEG_QUALITY = 0.9
const REBUILD_TIMEOUT_MS = 15_000
const IDLE_CLOSE_MS = 30_000
/**
 * Sent along with each job; the size limits are enforced on this side as well.
 */
const LIMITS = {
  maxInputEdge: REBUILD_MAX_INPUT_EDGE,
  maxInputPixels: REBUILD_MAX_INPUT_PIXELS,
  maxOutputEdge: REBUILD_MAX_OUTPUT_EDGE,
  maxOutputBytes: REBUILD_MAX_OUTPUT_BYTES,
  jpegQuality: REBUILD_JPEG_QUALITY,
}

/** After a final refusal the image must not be tried again; any other means that the sandbox didn't work this time. */
export type RebuildOutcome =
  | { ok: true; image: { bytes: Buffer; mime: ImageKind; width: number; height: number } }
  | { ok: false; final: boolean; reason: string }

export type RebuildImage = (bytes: Buffer, mime: ImageKind) => Promise<RebuildOutcome>
export type RebuildPage = Pick<ShellPage, 'send' | 'on' | 'destroy'>

export interface ImageRebuildDeps {
  /** A hidden page that has loaded the worker script. */
  openPage: () => Promise<RebuildPage>
  now: () => number
}

const refused = (reason: string): RebuildOutcome => ({ ok: false, final: true, reason })
const UNAVAILABLE: RebuildOutcome = { ok: false, final: false, reason: 'unavailable' }

/**
 * Returns the reason for a refusal, or null. A small file can declare a huge image, so the
 * declared size is checked before a page has to decode it.
 */
function precheckIncomingImage(bytes: Buffer, mime: ImageKind): string | null {
  if (bytes.length === 0) return 'empty'
  if (bytes.length > REBUILD_MAX_INPUT_BYTES) return 'too_large'
  if (imageKindOf(bytes) !== mime) return 'not_that_type'
  const { size } = readImageHeader(bytes)
  if (!size) return 'no_size'
  const { width, height } = size
  return Math.max(width, height) > REBUILD_MAX_INPUT_EDGE || width * height > REBUILD_MAX_INPUT_PIXELS
    ? 'too_many_pixels'
    : null
}

/** The page has decoded a stranger's bytes, so nothing that it reports is believed without a check. */
function acceptRebuiltImage(result: Record<string, unknown>): RebuildOutcome {
  // Only these two reasons are passed on from the page; any other becomes bad_output.
  if (result.ok !== true) return refused(oneOf(['too_many_pixels', 'decode_failed'], result.reason) ?? 'bad_output')
  if (!(result.bytes instanceof Uint8Array) || result.bytes.length > REBUILD_MAX_OUTPUT_BYTES)
    return refused('bad_output')
  const bytes = Buffer.from(result.bytes)
  const mime = imageKindOf(bytes)
  const { size, metadata } = readImageHeader(bytes)
  if (!mime || !size || metadata.length > 0) return refused('bad_output')
  // Type and size are read from the bytes themselves, and a report that differs from them refuses
  // the image.
  const asReported = mime === result.mime && size.width === result.width && size.height === result.height
  const fits = Math.max(size.width, size.height) <= REBUILD_MAX_OUTPUT_EDGE
  return asReported && fits ? { ok: true, image: { bytes, mime, ...size } } : refused('bad_output')
}

/** Has a hidden page draw received images anew, one at a time. */
export function createImageRebuild({ openPage, now }: ImageRebuildDeps) {
  let page: RebuildPage | null = null
  let waiting: { id: number; end: (outcome: RebuildOutcome) => void } | null = null
  let idleTimer: NodeJS.Timeout | undefined
  let queue: Promise<unknown> = Promise.resolve()
  let nextId = 1

  function destroyView(outcome = UNAVAILABLE): void {
    clearTimeout(idleTimer)
    // The page is forgotten before it is destroyed, so that its own closed event finds another
    // value in page and doesn't come back here.
    const closing = page
    page = null
    waiting?.end(outcome)
    closing?.destroy()
  }

  async function getRenderer(): Promise<RebuildPage> {
    if (page) return page
    const opened = await openPage()
    // An event from a page that has been replaced must not end the job of its successor.
    opened.on('crashed', () => opened === page && destroyView(refused('crashed')))
    opened.on('closed', () => opened === page && destroyView())
    return (page = opened)
  }

  async function runJob(bytes: Buffer, mime: ImageKind): Promise<RebuildOutcome> {
    const problem = precheckIncomingImage(bytes, mime)
    if (problem) return refused(problem)
    // Otherwise the idle timer of the last job could close the page during this one.
    clearTimeout(idleTimer)
    const renderer = await getRenderer()
    const job: ImageRebuildJob = { id: nextId++, bytes, mime, ...LIMITS }
    // A timeout that comes after 16 seconds is final; one that comes after an hour is over twice
    // the limit and leaves the image for another try.
    const startedAt = now()
    // A timer that fires far too late means that the computer slept, which is not the image's fault.
    const timeOut = () => destroyView(now() - startedAt > 2 * REBUILD_TIMEOUT_MS ? UNAVAILABLE : refused('timeout'))
    const timer = setTimeout(timeOut, REBUILD_TIMEOUT_MS)
    try {
      return await new Promise((end) => {
        // Set before the job is sent, so that an answer finds it.
        waiting = { id: job.id, end }
        renderer.send('image-rebuild:job', job)
      })
    } finally {
      waiting = null
      clearTimeout(timer)
      // The wait starts anew after each job, and unref keeps it from holding up the end of the
      // process.
      idleTimer = setTimeout(destroyView, IDLE_CLOSE_MS).unref()
    }
  }

  const rebuildImage: RebuildImage = (bytes, mime) => {
    // A page that can't be opened gives UNAVAILABLE. As the outcome never rejects, one failure
    // doesn't block the images queued behind it.
    const outcome = queue.then(() => runJob(bytes, mime)).catch(() => UNAVAILABLE)
    queue = outcome
    return outcome
  }

  function handleResult(from: RebuildPage, value: unknown): void {
    const result = recordOf(value)
    // Drops what comes from an earlier page, or for a job that has already ended.
    if (from === page && waiting && result.id === waiting.id) waiting.end(acceptRebuiltImage(result))
  }

  /** For sleep and quit: the running job is postponed, not refused. */
  const interrupt = () => destroyView()

  return { rebuildImage, handleResult, interrupt }
}
