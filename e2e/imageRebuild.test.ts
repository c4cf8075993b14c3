/*
 * Feeds generated pictures to the app's image rebuilding and inspects the results with sharp. The
 * limits are small, so that small drawings already reach them; a job can override each limit.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'

import type { ImageRebuildJob } from '#shared/files/imageRebuild.ts'

import { launch } from './support/launch.ts'
import type { ProbeOperations } from './support/probe.ts'

const limits = {
  id: 1,
  maxInputEdge: 820,
  maxInputPixels: 400_000,
  maxOutputEdge: 300,
  maxOutputBytes: 10_485_760,
  jpegQuality: 0.9,
}

const drawing = (width: number, height: number, alpha = 1) =>
  sharp({ create: { width, height, channels: 4, background: { r: 200, g: 30, b: 30, alpha } } })
const photo = (width: number, height: number) => drawing(width, height).jpeg().toBuffer()

const jpeg = { mime: 'image/jpeg' } as const
const png = { mime: 'image/png' } as const

test('a rebuilt picture is upright, within the size limit and free of metadata', async () => {
  const { desk } = await launch<ProbeOperations>('probe')
  // The job is spread last, so its values win over the limits.
  const rebuild = (bytes: Uint8Array, job: Pick<ImageRebuildJob, 'mime'> & Partial<ImageRebuildJob>) =>
    desk.rebuildImage({ ...limits, bytes, ...job })

  const turned = drawing(400, 300)
    .withMetadata({ orientation: 6 })
    .withExifMerge({ IFD0: { Artist: 'Ada' } })
  // Orientation 6 means a quarter turn: the stored 400 by 300 stands upright as 300 by 400, and
  // shrinking the longer edge to 300 gives 225 by 300.
  const upright = await rebuild(await turned.jpeg().toBuffer(), jpeg)
  expect(upright).toMatchObject({ ok: true, mime: 'image/jpeg', width: 225, height: 300 })
  const { exif, orientation, width } = await sharp('bytes' in upright ? upright.bytes : undefined).metadata()
  expect({ exif, orientation, width }).toEqual({ exif: undefined, orientation: undefined, width: 225 })

  const clear = await drawing(50, 50, 0).png().toBuffer()
  expect(await rebuild(clear, png)).toMatchObject({ ok: true, mime: 'image/png', width: 50 })
  // No PNG fits into 10 bytes, so a JPEG comes back. It knows no transparency, hence white: a
  // minimum of 255 in each channel leaves no other colour.
  const white = await rebuild(clear, { ...png, maxOutputBytes: 10 })
  expect(white).toMatchObject({ ok: true, mime: 'image/jpeg' })
  const { channels } = await sharp('bytes' in white ? white.bytes : undefined).stats()
  expect(channels.map(({ min }) => min)).toEqual([255, 255, 255])

  // Scaled by 300/601, the height would be 0.499; it stays at 1.
  expect(await rebuild(await photo(601, 1), jpeg)).toMatchObject({ width: 300, height: 1 })
  // 800 × 501 is 400,800 pixels, too many although both edges are within 820.
  expect(await rebuild(await photo(800, 501), jpeg)).toEqual({ id: 1, ok: false, reason: 'too_many_pixels' })
  // PNG bytes announced as JPEG are refused.
  expect(await rebuild(clear, jpeg)).toEqual({ id: 1, ok: false, reason: 'decode_failed' })
})
