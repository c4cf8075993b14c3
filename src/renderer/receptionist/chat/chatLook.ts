// How the chat looks on the practice's website.
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { CHAT_AVATAR_DEFAULT, STOCK_AVATARS } from '#shared/messages/chatPictures.ts'
import type { ChatWidgetConfig } from '#shared/messages/webChat.ts'
import { normalizeBrandColor } from '#shared/practice/brand.ts'

/**
 * Used when the saved colour is missing or can't be normalized.
 */
const DEFAULT_COLOR = '#2FB5A8'

export const themeColorOf = ({ theme_color }: ChatWidgetConfig): string =>
  normalizeBrandColor(theme_color) ?? DEFAULT_COLOR

/**
 * The order matters beyond display: the first entry is what `positionOf` falls back to.
 */
export const POSITIONS = [
  { value: 'bottom-right', label: 'Bottom right' },
  { value: 'bottom-left', label: 'Bottom left' },
  { value: 'top-right', label: 'Top right' },
  { value: 'top-left', label: 'Top left' },
] as const

export const SIZES = [
  { value: 'small', label: 'Small' },
  { value: 'medium', label: 'Medium' },
  { value: 'large', label: 'Large' },
] as const

/** An unknown position counts as the first. */
export const positionOf = ({ position }: ChatWidgetConfig) =>
  POSITIONS.find(({ value }) => value === position) ?? POSITIONS[0]

/**
 * The number in a label comes from the place in the list, so reordering `STOCK_AVATARS` renames
 * the choices, while the ids keep pointing to the same pictures.
 */
export const AVATAR_OPTIONS = STOCK_AVATARS.map((id, index) => ({
  id,
  label: `Avatar ${index + 1}`,
  url: `${kivoConfig.chatAvatarsUrl}/${id}.png`,
}))

const stockAvatar = (id: string | undefined) => AVATAR_OPTIONS.find((option) => option.id === id)?.url

export const defaultAvatar = stockAvatar(CHAT_AVATAR_DEFAULT)

/**
 * A `custom` choice without an address doesn't leave a gap: it goes on to the stock avatars and
 * ends at the default, as an unknown id does.
 */
export const avatarOf = ({ avatar_id, custom_avatar_url }: ChatWidgetConfig): string | undefined =>
  (avatar_id === 'custom' && custom_avatar_url) || (stockAvatar(avatar_id) ?? defaultAvatar)
