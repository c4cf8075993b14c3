import { Suspense, useState } from 'react'

import { usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'

import type { ShellProps } from './feature.ts'
import { ShellPage } from './ShellPage.tsx'

export interface ContactDrawerProps {
  /** Null while the drawer is closed. */
  phone: string | null
  shell: ShellProps
  onClose: () => void
}

/** A contact in a drawer, for the line-only build, which has no contact page. */
export function ContactDrawer({ phone, shell, onClose }: ContactDrawerProps) {
  const [contact, setContact] = useState<{ phone: string; name: string | null } | null>(null)
  const name = contact?.phone === phone ? contact?.name : null
  const [timesReplaced, setTimesReplaced] = useState(0)

  /** The panel would cover what opens. It goes at once: at the end of its animation, it would take the keyboard back. */
  function giveWay() {
    setTimesReplaced(timesReplaced + 1)
    onClose()
  }
  usePageEvent('kivo:open-dialer', giveWay)
  usePageEvent('kivo-call-not-allowed', giveWay)
  return (
    <DrawerPanel
      key={timesReplaced}
      open={phone !== null}
      title={name || formatPhone(phone)}
      width={480}
      zIndex={1100}
      onClose={onClose}
    >
      {phone !== null && (
        <Suspense>
          <ShellPage
            name="ContactPage"
            shell={shell}
            address={{
              phoneNumber: phone,
              onBack: onClose,
              onContactLoaded: (loaded) => setContact({ phone, name: loaded }),
            }}
          />
        </Suspense>
      )}
    </DrawerPanel>
  )
}
