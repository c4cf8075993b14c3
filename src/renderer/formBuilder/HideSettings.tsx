import { PanelRightIcon } from '#ui/icons/icons.ts'

/** Only where the panel can be hidden. */
export function HideSettings({ onHide }: { onHide: (() => void) | undefined }) {
  if (!onHide) return null
  return (
    <button type="button" className="kivo-btn-icon" aria-label="Hide settings" title="Hide settings" onClick={onHide}>
      <PanelRightIcon size={16} />
    </button>
  )
}
