// How carriers count a text: the 7-bit GSM alphabet where it suffices, else UTF-16.
import { plural } from '#shared/values/words.ts'

const GSM_BASIC = new Set(
  '@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !"#¤%&\'()*+,-./0123456789:;<=>?' +
    '¡ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÑÜ§¿abcdefghijklmnopqrstuvwxyzäöñüà',
)
/** Each of these takes two septets. */
const GSM_EXTENSION = new Set('\f^{}\\[~]|€')

export function segmentInfo(text: string): { chars: number; segments: number; unicode: boolean } {
  const characters = Array.from(text)
  const unicode = characters.some((one) => !GSM_BASIC.has(one) && !GSM_EXTENSION.has(one))
  const units = unicode ? text.length : characters.length + characters.filter((one) => GSM_EXTENSION.has(one)).length
  const [single, joined] = unicode ? [70, 67] : [160, 153]
  return {
    chars: characters.length,
    segments: units <= single ? Math.min(units, 1) : Math.ceil(units / joined),
    unicode,
  }
}

/** "172 characters · 2 segments"; empty for an empty text. */
export function segmentText(body: string): string {
  const { chars, segments } = segmentInfo(body)
  return chars === 0 ? '' : `${plural(chars, 'character')} · ${plural(segments, 'segment')}`
}
