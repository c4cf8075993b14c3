import { ActionButton } from '#ui/ActionButton.tsx'
import { SidebarIcon } from '#ui/icons/icons.ts'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'

import { Outline } from './Outline.tsx'
import type { PaletteProps } from './paletteProps.ts'
import { PaletteTiles } from './PaletteTiles.tsx'

const TABS = [
  { value: 'add', label: 'Add' },
  { value: 'outline', label: 'Outline' },
] as const

/** The question types to add, and the outline of the form. */
export function Palette({ tab, onTab, onHide, ...props }: PaletteProps) {
  return (
    <div className="kivo-builder__palette">
      <div className="kivo-builder__palette-top">
        <SegmentedControl aria-label="Left panel" block options={TABS} value={tab} onChange={onTab} />
        {onHide && (
          <ActionButton look="icon" aria-label="Hide questions" title="Hide questions" onClick={onHide}>
            <SidebarIcon size={18} />
          </ActionButton>
        )}
      </div>
      {/* A panel that can’t be hidden has a heading, which says the same. */}
      {tab === 'add' ? <PaletteTiles {...props} hasTip={!!onHide} /> : <Outline {...props} />}
    </div>
  )
}
