/*
 * Tests the image rebuild against fake pages and tiny handmade headers. It covers refusals before
 * a page opens, checks on what a page returns, and the recovery after a page is lost.
 */
import { afterEach, expect, test, vi } from 'vitest'

import type { ImageRebuildJob } from '#shared/files/imageRebuild.ts'

import { createImageRebuild, type RebuildPage } from './imageRebuildCore.ts'

/**
 * Two bytes, high one first: 8193 becomes 0x20, 0x01.
 */
const pair = (value: number) => [value >> 8, value & 0xff]
/**
 * The length of 6 covers its own two bytes and the four letters.
 */
const EXIF = [0xff, 0xe1, 0, 6, ...Buffer.from('Exif')]
/**
 * Just a start, optional segments and a frame header; there are no pixels, since the header scan
 * needs none. Height comes before width.
 */
const jpeg = (width: number, height: number, before: number[] = []) =>
  Buffer.from([0xff, 0xd8, ...before, 0xff, 0xc0, 0, 8, 8, ...pair(height), ...pair(width), 1])

/**
 * The length has a single byte, so data must stay under 256 bytes. The checksum is left at zero
 * because the scanner skips it.
 */
const chunk = (type: string, data: number[] = []) => [0, 0, 0, data.length, ...Buffer.from(type), ...data, 0, 0, 0, 0]
const header = (width: number, height: number) => chunk('IHDR', [0, 0, ...pair(width), 0, 0, ...pair(height)])
const png = (...chunks: number[][]) => Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, ...chunks.flat()])

const SOUND = { ok: true, bytes: jpeg(40, 30), mime: 'image/jpeg', width: 40, height: 30 }

/** Its pages answer the jobs with these results, in turn; null is no answer at all. */
function sandboxAnswering(...results: (object | null)[]) {
  const pages: (RebuildPage & { crash?: () => void })[] = []
  const sandbox = createImageRebuild({
    // Read at each call, so that setSystemTime can make the clock jump.
    now: () => Date.now(),
    openPage: async () => {
      const page: (typeof pages)[number] = {
        destroy: () => {},
        on: (event, listener) => {
          if (event === 'crashed') page.crash = listener as () => void
          return () => {}
        },
        send: (_channel, job) => {
          const result = results.shift()
          // The answer carries the id of the job it belongs to, or handleResult would drop it.
          if (result) queueMicrotask(() => sandbox.handleResult(page, { id: (job as ImageRebuildJob).id, ...result }))
        },
      }
      pages.push(page)
      return page
    },
  })
  return { ...sandbox, pages }
}

afterEach(() => void vi.useRealTimers())

// 8192 × 4883 is 40,001,536 pixels, just over the limit of 40,000,000, though neither edge is too
// long. The PNG with two headers must be judged by its first.
test.each([
  { bytes: jpeg(8193, 100), mime: 'image/jpeg', reason: 'too_many_pixels' },
  { bytes: jpeg(8192, 4883), mime: 'image/jpeg', reason: 'too_many_pixels' },
  { bytes: png(header(9000, 9000), header(1, 1)), mime: 'image/png', reason: 'too_many_pixels' },
  { bytes: png(header(1, 1)), mime: 'image/jpeg', reason: 'not_that_type' },
  { bytes: Buffer.from([0xff, 0xd8, ...EXIF]), mime: 'image/jpeg', reason: 'no_size' },
] as const)('an image is refused by its header, before any page exists: $reason', async ({ bytes, mime, reason }) => {
  const { rebuildImage, pages } = sandboxAnswering()
  expect([await rebuildImage(bytes, mime), pages]).toEqual([{ ok: false, final: true, reason }, []])
})

test.each([
  { why: 'another size than its header', result: { width: 41 } },
  { why: 'a long edge over 3000', result: { bytes: jpeg(3001, 30), width: 3001 } },
  { why: 'EXIF data', result: { bytes: jpeg(40, 30, EXIF) } },
  { why: 'a text chunk', result: { bytes: png(header(40, 30), chunk('tEXt')), mime: 'image/png' } },
  { why: 'another type than its bytes', result: { mime: 'image/png' } },
])('a result with $why is refused', async ({ result }) => {
  const { rebuildImage } = sandboxAnswering({ ...SOUND, ...result })
  // The input of 8192 × 4882 is 39,993,344 pixels and passes the check, so the refusal can only
  // come from the result.
  expect(await rebuildImage(jpeg(8192, 4882), 'image/jpeg')).toEqual({ ok: false, final: true, reason: 'bad_output' })
})

type Sandbox = ReturnType<typeof sandboxAnswering>

test.each([
  { why: 'hangs', happen: () => {}, gives: { final: true, reason: 'timeout' } },
  { why: 'crashes', happen: ({ pages }: Sandbox) => pages[0]?.crash?.(), gives: { final: true, reason: 'crashed' } },
  { why: 'is closed for a quit', happen: ({ interrupt }: Sandbox) => interrupt(), gives: { final: false } },
  { why: 'sleeps with the computer', happen: () => vi.setSystemTime(Date.now() + 3_600_000), gives: { final: false } },
])('when the page $why, the next image gets a new page', async ({ happen, gives }) => {
  vi.useFakeTimers()
  // The first job gets no answer, which leaves it running until something ends it; the second gets
  // a sound one.
  const sandbox = sandboxAnswering(null, SOUND)
  const outcomes = Promise.all([1, 2].map(() => sandbox.rebuildImage(jpeg(40, 30), 'image/jpeg')))
  // Lets the first job reach its page and start its timer before anything happens to it.
  await vi.advanceTimersByTimeAsync(1)
  happen(sandbox)
  // Reaches the 15-second limit. After the clock's jump of an hour, the same timer finds far more
  // than 30 seconds gone and postpones the image instead of refusing it.
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await outcomes).toMatchObject([gives, { ok: true }])
  expect(sandbox.pages).toHaveLength(2)
})
