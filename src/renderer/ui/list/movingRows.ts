/** Nobody sees in less time that another row stands there now. */
export const SETTLE_MS = 300
/** More than a hand moves the pointer in its last step before a press. */
const JUMP_PX = 30

const ROW = ':is(li, tr, nav button, [role="listitem"], [role="row"], .kivo-row)'
/** What only groups the rows of a long list. */
const BLOCK = '.kivo-row-blocks'
const CONTROLS = 'a[href], button, label, input, [role="button"], [role="option"]'

const isFresh = (time: number) => performance.now() - time < SETTLE_MS
const listOf = (parent: Element | null) => (parent?.matches(BLOCK) ? parent.parentElement : parent)

/**
 * Calls and texts arrive while the pointer is on its way, and push the other rows down. A row therefore ignores the mouse
 * just after its list has changed. So does what a double click has uncovered by its first half.
 */
export function ignorePressesOnMovingRows(): void {
  const changedAt = new WeakMap<Element, number>()
  let scrolledAt = -Infinity
  /** Programs that press for somebody, such as voice control, know where the rows are. They let the pointer jump. */
  let isHand = false
  let pointer = { x: 0, y: 0 }
  let pressed: Element | null = null
  let isIgnored = false

  function noteChanges(changes: MutationRecord[]): void {
    // Long lists draw their rows as they are scrolled.
    if (isFresh(scrolledAt)) return
    for (const { target, addedNodes, removedNodes } of changes) {
      const list = target instanceof Element && listOf(target)
      // A row that was marked done had folded away before.
      const isRow = (node: Node) =>
        node instanceof Element && node.matches(`:is(${ROW}, ${BLOCK}):not([aria-hidden="true"])`)
      if (list && [...addedNodes, ...removedNodes].some(isRow)) changedAt.set(list, performance.now())
    }
  }

  function isMoving(target: Element): boolean {
    const row = target.closest(`main ${ROW}`)
    const list = listOf(row?.parentElement ?? null)
    if (!list) return false
    return isFresh(changedAt.get(list) ?? -Infinity) || isMoving(list)
  }

  function moved({ clientX: x, clientY: y }: PointerEvent): void {
    const distance = Math.hypot(x - pointer.x, y - pointer.y)
    if (distance > 0) isHand = distance <= JUMP_PX
    pointer = { x, y }
  }

  function ignore(event: MouseEvent): void {
    const { type, target, detail } = event
    if (type === 'mousedown' && target instanceof Element) {
      isIgnored = (detail > 1 && pressed?.checkVisibility() === false) || (isHand && isMoving(target))
      pressed = target.closest(CONTROLS) ?? target
    }
    // Keys, and programs that press without a pointer, click zero times.
    if (!isIgnored || detail === 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  new MutationObserver(noteChanges).observe(document, { subtree: true, childList: true })
  window.addEventListener('scroll', () => void (scrolledAt = performance.now()), { capture: true, passive: true })
  window.addEventListener('pointermove', moved, { capture: true, passive: true })
  for (const type of ['mousedown', 'mouseup', 'click'] as const) window.addEventListener(type, ignore, true)
}
