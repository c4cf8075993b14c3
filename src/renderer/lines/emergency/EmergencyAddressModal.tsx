import './e911Address.css'
import type { InputRef } from 'antd'
import { useRef, useState } from 'react'

import { useAction } from '#renderer/data/useAction.ts'
import type { EmergencyAddressInput } from '#shared/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { AddressesUnread } from './AddressesUnread.tsx'
import { AddressFields } from './AddressFields.tsx'
import { EMPTY_FORM, isComplete } from './addressForm.ts'
import { AddressSuggestion } from './AddressSuggestion.tsx'
import { useAddAddress } from './useAddAddress.ts'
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
  const [typed, setTyped] = useState<EmergencyAddressInput | null>(null)
  const [suggestion, setSuggestion] = useState<EmergencyAddressInput | null>(null)
  const street = useRef<InputRef>(null)

  const choice = picked ?? list?.default_id ?? list?.addresses[0]?.id ?? NEW_ADDRESS
  const isNew = choice === NEW_ADDRESS
  const form = typed ?? list?.suggested ?? EMPTY_FORM

  // A list that arrives later must not replace what is being typed or checked.
  function edit(next: EmergencyAddressInput) {
    setPicked(NEW_ADDRESS)
    setTyped(next)
    setSuggestion(null)
  }

  const check = useAction(
    async () => {
      edit(form)
      const answer = await addAddress(form)
      if (!answer.ok) setSuggestion(answer.suggested)
      return answer
    },
    { failure: 'Couldn’t save the address', inline: true, onDone: ({ address }) => onChosen(address.id) },
  )

  function answerSuggestion(next: EmergencyAddressInput) {
    edit(next)
    check.clear()
    street.current?.focus()
  }

  return (
    <Dialog
      title="911 address"
      width={520}
      onClose={onCancel}
      busy={check.busy}
      error={isNew && !suggestion && check.error}
      action={{
        label: isNew ? 'Check and use' : 'Use this address',
        busyLabel: 'Checking…',
        disabled: isNew && !isComplete(form),
        onClick: () => (isNew ? check.run() : onChosen(choice)),
      }}
    >
      <div className="kivo-e911-address">
        <p className="kivo-e911-address__intro">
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
        {isNew && <AddressFields form={form} onChange={edit} streetRef={street} />}
        {isNew && suggestion && (
          <AddressSuggestion suggested={suggestion} onUse={answerSuggestion} onEdit={() => answerSuggestion(form)} />
        )}
      </div>
    </Dialog>
  )
}
