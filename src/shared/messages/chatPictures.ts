// The website chat's own photo and logo: what may be uploaded, and why an upload failed.
import type { ChatWidgetConfig } from './webChat.ts'

export type ChatImageKind = 'avatar' | 'logo'

const PHOTO_TYPES = ['image/jpeg', 'image/png', 'image/webp']
export const CHAT_IMAGE_TYPES: Readonly<Record<ChatImageKind, readonly string[]>> = {
  avatar: PHOTO_TYPES,
  logo: [...PHOTO_TYPES, 'image/svg+xml'],
}
/** Offered by the file picker too, so that whoever picks an iPhone's photo hears what to do with it. */
export const HEIC = ['image/heic', 'image/heif', '.heic', '.heif']

export const CHAT_AVATAR_MAX_MB = 2
export const CHAT_AVATAR_MAX_BYTES = CHAT_AVATAR_MAX_MB * 1024 * 1024

/** The ids of the pictures that every practice can choose from. */
export const STOCK_AVATARS = [1, 2, 3, 4, 5, 6, 7, 8, 9].map((number) => `avatar-${number}`)
/** What the chat falls back to without a photo of its own. */
export const CHAT_AVATAR_DEFAULT = 'avatar-1'

/** How a failure's message begins. The screens choose their words by it. */
export const CHAT_IMAGE_CODES = {
  too_large: 'AVATAR_TOO_LARGE',
  wrong_type: 'AVATAR_WRONG_TYPE',
  heic: 'AVATAR_HEIC',
  rejected: 'AVATAR_REJECTED',
  failed: 'AVATAR_FAILED',
} as const

export type ChatImageFailureKind = keyof typeof CHAT_IMAGE_CODES

export interface ChatImageFile {
  type: string
  size: number
  /** Only the screens know it. */
  name?: string
}

const isHeic = ({ type, name = '' }: ChatImageFile) => /^image\/hei[cf]/i.test(type) || /\.hei[cf]$/i.test(name)

/** Why the picture can't be used, or null. */
export function checkChatImageFile(kind: ChatImageKind, file: ChatImageFile): ChatImageFailureKind | null {
  if (isHeic(file)) return 'heic'
  if (!CHAT_IMAGE_TYPES[kind].includes(file.type)) return 'wrong_type'
  return file.size > CHAT_AVATAR_MAX_BYTES ? 'too_large' : null
}

/** Unsupported by a service that can't delete the picture: then the screens hide it. */
export type ChatImageRemoval =
  | { supported: false }
  | { supported: true; avatar_id: string; config: Partial<ChatWidgetConfig> | null }
