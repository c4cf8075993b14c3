/*
 * Lists, uploads and deletes the images that e-mails use, and turns the service's answers into
 * checked image records or errors with a sentence to show. Rows from a list and from an upload
 * pass the same check of hash, link length and link. Refusals go through one lookup from code to
 * sentence, with the HTTP status and then the caller's own sentence as fallbacks. Nothing is kept
 * between calls, so a removal whose answer was lost is settled by reading the list again.
 */
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { BLOCK_IMAGE_ID_PATTERN } from '#shared/email/email.ts'
import {
  EMAIL_IMAGE_ERRORS,
  EMAIL_IMAGE_MAX_BYTES,
  EMAIL_IMAGE_WARNING,
  type EmailImage,
} from '#shared/email/emailImages.ts'
import { imageKindOf } from '#shared/files/imageKinds.ts'
import type { PictureFile } from '#shared/files/pictureFile.ts'
import { webLink } from '#shared/values/links.ts'
import { errorIn, listOf, numberOrNull, recordOf, textOf, textOr, textOrNull } from '#shared/values/read.ts'

const ERRORS = EMAIL_IMAGE_ERRORS
const ADMINS_ONLY = 'Only the practice owner or an admin can do this.'
const ALREADY_REMOVED = 'This image was already removed.'
const REMOVED_UNKNOWN = 'Kivo can’t tell whether the image was removed. Check your connection, then try again.'

const REFUSALS = new Map([
  ['image_type_svg', `SVG images can’t be used in emails. ${ERRORS.type}`],
  ['image_type_gif', `GIF images can’t be used in emails. ${ERRORS.type}`],
  ['image_type_unsupported', ERRORS.type],
  ['image_unreadable', `This image can’t be read. ${ERRORS.type}`],
  ['image_animated', `Animated images can’t be used in emails. ${ERRORS.type}`],
  ['unsupported_type', ERRORS.type],
  ['image_too_large', ERRORS.size],
  ['upload_invalid', 'Choose one image to upload.'],
  ['MALWARE_DETECTED', 'This file can’t be used. Choose another image.'],
  ['FILE_SCAN_UNAVAILABLE', 'This image couldn’t be checked. Try again in a minute.'],
  ['RATE_LIMITED', 'You’ve added a lot of images today. Try again tomorrow.'],
  ['EMAIL_FORBIDDEN', ADMINS_ONLY],
  ['FORBIDDEN', ADMINS_ONLY],
  ['EMAIL_IMAGE_HOST_OFF', 'Images aren’t available yet.'],
  ['NOT_FOUND', ALREADY_REMOVED],
  ['not_found', ALREADY_REMOVED],
])

/** The type by the first bytes, whatever the file is called. */
function typeOf(bytes: Buffer): EmailImage['type'] | null {
  // RIFF alone isn't enough, for a WAV file starts with it too; the content is named in bytes 8 to
  // 11, after a four-byte length. A buffer that is too short gives shorter strings and no match.
  const isWebp = bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP'
  return isWebp ? 'image/webp' : imageKindOf(bytes)
}

const MAX_URL_CHARS = 2048

function toEmailImage(raw: unknown): EmailImage | null {
  const row = recordOf(raw)
  const hash = textOr(row.id, textOf(row.hash))
  const url = textOf(row.url)
  // For one bad row list leaves out just that row, while upload treats it as a failed upload.
  if (!BLOCK_IMAGE_ID_PATTERN.test(hash) || url.length > MAX_URL_CHARS || !webLink(url)) return null
  return {
    hash,
    url,
    width: numberOrNull(row.width),
    height: numberOrNull(row.height),
    type: textOf(row.type),
    bytes: numberOrNull(row.bytes),
    created_at: textOr(row.created_at, null),
  }
}

export function createEmailImages({ request }: { request: ApiRequest }) {
  function failure({ status, data }: ServiceAnswer, otherwise: string): Error {
    const code = textOf(errorIn(data).code)
    if (code === 'NO_SESSION') return new Error('Sign in again to continue.')
    // A known code wins over the status, so a 403 with image_type_gif gives the GIF sentence. A
    // 413 without a known code still gives the size sentence.
    const own = REFUSALS.get(code) ?? (status === 403 ? ADMINS_ONLY : status === 413 ? ERRORS.size : otherwise)
    return new Error(own)
  }

  async function list(): Promise<EmailImage[]> {
    const answer = await request('/email/images')
    // Without an error code, a 404 means that the route itself is missing. One with a code goes on
    // to the lookup in failure.
    if (answer.status === 404 && !textOrNull(errorIn(answer.data).code)) {
      throw new Error('This needs a newer Kivo server.')
    }
    if (answer.outcome !== 'done' || !answer.data) throw failure(answer, ERRORS.list)
    return listOf(recordOf(answer.data).images).flatMap((image) => toEmailImage(image) ?? [])
  }

  async function upload({ mime, dataB64 }: PictureFile): Promise<{ image: EmailImage; warning: string }> {
    const bytes = Buffer.from(dataB64, 'base64')
    // The limit is for the decoded bytes; the base64 text is about a third longer.
    if (bytes.length > EMAIL_IMAGE_MAX_BYTES) throw new Error(ERRORS.size)
    const type = typeOf(bytes)
    // A PNG that is passed as image/jpeg stops here, before anything is sent.
    if (!type || type !== mime) throw new Error(ERRORS.type)
    const form = new FormData()
    // Only JPEG has an ending that differs from its MIME subtype: image/webp gives webp. The
    // file's own name isn't sent.
    const ending = type === 'image/jpeg' ? 'jpg' : type.slice('image/'.length)
    form.append('file', new Blob([bytes], { type }), `image.${ending}`)
    const answer = await request('/email/images', { method: 'POST', form })
    const { image: raw, warning } = recordOf(answer.data)
    const image = answer.outcome === 'done' ? toEmailImage(raw) : null
    if (!image) throw failure(answer, ERRORS.upload)
    return { image, warning: textOrNull(warning) ?? EMAIL_IMAGE_WARNING }
  }

  async function remove(hash: string): Promise<void> {
    const answer = await request(`/email/images/${hash}`, { method: 'DELETE' })
    if (answer.status === 404) throw new Error(ALREADY_REMOVED)
    if (answer.outcome === 'unknown') {
      // If the hash is gone from the list, the removal did arrive and counts as done. If it is
      // still there, the failure below is thrown; if the list can't be read either, the outcome
      // stays open.
      const images = await list().catch(() => null)
      if (!images) throw new Error(REMOVED_UNKNOWN)
      if (!images.some((image) => image.hash === hash)) return
    }
    if (answer.outcome !== 'done') throw failure(answer, ERRORS.remove)
  }

  return { list, upload, remove }
}
