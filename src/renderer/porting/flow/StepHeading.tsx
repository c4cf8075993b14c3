import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'

import { headOf } from './keepWords.ts'
import type { Flow } from './portFlow.ts'

/** For a drawer, which has no steps beside it. */
export function StepHeading({ flow }: { flow: Flow }) {
  const { heading, intro } = headOf(flow)
  return (
    <header>
      <h2 className="kivo-keep-number__heading">
        <PhoneDigits>{heading}</PhoneDigits>
      </h2>
      {intro && <p className="kivo-keep-number__quiet">{intro}</p>}
    </header>
  )
}
