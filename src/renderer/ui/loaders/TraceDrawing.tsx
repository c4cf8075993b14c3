/*
 * Draws a face whose outline has a fixed track and a second stroke along the same path. Small
 * sizes get the outline alone; larger ones add ears, features, sparks and landing marks. Stroke
 * widths are chosen in px and converted to view-box units, so they keep their px width when the
 * drawing is scaled. The state changes nothing here but the mouth.
 */
import { useId } from 'react'

import { loaders } from './loaders.ts'
import { loaderDetail, traceStrokePx } from './loaderSizes.ts'

export type TraceState = 'work' | 'done' | 'retry'

const { viewBox, geometry: face } = loaders.trace
const MOUTH = { work: face.mouth.neutral, done: face.mouth.smile, retry: face.mouth.retry }

/**
 * A path length of 100 lets dashes be given as percentages of the outline, whatever its real
 * length.
 */
function Outline({ width }: { width: number }) {
  return (
    <>
      <path className="kivo-ldr-p-track" d={face.head} pathLength={100} strokeWidth={width} />
      <path className="kivo-ldr-p-comet" d={face.head} pathLength={100} strokeWidth={width} />
    </>
  )
}

export function TraceDrawing({ size, state }: { size: number; state: TraceState }) {
  // References such as url(#id) are looked up in the whole document, so each drawing needs its own
  // ids. React's ids can hold characters such as colons, which are stripped to keep those
  // references simple.
  const id = useId().replace(/[^\w-]/g, '')
  const px = traceStrokePx(size)
  // At size 44 one px is 66 / 44 = 1.5 units, so the 2.4 px outline becomes 3.6 units wide.
  const unitsPerPx = viewBox[2] / size
  const outline = <Outline width={px.outline * unitsPerPx} />

  if (loaderDetail('trace', size) === 'small')
    return (
      <svg viewBox={viewBox.join(' ')} aria-hidden focusable={false}>
        <g className="kivo-ldr-p-bounce">{outline}</g>
      </svg>
    )

  // The same outline is drawn three times: once clipped to the head without the ears, and once
  // behind each ear's mask, so that an ear can move apart from the head. The blur softens the mask
  // edges where the pieces meet.
  return (
    <svg viewBox={viewBox.join(' ')} strokeWidth={px.feature * unitsPerPx} aria-hidden focusable={false}>
      <defs>
        <filter id={`${id}-blur`}>
          <feGaussianBlur stdDeviation={face.earMaskBlur} />
        </filter>
        <clipPath id={`${id}-head`}>
          <path d={face.headClip} clipRule="evenodd" />
        </clipPath>
        {(['L', 'R'] as const).map((side) => (
          <mask key={side} id={`${id}-ear${side}`} maskUnits="userSpaceOnUse" x={-10} y={-10} width={84} height={84}>
            <path d={face[`earMask${side}`]} fill="white" stroke="none" filter={`url(#${id}-blur)`} />
          </mask>
        ))}
      </defs>
      <g className="kivo-ldr-p-bounce">
        <g clipPath={`url(#${id}-head)`}>{outline}</g>
        {(['L', 'R'] as const).map((side) => (
          <g key={side} className={side === 'L' ? 'kivo-ldr-p-earL' : 'kivo-ldr-p-earR'}>
            <g mask={`url(#${id}-ear${side})`}>
              {outline}
              <path d={face[`innerEar${side}`]} fill="currentColor" stroke="none" opacity={face.innerEarOpacity} />
            </g>
          </g>
        ))}
        <circle className="kivo-ldr-p-eye kivo-ldr-p-eyeL" {...face.eyeL} />
        <circle className="kivo-ldr-p-eye kivo-ldr-p-eyeR" {...face.eyeR} />
        <path className="kivo-ldr-p-winkR" d={face.winkR} />
        <path d={face.nose} fill="currentColor" />
        <path d={face.philtrum} />
        <path className="kivo-ldr-p-mouth" d={MOUTH[state]} />
        <path d={face.muzzle} fill="currentColor" stroke="none" opacity={face.muzzleOpacity} />
        <path className="kivo-ldr-p-browL" d={face.browL} />
        <path className="kivo-ldr-p-browR" d={face.browR} />
      </g>
      {face.sparks.map((d) => (
        <path key={d} className="kivo-ldr-p-spark" d={d} pathLength={1} />
      ))}
      <path className="kivo-ldr-p-land kivo-ldr-p-landL" d={face.landL} />
      <path className="kivo-ldr-p-land kivo-ldr-p-landR" d={face.landR} />
    </svg>
  )
}
