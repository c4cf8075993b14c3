/** People press what they saw there: from the look to the press it takes about so long. */
export const AIM_MS = 500
/** What moves so soon after a press or a key is its effect, and expected. */
const EFFECT_MS = 100
/** A search, or another tab, may take so long to show what it was asked for. */
const RESULT_MS = 2000
const LOOK_AFTER_MS = 100
/** A turn of the wheel, or a pull at the scrollbar, moves the page for about so long. */
const SCROLL_MS = 300
/** More than a hand moves in the last step before a press. */
const JUMP_PX = 30
/** Less than whoever changes their mind moves off a control. */
const SLIP_PX = 5

const ROWS = 'li, tr, article, nav button, [role="listitem"], [role="row"], .kivo-row'
const CONTROLS = 'a[href], button, label, input, [role="button"]'
const OPENED_ITEM = '.kivo-listdetail__detail'

/** What stood where on the page, the inner elements last. */
type Layout = Map<HTMLElement, DOMRect>

/**
 * Calls and texts arrive while the pointer is on its way, and push the other rows down. A press within half a second after
 * rows have moved therefore goes to the row that was there before. If that one has left its list, nothing is pressed.
 */
export function steadyPresses(): void {
  let layouts: { at: number; seen: Layout }[] = []
  let changedAt: number | null = null
  let inputAt = -Infinity
  /** Until then, the next rows to change are what a key or a button outside the rows has asked for. */
  let awaitsResultUntil = -Infinity
  /** The opened item, if the last press or key was in it. What that changes in the list beside it is a surprise. */
  let openedItem: Element | null = null
  let openedSince = -Infinity
  /** What was pressed last, unless that was in a row: where, and what it may have hidden from the pointer. */
  let last: { on: Element; x: number; y: number; hidden: string } | null = null
  let wheelAt = -Infinity
  /** What the button went down on: for a scrollbar, the area that it scrolls. */
  let pressedOn: EventTarget | null = null
  let pointedRow: Element | null = null
  let isJump = false
  let point = { x: 0, y: 0 }
  /** The control in a row on which the button went down, and where. */
  let held: { control: HTMLElement; x: number; y: number } | null = null
  /** Where the press under way goes instead, if it does. */
  let redirected: { to: HTMLElement | null } | null = null

  /** Drops what is older than any press may ask for. */
  function forget(): void {
    const before = performance.now() - AIM_MS
    const newest = layouts.findLastIndex(({ at }) => at <= before)
    layouts = layouts.slice(Math.max(0, newest))
  }

  function look(): void {
    const at = changedAt ?? 0
    const isResult = at < awaitsResultUntil
    const isEffect = isResult || (at >= inputAt && at < inputAt + EFFECT_MS)
    changedAt = null
    const seen: Layout = new Map()
    const main = document.querySelector('main')
    if (main) addVisible(main, seen)
    if (isResult && !hasSameRows(layouts.at(-1)?.seen, seen)) awaitsResultUntil = -Infinity
    if (isEffect && openedItem) openedSince = performance.now()
    layouts = [...(isEffect && !openedItem ? [] : layouts), { at: performance.now(), seen }]
    setTimeout(forget, AIM_MS)
  }

  function lookSoon(): void {
    if (changedAt !== null) return
    changedAt = performance.now()
    setTimeout(look, LOOK_AFTER_MS)
  }

  function scrolled({ target }: Event): void {
    if (target === pressedOn) wheelAt = performance.now()
    // Whoever scrolls expects the rows to move. Lists also scroll by themselves, when something arrives.
    if (target instanceof Node && performance.now() - Math.max(inputAt, wheelAt) < SCROLL_MS)
      for (const { seen } of layouts)
        for (const element of seen.keys()) if (target.contains(element)) seen.delete(element)
    lookSoon()
  }

  function pointed({ target }: PointerEvent): void {
    const row = target instanceof Element ? target.closest(ROWS) : null
    if (row !== pointedRow) lookSoon()
    pointedRow = row
  }

  function moved(event: PointerEvent): void {
    const { clientX: x, clientY: y } = event
    if (event.buttons === 0) pressedOn = null
    isJump = event.getCoalescedEvents().length < 2 && Math.hypot(x - point.x, y - point.y) > JUMP_PX
    point = { x, y }
  }

  function pressed(event: PointerEvent): void {
    const { target, clientX, clientY } = event
    pressedOn = target
    // A program that presses for somebody, as voice control does, knows where the rows are now.
    const isAimed = event.button === 0 && !isJump
    const on = target instanceof Element ? target : document.documentElement
    const now = performance.now()
    const known = openedItem?.contains(on) ? layouts.filter(({ at }) => at >= openedSince) : layouts
    const before = (known.findLast(({ at }) => at <= now - AIM_MS) ?? known[0])?.seen
    redirected = isAimed && before ? redirect(before, on, clientX, clientY) : null
    if (isRepeat(on, clientX, clientY)) redirected = { to: null }
    const control = on.closest<HTMLElement>(`main :is(${ROWS}) :is(${CONTROLS})`)
    held = control && !redirected ? { control, x: clientX, y: clientY } : null
    const hidden = on.closest('main') ? `main :is(${ROWS})` : 'main'
    last = on.closest(ROWS) ? null : { on: on.closest(CONTROLS) ?? on, x: clientX, y: clientY, hidden }
    noteInput(on)
    if (last) awaitsResultUntil = now + RESULT_MS
    if (redirected) stop(event)
  }

  function noteInput(on: Element): void {
    inputAt = performance.now()
    openedItem = on.closest(OPENED_ITEM)
  }

  /** Pressed once more, although it has just gone: a search result by a double click, or "Try again". */
  function isRepeat(on: Element, x: number, y: number): boolean {
    const changed = changedAt ?? layouts.at(-1)?.at ?? 0
    if (!last || last.on.checkVisibility() || performance.now() - changed > AIM_MS) return false
    return on.closest(last.hidden) !== null && Math.hypot(last.x - x, last.y - y) < SLIP_PX
  }

  function clicked(event: MouseEvent): void {
    if (!event.isTrusted) return
    const to = redirected ? redirected.to : slippedFrom(event)
    const goesElsewhere = redirected !== null || to !== null
    redirected = held = null
    if (!goesElsewhere) return
    stop(event)
    console.debug('The rows had moved under this press.', to ? 'It goes to' : 'It is dropped.', to ?? '')
    to?.closest<HTMLElement>(CONTROLS)?.focus({ preventScroll: true })
    to?.click()
  }

  /** When the rows move while the button is down, the browser clicks only what holds them all. */
  function slippedFrom({ target, clientX, clientY }: MouseEvent): HTMLElement | null {
    if (!held || !(target instanceof Element)) return null
    const { control, x, y } = held
    const isOutside = target !== control && target.contains(control)
    return isOutside && Math.hypot(clientX - x, clientY - y) < SLIP_PX ? control : null
  }

  function typed({ target }: KeyboardEvent): void {
    noteInput(target instanceof Element ? target : document.documentElement)
    awaitsResultUntil = inputAt + RESULT_MS
    redirected = held = null
  }

  new MutationObserver(lookSoon).observe(document, { subtree: true, childList: true })
  new PerformanceObserver(lookSoon).observe({ type: 'layout-shift' })
  window.addEventListener('scroll', scrolled, { capture: true, passive: true })
  for (const name of ['wheel', 'touchmove'])
    window.addEventListener(name, () => void (wheelAt = performance.now()), { capture: true, passive: true })
  window.addEventListener('pointerover', pointed, { capture: true, passive: true })
  window.addEventListener('pointermove', moved, { capture: true, passive: true })
  window.addEventListener('pointerdown', pressed, true)
  for (const name of ['mousedown', 'pointerup', 'mouseup'])
    window.addEventListener(name, (event) => redirected && stop(event), true)
  window.addEventListener('click', clicked, true)
  window.addEventListener('keydown', typed, true)
}

