/*
 * Makes a drawing pad that works by pointer and by arrow keys. Both inputs move one shared pen
 * position, and strokeTo draws from there to the next point and marks the drawing as unsaved. When
 * the pointer lifts, a key is released or the focus goes, finishStroke hands over the whole
 * picture once. The caller gets the canvas and a function that wipes it.
 */
import { h, type Attributes } from '#renderer/formspec/page/dom.ts'

const [WIDTH, HEIGHT] = [600, 200]
const ARROW_STEP = 20
const ARROWS = new Map<string, Point>([
  ['ArrowLeft', [-1, 0]],
  ['ArrowRight', [1, 0]],
  ['ArrowUp', [0, -1]],
  ['ArrowDown', [0, 1]],
])

type Point = [x: number, y: number]

interface PadOptions {
  attributes: Attributes
  color: string
  width: number
  /** The data URL of an earlier drawing, or the empty string. */
  drawing: string
  /**
   * Runs at each press and each arrow key, before any ink is drawn, so it must bear being called
   * repeatedly.
   */
  onStart: () => void
  /** After each stroke, with the whole drawing as a PNG data URL. */
  onDrawn: (drawing: string) => void
}

const within = (value: number, limit: number) => Math.min(Math.max(value, 0), limit)

export function createCanvas({ attributes, color, width, drawing, onStart, onDrawn }: PadOptions) {
  const canvas = h('canvas', { ...attributes, width: WIDTH, height: HEIGHT, tabindex: 0, role: 'application' })
  const ink = canvas.getContext('2d')
  const earlier = h('img')
  let pen: Point = [WIDTH / 4, HEIGHT / 2]
  let pressedPointer: number | null = null
  let unsaved = false

  if (drawing.startsWith('data:image/png;base64,')) {
    // The image loads later, so the old drawing is painted only once it is ready.
    earlier.addEventListener('load', () => ink?.drawImage(earlier, 0, 0))
    earlier.src = drawing
  }

  function pointOf({ clientX, clientY }: PointerEvent): Point {
    const shown = canvas.getBoundingClientRect()
    // The canvas may be shown at another size than its 600 by 200 grid. Shown 300 wide, a pointer
    // 150 from its left edge lands at 150 * 600 / 300 = 300.
    return [((clientX - shown.left) * WIDTH) / shown.width, ((clientY - shown.top) * HEIGHT) / shown.height]
  }

  function strokeTo(point: Point) {
    // A step that goes nowhere leaves the drawing unmarked, so a press without movement, or an
    // arrow key at the edge, reports nothing.
    if (!ink || (point[0] === pen[0] && point[1] === pen[1])) return
    Object.assign(ink, { strokeStyle: color, lineWidth: width, lineCap: 'round', lineJoin: 'round' })
    ink.beginPath()
    ink.moveTo(...pen)
    ink.lineTo(...point)
    ink.stroke()
    pen = point
    unsaved = true
  }

  function finishStroke() {
    pressedPointer = null
    // Several events can end the same stroke, such as "pointerup" and then "pointerleave". The
    // flag lets only the first of them report it.
    if (unsaved) onDrawn(canvas.toDataURL('image/png'))
    unsaved = false
  }

  canvas.addEventListener('pointerdown', (event) => {
    event.preventDefault()
    // Capture keeps the moves coming to the canvas while the pointer is outside it.
    canvas.setPointerCapture(event.pointerId)
    pressedPointer = event.pointerId
    pen = pointOf(event)
    onStart()
  })
  canvas.addEventListener('pointermove', (event) => {
    if (event.pointerId === pressedPointer) strokeTo(pointOf(event))
  })
  // Without this, someone who can't use a pointer could never send a form that needs a drawn signature.
  canvas.addEventListener('keydown', (event) => {
    const arrow = ARROWS.get(event.key)
    if (!arrow) return
    event.preventDefault()
    onStart()
    // The pen stops at the edge: from x = 590, ArrowRight aims for 610 and gets 600. Holding a key
    // draws many steps, which are reported together at "keyup".
    strokeTo([within(pen[0] + arrow[0] * ARROW_STEP, WIDTH), within(pen[1] + arrow[1] * ARROW_STEP, HEIGHT)])
  })
  for (const type of ['pointerup', 'pointercancel', 'pointerleave', 'keyup', 'blur'])
    canvas.addEventListener(type, finishStroke)

  return { canvas, clear: () => ink?.clearRect(0, 0, WIDTH, HEIGHT) }
}
