/*
 * Draws one segment per form and marks the first ones as done; a total of zero still draws one
 * segment, so the bar never vanishes.
 */
import './sentProgress.css'

/** A packet holds no more forms than this. */
const MAX_SEGMENTS = 50

export function Progress({ done, total, risk = false }: { done: number; total: number; risk?: boolean }) {
  return (
    <span className="kivo-sent-progress" role="img" aria-label={`${done} of ${total} done`} data-risk={risk}>
      {Array.from({ length: Math.min(Math.max(total, 1), MAX_SEGMENTS) }, (_, index) => (
        <span key={index} data-done={index < done} />
      ))}
    </span>
  )
}
