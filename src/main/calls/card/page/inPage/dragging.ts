/** The window has no title bar: its name and its empty surface move it. */
export function dragByCard(): void {
  let grip: { x: number; y: number } | null = null

  addEventListener('pointerdown', ({ target, button, pointerId, screenX, screenY }) => {
    if (button !== 0 || !(target instanceof Element) || !target.matches('#card, #head, #party, #party *')) return
    target.setPointerCapture(pointerId)
    grip = { x: screenX - window.screenX, y: screenY - window.screenY }
  })
  addEventListener('pointermove', ({ screenX, screenY }) => {
    if (grip) moveTo(screenX - grip.x, screenY - grip.y)
  })
  addEventListener('lostpointercapture', () => (grip = null))
}
