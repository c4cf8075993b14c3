/*
 * Turns a picked photo into one that may be sent: checks type and size, decodes it, scales it down
 * and encodes it again until it fits the limit. The codec is passed in, so these steps don't
 * depend on browser drawing. Each refusal is an ImagePrepError whose message can be shown as it
 * stands.
 */
import { fitWithin, type ImageKind, type ImageSize } from '#shared/files/imageKinds.ts'
import { safeImageName, SECURE_CHAT_IMAGE_MAX_BYTES, type PreparedImage } from '#shared/messages/secureChat.ts'

const IMAGE_MAX_EDGE_PX = 3000
/** Above the limit for sending, since most files shrink when they are re-encoded. */
const IMAGE_MAX_INPUT_BYTES = 50 * 1024 * 1024
/**
 * Tried from best to worst, and the first result that fits is taken.
 */
const JPEG_QUALITIES = [0.85, 0.7, 0.55]
const ACCEPTED_TYPES = ['image/jpeg', 'image/png', 'image/heic', 'image/heif']
export const IMAGE_ACCEPT = ACCEPTED_TYPES.join(',')

export const UNREADABLE_TEXT = 'This photo couldn’t be opened. Try another one.'
const MESSAGES = {
  unsupported: 'Choose a JPEG, PNG or HEIC photo.',
  too_large: 'This photo is too large. Choose one under 10 MB.',
  unreadable: UNREADABLE_TEXT,
}
const HEIC_MESSAGE = 'HEIC photos can’t be opened here. Export it as JPEG first (in Photos: File › Export).'

/** Its message is written for the person who picked the photo. */
class ImagePrepError extends Error {
  override readonly name = 'ImagePrepError'
  readonly code: keyof typeof MESSAGES

  constructor(code: keyof typeof MESSAGES, message = MESSAGES[code]) {
    super(message)
    this.code = code
  }
}

export interface ImageCodec<Decoded> {
  /**
   * Whoever decodes owns the result and must call close, which frees its pixels.
   */
  decode: (file: File) => Promise<Decoded & ImageSize & { close: () => void }>
  encode: (image: Decoded, size: ImageSize, mime: ImageKind, quality: number) => Promise<Blob>
}

export const browserCodec: ImageCodec<ImageBitmap> = {
  // Turns the pixels themselves as the photo's orientation tag says, because re-encoding drops the
  // tag and the photo would otherwise arrive sideways.
  decode: (file) => createImageBitmap(file, { imageOrientation: 'from-image' }),
  async encode(image, { width, height }, type, quality) {
    const canvas = new OffscreenCanvas(width, height)
    try {
      const surface = canvas.getContext('2d')
      if (!surface) throw new Error('Canvas unavailable')
      // JPEG has no transparency, so without a white ground the clear parts of a PNG would come
      // out black.
      if (type === 'image/jpeg') {
        surface.fillStyle = 'white'
        surface.fillRect(0, 0, width, height)
      }
      surface.drawImage(image, 0, 0, width, height)
      return await canvas.convertToBlob({ type, quality })
    } finally {
      // Frees the pixels now rather than at the next garbage collection.
      Object.assign(canvas, { width: 0, height: 0 })
    }
  },
}

/**
 * The name counts only when the browser gives no type, so "x.jpg" with type image/gif is refused.
 */
const isAcceptedImage = ({ type, name }: File) =>
  type ? ACCEPTED_TYPES.includes(type.toLowerCase()) : /\.(jpe?g|png|hei[cf])$/i.test(name)
const isHeicImage = ({ type, name }: File) => /hei[cf]/i.test(type) || /\.hei[cf]$/i.test(name)
const isPng = ({ type, name }: File) => type.toLowerCase() === 'image/png' || /\.png$/i.test(name)

/** Re-encodes every photo, even one that would fit: only its pixels leave the computer, never its location. */
export async function prepareImage<Decoded>(file: File, codec: ImageCodec<Decoded>): Promise<PreparedImage> {
  if (!isAcceptedImage(file)) throw new ImagePrepError('unsupported')
  if (file.size > IMAGE_MAX_INPUT_BYTES) throw new ImagePrepError('too_large')
  // For other formats the undefined argument falls back to the default text for unreadable.
  const image = await codec.decode(file).catch(() => {
    throw new ImagePrepError('unreadable', isHeicImage(file) ? HEIC_MESSAGE : undefined)
  })

  const size = fitWithin(image, IMAGE_MAX_EDGE_PX)
  const attempts = JPEG_QUALITIES.map((quality): [ImageKind, number] => ['image/jpeg', quality])
  // A PNG gets one lossless attempt first, and becomes a JPEG only if that is too large.
  if (isPng(file)) attempts.unshift(['image/png', 1])
  try {
    for (const [mime, quality] of attempts) {
      const encoded = await codec.encode(image, size, mime, quality)
      if (encoded.size > SECURE_CHAT_IMAGE_MAX_BYTES) continue
      return { file: encoded, mime, ...size, name: safeImageName(file.name, mime) }
    }
  } catch {
    throw new ImagePrepError('unreadable')
  } finally {
    // Runs on each way out, including the return inside the loop, so the decoded pixels are freed
    // once.
    image.close()
  }
  // Stands outside the try block; inside it, the catch would turn this refusal into "unreadable".
  throw new ImagePrepError('too_large')
}
