/*
 * Picks one of three drawings and wraps it in a span that carries its box, state classes and
 * accessibility role. The size goes both to the box and to the drawing, which chooses its detail
 * and stroke from it. Unless decorative, the span is a polite status region with the label as
 * text, so a changed label can be announced.
 */
import './ldr.css'
import type { CSSProperties } from 'react'

import { cx } from '#ui/cx.ts'
import { useReducedMotion } from '#ui/theme/useReducedMotion.ts'

import { BambooDrawing } from './BambooDrawing.tsx'
import { traceHeight, type LoaderVariant } from './loaderSizes.ts'
import { TraceDrawing, type TraceState } from './TraceDrawing.tsx'
import { WindDrawing } from './WindDrawing.tsx'

const DEFAULT_LABEL: Record<TraceState, string> = {
  work: 'Loading',
  done: 'Done',
  retry: 'Couldn’t connect. Try again.',
}

const VARIANT_CLASS = { bamboo: 'kivo-ldr--bamboo', trace: 'kivo-ldr--trace', wind: 'kivo-ldr--wind' }
const STATE_CLASS = { work: 'kivo-ldr--work', done: 'kivo-ldr--done', retry: 'kivo-ldr--retry' }

export interface KivoLoaderProps {
  variant?: LoaderVariant
  size?: number
  label?: string
  /** Of the trace only. */
  state?: TraceState
  /** Shows nothing for the first 300 ms, so that short waits stay calm. */
  delay?: boolean
  decorative?: boolean
  /** Starts every motion this far into its cycle. */
  offsetMs?: number
  still?: boolean
  className?: string
  style?: CSSProperties
}

/**
 * Defaults are evaluated from left to right, so variant and state must stand before label, which
 * reads both.
 */
export function KivoLoader({
  variant = 'bamboo',
  size = 20,
  state = 'work',
  label = variant === 'trace' ? DEFAULT_LABEL[state] : 'Loading',
  delay = true,
  decorative = false,
  offsetMs = 0,
  still = false,
  className,
  style,
}: KivoLoaderProps) {
  // The wind is animated from script, so this preference has to reach its drawing as a prop.
  const reduceMotion = useReducedMotion()
  const trace = variant === 'trace'
  // An offset of 500 becomes "-500ms"; zero leaves the property unset.
  const start = offsetMs ? { '--kivo-ldr-t0': `${-offsetMs}ms` } : {}
  // The caller's style is spread last and can replace the width, but the drawing still follows
  // size.
  return (
    <span
      className={cx(
        'kivo-ldr',
        VARIANT_CLASS[variant],
        trace && STATE_CLASS[state],
        delay && 'kivo-ldr--delayed',
        still && 'kivo-ldr--still',
        className,
      )}
      style={{ width: size, height: trace ? traceHeight(size) : size, ...start, ...style } as CSSProperties}
      {...(decorative ? { 'aria-hidden': true } : { role: 'status', 'aria-live': 'polite' as const })}
    >
      {variant === 'bamboo' && <BambooDrawing size={size} />}
      {trace && <TraceDrawing size={size} state={state} />}
      {variant === 'wind' && <WindDrawing size={size} moving={!still && !reduceMotion} />}
      {!decorative && <span className="kivo-ldr-sr">{label}</span>}
    </span>
  )
}
