/*
 * Draws wind lines and a leaf over the ground, and moves them from sampled frames through the Web
 * Animations API. The effect finds its targets in the rendered SVG by class and data-line, so
 * those must match the markup below. It runs again when motion is switched or the detail changes,
 * not on every change of size.
 */
import { useEffect, useRef } from 'react'

import { loaders } from './loaders.ts'
import { loaderDetail, loaderStrokePx } from './loaderSizes.ts'
import { windWebKeyframes } from './windKeyframes.ts'
import { windSamples } from './windSamples.ts'

const { viewBox, ground, leaf, lines, lineWeight, duration } = loaders.wind

export function WindDrawing({ size, moving }: { size: number; moving: boolean }) {
  const drawing = useRef<SVGSVGElement>(null)
  const small = loaderDetail('wind', size) === 'small'
  const stroke = loaderStrokePx(size)

  useEffect(() => {
    const leafGroup = drawing.current?.querySelector('.kivo-ldr-p-leaf')
    // Where the environment lacks animate, the drawing simply stays still.
    if (!moving || !leafGroup?.animate) return
    const frames = windWebKeyframes(small ? windSamples.small : windSamples.regular)
    const timing = { duration, iterations: Infinity }
    const running = [leafGroup.animate(frames.leaf, timing)]
    for (const line of drawing.current?.querySelectorAll<SVGPathElement>('.kivo-ldr-p-line') ?? []) {
      // A line without samples of its own is left unanimated.
      const own = frames.lines[line.dataset.line ?? '']
      if (own) running.push(line.animate(own, timing))
    }
    // One shared start time keeps the leaf in step with the gusts, which are separate animations.
    const start = document.timeline.currentTime
    for (const animation of running) animation.startTime = start
    return () => running.forEach((animation) => animation.cancel())
  }, [moving, small])

  // The leaf's scale sits on an inner group because the animated transform on the outer one would
  // replace it.
  return (
    <svg ref={drawing} viewBox={viewBox.join(' ')} aria-hidden focusable={false}>
      <g strokeWidth={(stroke * lineWeight * viewBox[2]) / size}>
        <path className="kivo-ldr-p-ground" d={ground.d} />
        {lines
          .filter((line) => line.small || !small)
          .map((line) => (
            <path key={line.id} className="kivo-ldr-p-line" data-line={line.id} d={line.d} />
          ))}
      </g>
      <g className="kivo-ldr-p-leaf" strokeWidth={stroke}>
        <g transform={`scale(${small ? leaf.smallScale : 1})`}>
          <path className="kivo-ldr-ns" d={leaf.d} />
        </g>
      </g>
    </svg>
  )
}
