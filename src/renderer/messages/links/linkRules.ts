import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { fetchAllowed, isKivoHost, looksSecret, shownHost } from '#shared/values/links.ts'

export interface LinkPlace {
  where: 'text' | 'secure' | 'webchat' | 'team'
  /** The practice's side wrote the message. */
  outbound?: boolean
  /** The other party is a saved contact, or the practice has written to them. */
  known?: boolean
}

/** "auto": fetched at once. "tap": fetched when someone asks, since a fetch tells a stranger that it was read. */
export type PreviewMode = 'auto' | 'tap' | 'line'

export function previewMode(url: string, { where, outbound, known }: LinkPlace): PreviewMode {
  if (where === 'secure' || !fetchAllowed(url, kivoConfig.domain)) return 'line'
  return where === 'team' || outbound || (where === 'text' && known) ? 'auto' : 'tap'
}

/** Why a link shows no preview, where that is worth saying. */
export function lineWhy(url: string, mode: PreviewMode, where: LinkPlace['where']): string | null {
  if (mode === 'auto') return null
  if (mode === 'tap') return where === 'webchat' ? 'From a website visitor' : 'Not in your contacts'
  if (isKivoHost(shownHost(url), kivoConfig.domain)) return 'Your Kivo link'
  return looksSecret(url) ? 'Sign-in link · not previewed' : null
}

const PREVIEW_IMAGE = {
  minIcon: 40,
  minBannerWidth: 240,
  minPictureRatio: 1.3,
  minBannerRatio: 1.5,
  maxBannerRatio: 2.4,
  coverSlack: 0.1,
}

export type PictureLayout = { kind: 'none' | 'icon' } | { kind: 'banner'; ratio: number; fit: 'cover' | 'contain' }

/** How a card shows a picture of that natural size. */
export function previewImageLayout(width: number, height: number): PictureLayout {
  const { minIcon, minBannerWidth, minPictureRatio, minBannerRatio, maxBannerRatio, coverSlack } = PREVIEW_IMAGE
  if (!(width >= minIcon && height >= minIcon)) return { kind: 'none' }
  const own = width / height
  if (own < minPictureRatio || width < minBannerWidth) return { kind: 'icon' }
  const frame = Math.min(Math.max(own, minBannerRatio), maxBannerRatio)
  const fit = Math.abs(own / frame - 1) <= coverSlack ? 'cover' : 'contain'
  return { kind: 'banner', ratio: Math.round(frame * 1000) / 1000, fit }
}
