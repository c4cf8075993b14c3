// A photo or logo on its way from the person's files to the service.
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import {
  CHAT_AVATAR_MAX_MB,
  CHAT_IMAGE_CODES,
  CHAT_IMAGE_TYPES,
  checkChatImageFile,
  HEIC,
  type ChatImageFailureKind,
  type ChatImageKind,
} from '#shared/messages/chatPictures.ts'

/**
 * The fix offered beside an error: `pick` means choosing another file, `retry` means sending the
 * last one again. Without an action, the text alone has to say what to do.
 */
interface ChatImageError {
  text: string
  action?: { label: string; does: 'pick' | 'retry' }
}

/**
 * Builds one set of errors for one kind of picture, so that photo and logo differ only in their
 * words. The `Record` type demands an entry for each failure kind, so a new kind doesn't compile
 * until it has a text here.
 */
function errorsOf(what: string, types: string, other: string): Record<ChatImageFailureKind, ChatImageError> {
  const useTypes = `Use a ${types} image.`
  return {
    too_large: {
      text: `That ${what} is over ${CHAT_AVATAR_MAX_MB} MB.`,
      action: { label: 'Choose a smaller one.', does: 'pick' },
    },
    wrong_type: { text: useTypes },
    heic: { text: `${useTypes} On iPhone photos, choose Export as JPEG.` },
    rejected: { text: 'That file can’t be used.', action: { label: other, does: 'pick' } },
    failed: { text: `Couldn’t upload the ${what}.`, action: { label: 'Try again.', does: 'retry' } },
  }
}

export const CHAT_IMAGE_ERRORS = {
  avatar: errorsOf('photo', 'JPG, PNG or WebP', 'Try another photo.'),
  logo: errorsOf('logo', 'JPG, PNG, SVG or WebP', 'Try another image.'),
}

/**
 * `Object.keys` is typed as plain strings, hence the cast.
 */
const KINDS = Object.keys(CHAT_IMAGE_CODES) as ChatImageFailureKind[]

/**
 * Reads the table of codes backwards, from the code to its kind. Null and a code that isn't in the
 * table both end as `failed`, whose action is to try again.
 */
export const failureKindOf = (code: string | null): ChatImageFailureKind =>
  KINDS.find((kind) => CHAT_IMAGE_CODES[kind] === code) ?? 'failed'

/**
 * The picker lets HEIC files through as well as the usable types, and the errors above have a text
 * of their own for them.
 */
export const chatImageAccept = (kind: ChatImageKind): string => [...CHAT_IMAGE_TYPES[kind], ...HEIC].join(',')

const CHAT_AVATAR_SIZE = 512
const CHAT_AVATAR_QUALITY = 0.85

/** The square in the middle of a picture. */
function squareCrop(width: number, height: number): { left: number; top: number; side: number } {
  // A picture of 1200 × 800 gives side 800, left 200 and top 0, so 200 pixels are lost on both the
  // left and the right.
  const side = Math.min(width, height)
  return { left: Math.round((width - side) / 2), top: Math.round((height - side) / 2), side }
}

/** Null for a file that can't be decoded. */
async function cropAvatar(file: File): Promise<Blob | null> {
  try {
    // Applies the rotation stored in the photo before anything is measured, so the crop is taken
    // from the upright picture.
    const picture = await createImageBitmap(file, { imageOrientation: 'from-image' })
    const { left, top, side } = squareCrop(picture.width, picture.height)
    const canvas = new OffscreenCanvas(CHAT_AVATAR_SIZE, CHAT_AVATAR_SIZE)
    const surface = canvas.getContext('2d')
    if (!surface) return null
    surface.imageSmoothingQuality = 'high'
    // The square is scaled to 512 × 512 whatever its own size, so a smaller picture is enlarged.
    const draw = () => surface.drawImage(picture, left, top, side, side, 0, 0, canvas.width, canvas.height)
    const encode = (type: string) => canvas.convertToBlob({ type, quality: CHAT_AVATAR_QUALITY })
    draw()
    // A browser that can't encode WebP doesn't throw here but returns a PNG, so the type of the
    // result has to be checked.
    let square = await encode('image/webp')
    if (square.type !== 'image/webp') {
      // A JPEG has no transparency, which would turn black.
      surface.fillStyle = 'white'
      // The fill covers what was drawn before, so the picture has to be drawn again on top of it.
      surface.fillRect(0, 0, canvas.width, canvas.height)
      draw()
      square = await encode('image/jpeg')
    }
    picture.close()
    return square.size > 0 ? square : null
  } catch {
    return null
  }
}

/** Cuts a photo to a square before its size counts. Rejects with the code of what is wrong with the file. */
export async function prepareChatImage(kind: ChatImageKind, file: File): Promise<PictureFile> {
  const refuse = (problem: ChatImageFailureKind | null) => {
    if (problem) throw new Error(CHAT_IMAGE_CODES[problem])
  }
  // The size is given as 0 because the original's size doesn't matter yet: a photo over the limit
  // may fit once it is cut to 512 × 512.
  refuse(checkChatImageFile(kind, { type: file.type, name: file.name, size: 0 }))
  // A logo is never cropped. A photo that couldn't be decoded or encoded goes on as the original
  // file, and the next check then judges that file.
  const prepared = (kind === 'avatar' && (await cropAvatar(file))) || file
  // Checks what will really be sent, now with its true type and size.
  refuse(checkChatImageFile(kind, { type: prepared.type, size: prepared.size }))
  return { mime: prepared.type, dataB64: await readAsBase64(prepared) }
}
