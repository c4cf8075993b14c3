import './spine.css'
import { SectionMarker } from './SectionMarker.tsx'

/** The row that heads a day's rows. */
export function SpineDay({ label }: { label: string }) {
  return (
    <div className="kivo-spine-day" role="listitem" aria-label={label}>
      <SectionMarker>{label}</SectionMarker>
    </div>
  )
}
