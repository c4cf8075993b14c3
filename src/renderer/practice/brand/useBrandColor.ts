import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { DEFAULT_BRAND_COLOR, hexFromField, readableWithWhite } from '#shared/practice/brand.ts'

export type BrandColor = ReturnType<typeof useBrandColor>

/** The practice's colour, which saves itself. A colour on which white text is hard to read is never saved. */
export function useBrandColor(stored: string | null, onSaved: (color: string) => void) {
  const saved = useSaved()
  const saver = useSaver<string>({
    name: 'Brand color',
    key: 'practice color',
    saved: stored?.toUpperCase() ?? DEFAULT_BRAND_COLOR,
    delayMs: 600,
    failure: 'The colour couldn’t be saved. Try again.',
    codes: { UNKNOWN: 'The colour may not have been saved. Try again.' },
    save: async (color) => {
      const answer = await window.kivo.settings.setBrandColor(color)
      if (answer.ok) {
        onSaved(color)
        saved()
      }
      return answer
    },
  })
  // As typed: the saver only holds whole colours that can be saved.
  const [typed, setTyped] = useState<string | null>(null)
  const typedColor = typed === null ? null : hexFromField(typed)
  const readable = !typedColor || readableWithWhite(typedColor)

  return {
    shown: saver.value,
    digits: typed ?? saver.value.slice(1),
    readable,
    status: saver.status,
    error: saver.failure?.text ?? null,
    pick: (color: string) => {
      setTyped(null)
      saver.change(color)
      void saver.flush()
    },
    type: (text: string) => {
      const digits = text
        .replace(/[^\da-f]/gi, '')
        .slice(0, 6)
        .toUpperCase()
      setTyped(digits)
      const color = hexFromField(digits)
      if (color && readableWithWhite(color)) saver.change(color)
      // More digits follow those of a colour that hasn't gone out yet.
      else if (saver.status === 'waiting') saver.discard()
    },
  }
}
