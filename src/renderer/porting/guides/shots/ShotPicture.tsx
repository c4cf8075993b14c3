/*
 * Draws the SHOTS picture of a key as an SVG that screen readers meet as one image, described by
 * its alt text.
 */
import './shotPicture.css'
import type { ShotKey } from '#renderer/porting/guides/guideParts.ts'

import { SHOTS } from './shots.ts'

export function ShotPicture({ shot }: { shot: ShotKey }) {
  const { Picture, alt } = SHOTS[shot]
  return (
    <svg className="kivo-shot-picture" viewBox="0 0 640 400" role="img" aria-label={alt}>
      <Picture />
    </svg>
  )
}
