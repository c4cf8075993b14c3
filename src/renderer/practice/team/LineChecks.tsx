/*
 * Draws one checkbox per line and leaves the selection to the parent. Each change hands over a new
 * array: with a ticked, ticking b gives a and b, and then unticking a gives b alone.
 */
import { Checkbox } from 'antd'

import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

interface LineChecksProps {
  lines: readonly LineRecord[]
  value: readonly string[]
  disabled?: boolean
  /**
   * Gets the whole new selection, not just the id that changed.
   */
  onChange: (lineIds: string[]) => void
}

export const LineChecks = ({ lines, value, disabled = false, onChange }: LineChecksProps) => (
  <div className="kivo-team__lines">
    {lines.map(({ id, display_name, telnyx_number }) => (
      <Checkbox
        key={id}
        checked={value.includes(id)}
        disabled={disabled}
        onChange={({ target }) => onChange(target.checked ? [...value, id] : value.filter((one) => one !== id))}
      >
        {display_name} {telnyx_number && <span className="kivo-text-quiet">{formatPhone(telnyx_number)}</span>}
      </Checkbox>
    ))}
  </div>
)
