/*
 * Sets the AI glyph before any content, such as a label, within one span.
 */
import './aiMark.css'
import type { ReactNode } from 'react'

import { AiGlyph } from './AiGlyph.tsx'

export function AiMark({ children, size = 16 }: { children: ReactNode; size?: number }) {
  return (
    <span className="kivo-ai-mark">
      <AiGlyph size={size} />
      {children}
    </span>
  )
}
