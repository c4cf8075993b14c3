// Re-encodes a received picture, so that only its pixels survive.
import { fitWithin, imageKindOf, type ImageSize } from '#shared/files/imageKinds.ts'
import type { ImageRebuildJob, ImageRebuildResult } from '#shared/files/imageRebuild.ts'
import { on, send } from '#shell/inPage/transport.ts'

/**
 * A failure inside the try becomes a decode_failed result, so the sender still gets an answer
 * under the job's id.
 */
async function rebuild(job: ImageRebuildJob): Promise<ImageRebuildResult> {
  const { id, mime } = job
  let picture: ImageBitmap | undefined
  try {
    // The bytes must really be of the claimed kind, because mime also picks the output format
    // below.
    if (imageKindOf(job.bytes) !== mime) throw new Error('ANOTHER_KIND')
    const file = new Blob([job.bytes as Uint8Array<ArrayBuffer>], { type: mime })
    // Turns the pixels the way the EXIF orientation says, since the re-encoded file no longer
    // carries that tag.
    picture = await createImageBitmap(file, { imageOrientation: 'from-image' })
    if (isTooLarge(picture, job)) return { id, ok: false, reason: 'too_many_pixels' }

    const size = fitWithin(picture, job.maxOutputEdge)
    let drawn = draw(picture, size, mime, job.jpegQuality)
    // A PNG over the limit is drawn again from the same bitmap as a JPEG, and the result's mime
    // then says so.
    if (mime === 'image/png' && drawn.bytes.length > job.maxOutputBytes)
      drawn = draw(picture, size, 'image/jpeg', job.jpegQuality)
    return { id, ok: true, ...drawn, ...size }
  } catch {
    return { id, ok: false, reason: 'decode_failed' }
  } finally {
    // Frees the decoded pixels at once, after a failure too, instead of waiting for garbage
    // collection.
    picture?.close()
  }
}

function isTooLarge({ width, height }: ImageSize, { maxInputEdge, maxInputPixels }: ImageRebuildJob): boolean {
  const empty = width <= 0 || height <= 0
  return empty || Math.max(width, height) > maxInputEdge || width * height > maxInputPixels
}

function draw(picture: ImageBitmap, { width, height }: ImageSize, type: string, quality: number) {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const surface = canvas.getContext('2d', { willReadFrequently: true })
  if (!surface) throw new Error('NO_SURFACE')
  if (type === 'image/jpeg') {
    // JPEG has no transparency; without the white ground, clear pixels would come out black.
    surface.fillStyle = '#ffffff'
    surface.fillRect(0, 0, width, height)
  }
  surface.drawImage(picture, 0, 0, width, height)

  // Using a blob would take a second longer: in a hidden page the browser waits that long for idle time.
  const [, mime = '', data = ''] = /^data:([^;,]*);base64,(.*)$/.exec(canvas.toDataURL(type, quality)) ?? []
  // A canvas that can't be encoded gives "data:,", which doesn't match the pattern and so ends
  // here.
  if (!data) throw new Error('NOT_ENCODED')
  // The mime is the one in the URL, because a canvas falls back to PNG for a type that it can't
  // write.
  return { bytes: Uint8Array.fromBase64(data), mime }
}

on('image-rebuild:job', (job) => {
  void rebuild(job as ImageRebuildJob).then((result) => send('image-rebuild:result', result))
})
