import './e911Address.css'
import { useState } from 'react'

import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { AddressesUnread } from './AddressesUnread.tsx'
import { useAddAddress } from './useAddAddress.ts'
import { useAddressForm } from './useAddressForm.tsx'
import { useEmergencyAddresses } from './useEmergencyAddresses.ts'

export const NEW_ADDRESS = 'new'

export interface EmergencyAddressModalProps {
  /** The id to preselect, or `NEW_ADDRESS` for the form. */
  value?: string | null | undefined
  onCancel: () => void
  /** A new address is already in `useEmergencyAddresses` by then. */
  onChosen: (id: string) => void
}

/** Picks one of the practice's 911 addresses, or adds one. Mounted while it is open. */
export function EmergencyAddressModal({ value, onCancel, onChosen }: EmergencyAddressModalProps) {
  const addresses = useEmergencyAddresses()
  const list = addresses.data
  const addAddress = useAddAddress()
  const [picked, setPicked] = useState(value)

  const choice = picked ?? list?.default_id ?? list?.addresses[0]?.id ?? NEW_ADDRESS
  // A colleague may change the practice's default meanwhile, and help would be sent there.
  if (list && !picked) setPicked(choice)
  const isNew = choice === NEW_ADDRESS
  const { fields, check, error, complete } = useAddressForm({
    initial: list?.suggested,
    add: addAddress,
    onAdded: onChosen,
    // A list that arrives later must not replace what is being typed or checked.
    onEdit: () => setPicked(NEW_ADDRESS),
    autoFocus: !list?.addresses.length,
  })

  return (
    <Dialog
      title="911 address"
      width={520}
      onClose={onCancel}
      busy={check.busy}
      error={isNew && error}
      action={{
        label: isNew ? 'Check and use' : 'Use this address',
        busyLabel: 'Checking…',
        disabled: isNew && !complete,
        onClick: () => (isNew ? check.run() : onChosen(choice)),
      }}
    >
      <div className="kivo-flow-stack">
        <p className="kivo-text-muted">
          Where this line’s phones are. 911 services send help here if someone calls 911 from it.
        </p>
        <AddressesUnread from={addresses} />
        {list && list.addresses.length > 0 && (
          <RadioCardGroup
            aria-label="911 address"
            value={choice}
            onChange={setPicked}
            options={[
              ...list.addresses.map(({ id, text }) => ({
                value: id,
                label: text,
                description: id === list.default_id && 'Practice default',
              })),
              { value: NEW_ADDRESS, label: 'Another address', description: 'For example another office' },
            ]}
          />
        )}
        {isNew && fields}
      </div>
    </Dialog>
  )
}
