/*
 * Draws placeholder rows inside a busy status region.
 */
import './skeleton.css'

/**
 * Bar widths in pixels, reused in turn: row 5 gets 150 and 220 again. The width is also the bar's
 * React key, so the widths within a pair must differ.
 */
const WIDTHS = [
  [150, 220],
  [120, 180],
  [170, 240],
  [110, 200],
  [140, 160],
] as const

export function SkeletonList({ rows = 6, label = 'Loading' }: { rows?: number; label?: string }) {
  return (
    <div className="kivo-skeleton" role="status" aria-label={label} aria-busy>
      {Array.from({ length: rows }, (_, row) => (
        <div key={row} className="kivo-skeleton-row">
          <span className="kivo-skeleton-dot" />
          <span className="kivo-skeleton-bars">
            {WIDTHS[row % WIDTHS.length]?.map((width) => (
              <span key={width} className="kivo-skeleton-bar" style={{ width }} />
            ))}
          </span>
        </div>
      ))}
    </div>
  )
}
