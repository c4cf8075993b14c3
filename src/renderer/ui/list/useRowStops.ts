import { useLayoutEffect, useRef, type KeyboardEvent, type RefObject } from 'react'

const CONTROLS = 'button, input, a[href], [role="button"]'
const TEXT_FIELDS = 'textarea, [role="combobox"], input:not([type="checkbox"], [type="radio"])'

/** A row may itself be a button. */
const controlsOf = (row: Element) =>
  row.matches(CONTROLS) && row instanceof HTMLElement ? [row] : [...row.querySelectorAll<HTMLElement>(CONTROLS)]

/**
 * Makes a list one stop for the Tab key, so that what follows stays within reach however long the list is. The stop is
 * the row that last had the focus, or else the chosen one. The arrow keys move the focus from row to row.
 */
export function useRowStops(list: RefObject<HTMLElement | null>, rowSelector: string) {
  const focused = useRef<Element | null>(null)
  const stop = useRef<Element | null>(null)

  useLayoutEffect(() => {
    if (!list.current) return
    const controls = list.current.querySelectorAll<HTMLElement>(
      `:is(${rowSelector}) :is(${CONTROLS}), :is(${rowSelector}):is(${CONTROLS})`,
    )
    const chosen = list.current.querySelector('[aria-current="true"], [aria-pressed="true"]')
    stop.current =
      (list.current.contains(focused.current) && focused.current) ||
      (chosen ?? controls[0])?.closest(rowSelector) ||
      null
    for (const control of controls) setStop(control, stop.current?.contains(control) === true)
  })

  return {
    onFocus({ target }: { target: Element }): void {
      const row = target.closest(rowSelector)
      if (!row || !list.current?.contains(row)) return
      focused.current = row
      if (row === stop.current) return
      for (const control of stop.current ? controlsOf(stop.current) : []) setStop(control, false)
      for (const control of controlsOf(row)) setStop(control, true)
      stop.current = row
    },
    onKeyDown(event: KeyboardEvent): void {
      const { key, target } = event
      if ((key !== 'ArrowDown' && key !== 'ArrowUp') || event.defaultPrevented) return
      if (!(target instanceof Element) || target.matches(TEXT_FIELDS)) return
      const rows = [...(list.current?.querySelectorAll(rowSelector) ?? [])]
      // A menu that a row has opened isn't part of the row.
      const at = rows.findIndex((row) => row.contains(target))
      if (at < 0) return
      event.preventDefault()
      const others = key === 'ArrowDown' ? rows.slice(at + 1) : rows.slice(0, at).toReversed()
      for (const row of others) {
        const control = controlsOf(row).find((one) => !one.matches(':disabled'))
        if (!control) continue
        control.focus({ preventScroll: true })
        return row.scrollIntoView({ block: 'nearest' })
      }
    },
  }
}

function setStop(control: HTMLElement, isStop: boolean): void {
  const tabIndex = isStop ? 0 : -1
  // On the focused control, even an unchanged value makes the browser lay out the page at once.
  if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex
}
