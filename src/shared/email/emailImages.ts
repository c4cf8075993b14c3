/** A picture of the practice's library. Everyone who has its address can see it. */
export interface EmailImage {
  /** By which e-mails name it. */
  hash: string
  url: string
  width: number | null
  height: number | null
  type: string
  bytes: number | null
  created_at: string | null
}

export const EMAIL_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/webp'] as const
export const EMAIL_IMAGE_MAX_BYTES = 5 * 1024 * 1024

export const EMAIL_IMAGE_WARNING = "Anyone with the link can see this image. Don't upload anything about a client."

/** One wording for the screen and the service, which both check. */
export const EMAIL_IMAGE_ERRORS = {
  type: 'Use a PNG, JPG or WebP image.',
  size: 'Images can be up to 5 MB.',
  list: 'Images couldn’t be loaded. Try again.',
  upload: 'The image didn’t upload. Try again.',
  remove: 'The image couldn’t be removed. Try again.',
} as const