function addVisible(area: Element, seen: Layout): void {
  for (const child of area.children) {
    if (!(child instanceof HTMLElement)) continue
    const rect = child.getBoundingClientRect()
    if (rect.height > 0 && (rect.bottom < 0 || rect.top > innerHeight)) continue
    // Some controls only show in the row that is pointed at.
    if (child.matches('.kivo-spine-extra') && getComputedStyle(child).clipPath !== 'none') continue
    seen.set(child, rect)
    addVisible(child, seen)
  }
}

function hasSameRows(before: Layout | undefined, after: Layout): boolean {
  const rowsOf = (layout: Layout) => [...layout.keys()].filter((element) => element.matches(ROWS))
  const rows = rowsOf(after)
  return before !== undefined && rows.length === rowsOf(before).length && rows.every((row) => before.has(row))
}

/** Null when the press goes where it should. */
function redirect(before: Layout, target: Element, x: number, y: number): { to: HTMLElement | null } | null {
  const there = [...before].flatMap(([element, rect]) => (holds(rect, x, y) ? [element] : []))
  const row = there.findLast((element) => element.matches(ROWS))
  // Only another row takes a press by surprise: a dialog over the list, or a page's own button, is meant.
  if (row?.contains(target) || !target.closest(`main :is(${ROWS})`)) return null
  // Rows have taken the place of what stood above them, such as a note with a button.
  if (!row)
    return there.findLast((element) => element.matches(CONTROLS))?.checkVisibility() === false ? { to: null } : null
  const pressed = target.closest<HTMLElement>(CONTROLS) ?? target.closest<HTMLElement>(':not(svg, svg *)')
  const place = pressed && before.get(pressed)
  if (place && holds(place, x, y)) return null
  // Of a page that was left, the whole list is gone.
  if (!row.isConnected) return row.parentElement ? null : { to: null }
  // Whoever has marked a row done waits for the next one to take its place.
  if (row.matches('[data-phase]:not([data-phase="rest"])') || holds(row.getBoundingClientRect(), x, y)) return null
  return { to: there.findLast((element) => row.contains(element)) ?? row }
}

const holds = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom

function stop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
