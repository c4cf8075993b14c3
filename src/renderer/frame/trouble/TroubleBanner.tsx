import './troubleBanner.css'
import { useState } from 'react'

import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'
import { Banner } from '#ui/Banner.tsx'

import { TROUBLE_COPY } from './troubleCopy.ts'
import type { ComputerTroubles } from './useComputerTroubles.ts'

/** The shell makes room for the banner, which would otherwise cover its controls for as long as the fault lasts. */
function reserveHeight(banner: HTMLDivElement) {
  const { style } = document.documentElement
  const observer = new ResizeObserver(() => style.setProperty('--kivo-trouble-height', `${banner.offsetHeight}px`))
  observer.observe(banner)
  return () => {
    observer.disconnect()
    style.removeProperty('--kivo-trouble-height')
  }
}

/** Stands above every screen, the lock included, for as long as the fault does. */
export function TroubleBanner({ troubles, act, busy }: ComputerTroubles) {
  const [dismissed, setDismissed] = useState<ComputerTrouble[]>([])
  const trouble = troubles.find((one) => !dismissed.includes(one))
  if (!trouble) return null
  const { title, text, action } = TROUBLE_COPY[trouble]
  return (
    <div ref={reserveHeight} className="kivo-trouble-banner">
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
