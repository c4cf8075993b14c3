import { useEffect, useRef } from 'react'

import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { headOf } from './keepWords.ts'
import type { Flow } from './portFlow.ts'

/** For a drawer, which has no steps beside it. */
export function StepHeading({ flow }: { flow: Flow }) {
  const { heading, intro } = headOf(flow)
  const title = useRef<HTMLHeadingElement>(null)
  const shown = useRef(heading)
  // The field or button that had the focus belonged to the step before.
  useEffect(() => {
    if (shown.current !== heading) title.current?.focus()
    shown.current = heading
  }, [heading])
  return (
    <header>
      <h2 ref={title} className="kivo-keep-number__heading" tabIndex={-1}>
        <PhoneDigits>{heading}</PhoneDigits>
      </h2>
      {intro && <p className="kivo-text-quiet">{intro}</p>}
    </header>
  )
}
