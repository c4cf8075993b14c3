/*
 * Edits one number through a slider and a number box that show the same value. While the slider
 * moves, its position is held in local state and the box follows it; the caller hears of it on
 * release. Typing in the box reaches the caller directly, but an emptied box is ignored.
 */
import { InputNumber, Slider } from 'antd'
import { useState } from 'react'

import { Labelled } from '#ui/Field.tsx'

import { ResetButton } from './PanelFields.tsx'

interface SliderFieldProps {
  label: string
  hint?: string
  /** In pixels. */
  value: number
  range: readonly [min: number, max: number]
  step?: number
  onChange: (value: number) => void
  /**
   * False leaves out the reset button.
   */
  onReset: (() => void) | false
}

/** A size. Dragging the slider is one change, made at its end. */
export function SliderField({ label, hint, value, range: [min, max], step = 1, onChange, onReset }: SliderFieldProps) {
  // Null means that no drag is under way. A dragged 0 still counts, because ?? lets it through.
  const [dragged, setDragged] = useState<number | null>(null)
  return (
    <Labelled label={label} hint={hint} action={onReset && <ResetButton label={label} onClick={onReset} />}>
      <div className="kivo-panel__size">
        <Slider
          min={min}
          max={max}
          step={step}
          ariaLabelForHandle={label}
          tooltip={{ formatter: (size) => `${size} px` }}
          value={dragged ?? value}
          onChange={setDragged}
          onChangeComplete={(size) => {
            // Left set, it would go on hiding the caller's value from both controls.
            setDragged(null)
            onChange(size)
          }}
        />
        <InputNumber<number>
          size="small"
          className="kivo-panel__number"
          aria-label={`${label} in pixels`}
          min={min}
          max={max}
          precision={0}
          controls={false}
          suffix="px"
          value={dragged ?? value}
          onChange={(size) => size !== null && onChange(size)}
        />
      </div>
    </Labelled>
  )
}
