/*
 * Draws the AI icon with a gradient that is defined in an SVG of no size beside it and handed over
 * as a CSS variable.
 */
import './aiGlyph.css'
import { useId, type CSSProperties } from 'react'

import { AiIcon } from '#ui/icons/icons.ts'

/** The AI icon in the AI's colours. */
export function AiGlyph({ size = 16 }: { size?: number }) {
  // The reference looks through the whole page, so each glyph needs its own id. Characters such as
  // colons are dropped to keep it plain.
  const id = `kivo-ai-grad-${useId().replace(/[^\w-]/g, '')}`
  const stroke = { '--kivo-spine-ai-stroke': `url(#${id})` } as CSSProperties
  return (
    <span className="kivo-ai-glyph" style={stroke} aria-hidden>
      <svg width={0} height={0} focusable={false}>
        <linearGradient id={id} gradientUnits="userSpaceOnUse" x1={0} y1={0} x2={24} y2={24}>
          <stop offset={0} stopColor="var(--kivo-spine-ai-from)" />
          <stop offset={1} stopColor="var(--kivo-spine-ai-to)" />
        </linearGradient>
      </svg>
      <AiIcon size={size} />
    </span>
  )
}
