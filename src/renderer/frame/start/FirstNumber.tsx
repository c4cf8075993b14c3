import { useState } from 'react'

import { GateFrame } from '#renderer/frame/GateFrame.tsx'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { Part } from '#renderer/frame/shell/Part.tsx'

/** The setup of a practice without a line. Until it has one, nobody can call 911 from here. */
export function FirstNumber(props: Omit<PartProps['OnboardingWizard'], 'onLine'>) {
  const [hasLine, setHasLine] = useState(false)
  return (
    <GateFrame canCall={hasLine} fills>
      <Part name="OnboardingWizard" props={{ ...props, onLine: () => setHasLine(true) }} />
    </GateFrame>
  )
}
