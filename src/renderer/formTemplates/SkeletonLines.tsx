/*
 * Draws four placeholder lines of fixed, uneven widths, hidden from screen readers, without
 * needing any data.
 */
import './skeletonLines.css'

const WIDTHS = [180, 140, 180, 110]

/** A decorative picture of a form. */
export function SkeletonLines() {
  return (
    <span className="kivo-skeleton-lines" aria-hidden>
      {WIDTHS.map((width, line) => (
        <span key={line} className="kivo-skeleton-lines__line" style={{ width }} />
      ))}
    </span>
  )
}
