/*
 * Shows each design as a button with a small picture, for picking at once or for selecting first.
 */
import './designList.css'
import { ForeignHtmlFrame } from '#renderer/newsletters/ForeignHtmlFrame.tsx'
import type { NewsletterDesign } from '#shared/newsletters/newsletters.ts'

interface DesignListProps {
  designs: readonly NewsletterDesign[]
  selected?: string | undefined
  onPick: (designId: string) => void
  /**
   * Given only where a pick selects. Without it, aria-pressed is left off, so the buttons aren't
   * announced as toggles. A double click has already called onPick for its single clicks before
   * this runs.
   */
  onStart?: (design: NewsletterDesign) => void
}

export const DesignList = ({ designs, selected, onPick, onStart }: DesignListProps) => (
  <ul className="kivo-design-list" aria-label="Designs">
    {designs.map((design) => (
      <li key={design.design_id}>
        <button
          type="button"
          aria-label={design.name}
          aria-pressed={onStart && design.design_id === selected}
          onClick={() => onPick(design.design_id)}
          onDoubleClick={() => onStart?.(design)}
        >
          <span className="kivo-design-list__picture" aria-hidden inert>
            <ForeignHtmlFrame html={design.thumbnail_html} title={design.name} />
          </span>
          {design.name}
        </button>
      </li>
    ))}
  </ul>
)
