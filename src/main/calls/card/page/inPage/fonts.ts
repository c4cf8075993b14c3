import regular from '@fontsource/inter/files/inter-latin-400-normal.woff2?inline'
import medium from '@fontsource/inter/files/inter-latin-500-normal.woff2?inline'
import semibold from '@fontsource/inter/files/inter-latin-600-normal.woff2?inline'

/** The card's policy lets it fetch nothing, so the typeface travels in its script. */
export function addFonts(): void {
  for (const [weight, dataUrl] of Object.entries({ 400: regular, 500: medium, 600: semibold })) {
    const bytes = Uint8Array.fromBase64(dataUrl.slice(dataUrl.indexOf(',') + 1))
    document.fonts.add(new FontFace('Inter', bytes, { weight }))
  }
}
