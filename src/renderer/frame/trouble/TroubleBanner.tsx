import './troubleBanner.css'
import { useState } from 'react'

import type { ComputerTrouble } from '#shared/computerTrouble.ts'
import { Banner } from '#ui/Banner.tsx'

import { TROUBLE_COPY } from './troubleCopy.ts'
import type { ComputerTroubles } from './useComputerTroubles.ts'

/** Stands above every screen, the lock included, for as long as the fault does. */
export function TroubleBanner({ troubles, act, busy }: ComputerTroubles) {
  const [dismissed, setDismissed] = useState<ComputerTrouble[]>([])
  const trouble = troubles.find((one) => !dismissed.includes(one))
  if (!trouble) return null
  const { title, text, action } = TROUBLE_COPY[trouble]
  return (
    <div className="kivo-trouble-banner">
      <Banner
        tone={action ? 'urgent' : 'attention'}
        title={title}
        action={action?.label}
        actionDisabled={busy}
        onAction={action && (() => act(action.does))}
        onDismiss={action ? undefined : () => setDismissed([...dismissed, trouble])}
      >
        {text}
      </Banner>
    </div>
  )
}
