/**
 * Focuses a field right after the page with it has been drawn. The browser lays out the page before it moves the focus,
 * which in the middle of opening a thread would hold up the page. The first key pressed meanwhile goes to the field too.
 */
export function focusWhenDrawn(focus: () => void): () => void {
  let timer = 0
  const frame = requestAnimationFrame(() => {
    timer = window.setTimeout(focusNow)
  })
  function stop() {
    cancelAnimationFrame(frame)
    window.clearTimeout(timer)
    removeEventListener('keydown', focusNow, true)
  }
  function focusNow() {
    stop()
    focus()
  }
  addEventListener('keydown', focusNow, true)
  return stop
}
