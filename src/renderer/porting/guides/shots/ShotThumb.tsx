/*
 * Shows one small picture of a guide item and, on a click, a viewer with all of the item's shots.
 * The state `at` is both the open flag and the position in the viewer.
 */
import './shotThumb.css'
import { useState } from 'react'

import type { GuideItem } from '#renderer/porting/guides/guideParts.ts'

import { ShotPicture } from './ShotPicture.tsx'
import { ShotViewer } from './ShotViewer.tsx'

export interface ShotThumbProps {
  item: GuideItem
  /**
   * Leaves out the label over the picture; the button that enlarges it stays.
   */
  large?: boolean
}

/** The item's picture, which opens all of its pictures enlarged. */
export function ShotThumb({ item, large = false }: ShotThumbProps) {
  // Null means closed. Index 0 is an open viewer, hence the comparison with null further down.
  const [at, setAt] = useState<number | null>(null)
  const { title, shots = [], shotLabel = 'Enlarge' } = item
  // An item may name its own thumbnail; otherwise its first shot stands in.
  const shown = item.thumb ?? shots[0]
  if (!shown) return null
  return (
    <>
      <div className="kivo-shot-thumb" data-large={large}>
        <ShotPicture shot={shown} />
        {!large && (
          <span className="kivo-shot-thumb__label" aria-hidden>
            {shotLabel}
          </span>
        )}
        <button
          type="button"
          className="kivo-shot-thumb__button"
          aria-label={`Enlarge the picture: ${title}`}
          onClick={() => setAt(0)}
        />
      </div>
      {at !== null && <ShotViewer shots={shots} title={title} at={at} onAt={setAt} onClose={() => setAt(null)} />}
    </>
  )
}
