/*
 * Shows an icon button that calls `onHide`, with a label for screen readers because the icon has
 * no text.
 */
import { ActionButton } from '#ui/ActionButton.tsx'
import { PanelRightIcon } from '#ui/icons/icons.ts'

/** Only where the panel can be hidden. */
export function HideSettings({ onHide }: { onHide: (() => void) | undefined }) {
  if (!onHide) return null
  return (
    <ActionButton look="icon" aria-label="Hide settings" title="Hide settings" onClick={onHide}>
      <PanelRightIcon size={16} />
    </ActionButton>
  )
}
