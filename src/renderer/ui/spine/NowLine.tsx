/*
 * Shows a time and its label as a list item, so it belongs inside an element with the list role.
 */
import './spine.css'

export function NowLine({ time, label = 'Now' }: { time: string; label?: string }) {
  return (
    <div className="kivo-spine-now" role="listitem" aria-label={`${label}, ${time}`}>
      <span className="kivo-spine-now-time">{time}</span>
      <span />
      <span className="kivo-spine-now-label">{label}</span>
    </div>
  )
}
