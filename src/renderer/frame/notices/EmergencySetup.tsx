/*
 * Decides whether the panel for the 911 address or the location question is on screen, never both.
 * `panel` holds how the 911 panel came up or that it was closed, and the address list settles
 * whether it opens by itself. A covered screen shows neither. Alongside, the list is passed on to
 * `e911Addresses`, whose copy is fetched again when the lines' own addresses change.
 */
import { Suspense, useEffect, useState } from 'react'

import { e911Addresses } from '#renderer/calls/emergency/e911Addresses.ts'
import { tellPages, usePageEvent } from '#renderer/data/kept/pageEvents.ts'
import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { emergencyCallingOn, firstRunAddress, needsE911FirstRun } from '#renderer/lines/emergency/firstRun.ts'
import { useEmergencyAddresses } from '#renderer/lines/emergency/useEmergencyAddresses.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { useCovered } from '#ui/theme/covered.ts'

import { LocationCheck } from './LocationCheck.tsx'

const E911LocationPanel = onFirstUse(
  () => import('#renderer/lines/emergency/E911LocationPanel.tsx'),
  (module) => module.E911LocationPanel,
)

/** Keeps the dialer's copy current when a line gets another address, here or on another computer. */
function useFollowLineAddresses(): void {
  // One text for all the lines' own addresses, such as l1:b, so the effect compares by value. It
  // is undefined until the lines have loaded, and empty when none has its own, which equals the
  // first `copied` and fetches nothing.
  const ownAddresses = useServerLines()
    .data?.flatMap(({ id, emergency_address_id }) => (emergency_address_id ? `${id}:${emergency_address_id}` : []))
    .join()
  const [copied, setCopied] = useState('')
  useEffect(() => {
    if (ownAddresses === undefined || ownAddresses === copied) return
    void e911Addresses.refresh({ force: true }).then(() => setCopied(ownAddresses))
  }, [ownAddresses, copied])
}

/** The first-run 911 panel for admins, and after it the location check for everyone. */
export function EmergencySetup({ admin, lines, onNavigate }: Pick<ShellProps, 'admin' | 'lines' | 'onNavigate'>) {
  // "requested": another screen was refused until the setup is done. "closed": put off until the next start.
  const [panel, setPanel] = useState<'automatic' | 'requested' | 'closed'>('automatic')
  const { data: list } = useEmergencyAddresses(emergencyCallingOn() || panel === 'requested')
  const locked = useCovered()

  usePageEvent('kivo:e911-setup', () => admin && setPanel('requested'))
  useEffect(() => e911Addresses.noteList(list ?? null), [list])
  useFollowLineAddresses()

  // `closed` beats both cases until another request arrives, even if the list still calls for the
  // setup.
  const open = panel === 'requested' || (panel === 'automatic' && needsE911FirstRun(list, admin))
  const address = firstRunAddress(list)

  return (
    <>
      {emergencyCallingOn() && lines.length > 0 && (
        <LocationCheck address={address?.id && !open && !locked ? address.text : null} />
      )}
      {open && !locked && (
        <Suspense>
          <E911LocationPanel
            onClose={() => setPanel('closed')}
            onDone={() => {
              // This call doesn't change `panel` in the running handler, so the check below still
              // sees how the panel was opened.
              setPanel('closed')
              tellPages('kivo:e911-ready', null)
              if (panel === 'automatic') onNavigate('/lines')
            }}
          />
        </Suspense>
      )}
    </>
  )
}
