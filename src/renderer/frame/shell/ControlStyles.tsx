import { Dropdown, Input, Popover, Select } from 'antd'
import { useEffect, useState } from 'react'

const PAUSE_MS = 100

const CONTROLS = [
  <Input key="input" type="search" variant="filled" />,
  <Select key="select" size="small" variant="borderless" />,
  <Dropdown key="dropdown" menu={{ items: [] }}>
    <button type="button" />
  </Dropdown>,
  <Popover key="popover">
    <button type="button" />
  </Popover>,
]

/**
 * The framework adds a control's styles to the document when the first such control is drawn, and that holds up the page
 * it belongs to. These are drawn ahead, one by one and out of sight.
 */
export function ControlStyles() {
  const [next, setNext] = useState(0)
  useEffect(() => {
    const timer = next < CONTROLS.length ? window.setTimeout(() => setNext(next + 1), PAUSE_MS) : undefined
    return () => window.clearTimeout(timer)
  }, [next])
  return <div hidden>{CONTROLS[next]}</div>
}
