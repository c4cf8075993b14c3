// Served beside the page: inside it, the typeface would take a quarter of the time from a ring to its card.
import regular from '@fontsource/inter/files/inter-latin-400-normal.woff2?inline'
import medium from '@fontsource/inter/files/inter-latin-500-normal.woff2?inline'
import semibold from '@fontsource/inter/files/inter-latin-600-normal.woff2?inline'

import type { Reply } from '#shell/api.ts'

const FONTS = Object.entries({ 400: regular, 500: medium, 600: semibold }).map(([weight, dataUrl]) => ({
  weight,
  path: `/inter-${weight}.woff2`,
  dataUrl,
}))

export const FONT_FACES = FONTS.map(
  ({ weight, path }) =>
    `@font-face { font-family: Inter; font-weight: ${weight}; font-display: fallback; src: url(${path}) }`,
).join('')

export function cardFont(url: string): Reply | null {
  const dataUrl = FONTS.find(({ path }) => url.endsWith(path))?.dataUrl
  if (!dataUrl) return null
  return {
    headers: { 'Content-Type': 'font/woff2' },
    body: Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'),
  }
}
