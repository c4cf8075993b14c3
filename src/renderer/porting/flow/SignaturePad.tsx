/*
 * Lets someone draw a signature on a canvas and hands the strokes to the caller in normalized
 * form. Pointer events add points to a ref, which doesn't render, and each change redraws the
 * whole canvas from it. State holds only what the markup and the handlers need: which pointer is
 * drawing and whether the pad is empty. `onChange` is called when a stroke ends or the pad is
 * cleared, not while the pen moves.
 */
import './signaturePad.css'
import { useEffect, useEffectEvent, useRef, useState, type PointerEvent } from 'react'

import type { SignatureStroke } from '#shared/lines/porting.ts'
import { EraserIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { resolveScheme } from '#ui/theme/appearance.ts'
import { useAppearance } from '#ui/theme/useAppearance.ts'
import { useSystemDark } from '#ui/theme/useSystemDark.ts'

import { normalizeStrokes, SIGNATURE_ASPECT, type PadPoint } from './signature.ts'

const PEN_WIDTH = 2.2
const PEN_COLOR = '#1f2a5a'
/**
 * Long enough for a tap to become a line; the round caps turn it into a dot as wide as the pen.
 */
const DOT_LENGTH = 0.5

export interface SignaturePadProps {
  /** After each stroke, and with an empty list after "Clear". */
  onChange: (strokes: SignatureStroke[]) => void
  /** In the pad's own units. */
  width?: number
  /** Takes the width that it is given, instead of at most `width`. */
  fluid?: boolean
}

export function SignaturePad({ onChange, width = 480, fluid = false }: SignaturePadProps) {
  const height = Math.round(width / SIGNATURE_ASPECT)
  const canvas = useRef<HTMLCanvasElement>(null)
  const strokes = useRef<PadPoint[][]>([])
  const [pressed, setPressed] = useState<number | null>(null)
  const [empty, setEmpty] = useState(true)
  const scheme = resolveScheme(useAppearance(), useSystemDark())

  function draw() {
    const ink = canvas.current?.getContext('2d')
    if (!canvas.current || !ink) return
    const ratio = window.devicePixelRatio || 1
    // Sets the scale outright instead of multiplying it, so repeated draws don't add up.
    // Everything below can then use the pad's own units at any pixel density.
    ink.setTransform(ratio, 0, 0, ratio, 0, 0)
    ink.clearRect(0, 0, width, height)
    // Canvas ink doesn't follow CSS, so the colour is read from the element at each draw.
    const strokeStyle = getComputedStyle(canvas.current).color || PEN_COLOR
    Object.assign(ink, { strokeStyle, lineWidth: PEN_WIDTH, lineCap: 'round', lineJoin: 'round' })
    for (const [first, ...rest] of strokes.current) {
      if (!first) continue
      ink.beginPath()
      ink.moveTo(first.x, first.y)
      // A tap leaves a dot.
      for (const { x, y } of rest.length > 0 ? rest : [{ x: first.x + DOT_LENGTH, y: first.y }]) ink.lineTo(x, y)
      ink.stroke()
    }
  }

  // An effect event sees the latest `draw` without being a dependency, so the effects below run
  // only for a new size or scheme.
  const redraw = useEffectEvent(draw)
  useEffect(() => {
    if (!canvas.current) return
    const ratio = window.devicePixelRatio || 1
    // Setting a canvas's size wipes it, so the redraw has to follow. At a ratio of 2, a 480-unit
    // pad gets 960 pixels across.
    Object.assign(canvas.current, { width: width * ratio, height: height * ratio })
    redraw()
  }, [width, height])
  // The ink has the colour of the theme's text, which changes a moment after the choice.
  useEffect(() => {
    const frame = requestAnimationFrame(() => redraw())
    return () => cancelAnimationFrame(frame)
  }, [scheme])

  function report() {
    setPressed(null)
    setEmpty(strokes.current.length === 0)
    onChange(normalizeStrokes(strokes.current, width, height))
  }

  // Converts from screen pixels to the pad's units, because the canvas may be shown at another
  // size. On a 480-unit pad shown 240 pixels wide, a pointer 60 pixels from the left lands at x =
  // 120.
  function pointOf({ clientX, clientY, currentTarget }: PointerEvent): PadPoint {
    const shown = currentTarget.getBoundingClientRect()
    return {
      x: ((clientX - shown.left) / shown.width) * width,
      y: ((clientY - shown.top) / shown.height) * height,
    }
  }

  function onPointerDown(event: PointerEvent) {
    // One pointer draws at a time: a second finger is ignored until the first stroke ends, and so
    // are the other mouse buttons.
    if (pressed !== null || event.button !== 0) return
    event.preventDefault()
    // With capture, moves and the release still arrive here after the pointer has left the canvas,
    // so the stroke gets its end.
    event.currentTarget.setPointerCapture(event.pointerId)
    strokes.current.push([pointOf(event)])
    setPressed(event.pointerId)
    setEmpty(false)
    draw()
  }

  function onPointerMove(event: PointerEvent) {
    if (event.pointerId !== pressed) return
    strokes.current.at(-1)?.push(pointOf(event))
    draw()
  }

  function onPointerEnd(event: PointerEvent) {
    if (event.pointerId === pressed) report()
  }

  function clear() {
    strokes.current = []
    draw()
    report()
  }

  return (
    <div className="kivo-signature-pad" style={fluid ? undefined : { maxWidth: width }}>
      <canvas
        ref={canvas}
        role="img"
        aria-label="Signature pad. Draw your signature with the mouse or trackpad."
        onPointerDown={onPointerDown}
        onPointerMove={onPointerMove}
        onPointerUp={onPointerEnd}
        onPointerCancel={onPointerEnd}
      />
      <span className="kivo-signature-pad__line" aria-hidden>
        ×
      </span>
      {empty ? (
        <span className="kivo-signature-pad__hint" aria-hidden>
          Sign here
        </span>
      ) : (
        <LinkButton className="kivo-signature-pad__clear" icon={<EraserIcon size={14} />} onClick={clear}>
          Clear
        </LinkButton>
      )}
    </div>
  )
}
