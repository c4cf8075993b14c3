import { Dropdown, Input, Popover, Select } from 'antd'
import { useEffect, useState } from 'react'

const PAUSE_MS = 100
const LATEST_MS = 2000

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
    if (next === CONTROLS.length) return
    // Not while the first page is still being drawn.
    const whenIdle = () => window.requestIdleCallback(() => setNext(next + 1), { timeout: LATEST_MS })
    const timer = window.setTimeout(whenIdle, PAUSE_MS)
    return () => window.clearTimeout(timer)
  }, [next])
  return <div hidden>{CONTROLS[next]}</div>
}
