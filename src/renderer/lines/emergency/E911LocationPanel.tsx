/*
 * Leads an admin through the first 911 setup: see the office address, tick the acknowledgement,
 * save. Saving adds the suggested address if it isn't stored yet and only then sends the
 * acknowledgement. The shared address list ties the steps together: an address added here or in
 * the picker shows up in it, and the next save sees that there is nothing left to add.
 */
import './e911Panel.css'
import { Button, Checkbox } from 'antd'
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { EMERGENCY_TEXT } from '#shared/calls/emergencyWording.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DrawerPanel } from '#ui/page/DrawerPanel.tsx'
import { showWhenMounted } from '#ui/showWhenMounted.ts'
import { useFocusBack } from '#ui/useFocusBack.ts'

import { AddressesUnread } from './AddressesUnread.tsx'
import { EmergencyAddressModal } from './EmergencyAddressModal.tsx'
import { firstRunAddress } from './firstRun.ts'
import { useAddAddress } from './useAddAddress.ts'
import { useEmergencyAddresses } from './useEmergencyAddresses.ts'

/**
 * Sent with the acknowledgement to say which version of the advisory it is for.
 */
const E911_ADVISORY_VERSION = 'E911-1.1'
/** The panel is also asked for by dialogs that the service has just refused. */
const ABOVE_DIALOGS = 1010
/**
 * Names the place that the hint under a suggested address points to.
 */
const DETAILS = kivoConfig.practiceScope ? 'Practice details' : 'Settings › Business'

export interface E911LocationPanelProps {
  onClose: () => void
  onDone: () => void
}

/** An admin confirms the office address and acknowledges how 911 works. Mounted while it is open. */
export function E911LocationPanel({ onClose, onDone }: E911LocationPanelProps) {
  useFocusBack()
  const addresses = useEmergencyAddresses()
  const list = addresses.data
  // May have a text but no id: then it is a suggestion that isn't in the practice's list yet.
  const address = firstRunAddress(list)
  const addAddress = useAddAddress()
  const openLink = useOpenLink()
  // Starts unticked each time the panel is mounted, and the save button stays disabled until it is
  // ticked.
  const [ticked, setTicked] = useState(false)
  const [picking, setPicking] = useState(false)

  const save = useAction(
    async () => {
      // Taken before the first await, so that the check after adding can notice a change of
      // session in between.
      const isCurrent = sameSession()
      // An address with an id is already stored and is skipped. That makes a second try safe to
      // run after a failed acknowledgement: the address was added the first time and isn't added
      // again.
      if (!address?.id && list?.suggested) {
        const added = await addAddress(list.suggested)
        // A suggestion that couldn't be added needs a person, so the picker opens for choosing or
        // typing another.
        if (!added.ok) setPicking(true)
        // Ends the run before the acknowledgement, which must not go out without an address or on
        // behalf of a later session.
        if (!added.ok || !isCurrent()) return added
      }
      const { acknowledged } = await window.kivo.lineControls.acknowledgeE911(E911_ADVISORY_VERSION)
      // An answer that doesn't confirm the acknowledgement counts as a failure although the call
      // itself didn't reject.
      return { ok: acknowledged }
    },
    {
      failure: 'Couldn’t save. Try again.',
      check: ['lines'],
      inline: true,
      onDone: () => {
        // Updates the list in place rather than reading it again. With no list loaded there is
        // nothing to mark, and it stays as it is.
        addresses.set((current) => current && { ...current, acknowledged: true })
        onDone()
      },
    },
  )

  return (
    <DrawerPanel
      open
      title={EMERGENCY_TEXT.firstRunTitle}
      onClose={onClose}
      zIndex={ABOVE_DIALOGS}
      footerNote={EMERGENCY_TEXT.firstRunNext}
      footerActions={
        <Button type="primary" disabled={!address || !ticked || save.busy} onClick={() => save.run()}>
          {save.busy ? 'Saving…' : EMERGENCY_TEXT.firstRunSave}
        </Button>
      }
    >
      <div className="kivo-e911-panel">
        <p>{EMERGENCY_TEXT.firstRunIntro}</p>
        <AddressesUnread from={addresses} />
        {!addresses.failed && (
          <section className="kivo-e911-panel__group">
            <h3 className="kivo-text-heading">{EMERGENCY_TEXT.firstRunAddressLabel}</h3>
            <div className="kivo-e911-panel__address">
              <span>{address?.text ?? (addresses.loading ? 'Loading…' : 'No address yet')}</span>
              {!address?.id && !addresses.loading && (
                <LinkButton disabled={save.busy} onClick={() => setPicking(true)}>
                  {address ? 'Change' : 'Add'}
                </LinkButton>
              )}
            </div>
            {address && !address.id && (
              <p className="kivo-text-caption">{EMERGENCY_TEXT.firstRunAddressHint(DETAILS)}</p>
            )}
          </section>
        )}
        <section className="kivo-e911-panel__group">
          <h3 className="kivo-text-heading">{EMERGENCY_TEXT.howTitle}</h3>
          <ul className="kivo-text-quiet kivo-e911-panel__how">
            {EMERGENCY_TEXT.how.map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
        </section>
        <Checkbox checked={ticked} onChange={(event) => setTicked(event.target.checked)}>
          {EMERGENCY_TEXT.acknowledge}
        </Checkbox>
        <div className="kivo-e911-panel__links">
          <LinkButton onClick={() => openLink(kivoConfig.e911AdvisoryUrl)}>{EMERGENCY_TEXT.readAdvisory}</LinkButton>
          <LinkButton onClick={() => openLink(kivoConfig.e911LabelUrl)}>{EMERGENCY_TEXT.printLabel}</LinkButton>
        </div>
        <ErrorLine ref={showWhenMounted}>{save.error}</ErrorLine>
      </div>
      {picking && (
        <EmergencyAddressModal
          value={address?.id}
          onCancel={() => setPicking(false)}
          onChosen={() => {
            // The id can be ignored, since a new address is already in the list from which
            // `address` is worked out on the next render.
            setPicking(false)
            // Otherwise the error of the earlier save would stay below the newly chosen address.
            save.clear()
          }}
        />
      )}
    </DrawerPanel>
  )
}
