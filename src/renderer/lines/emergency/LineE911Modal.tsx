/*
 * Lets a line follow the practice's default 911 address or have one of its own. The choice stays
 * local until Save passes it to the caller, as null for the default. Adding an address swaps in a
 * second dialog, which returns an id to select here.
 */
import './e911Address.css'
import { useState } from 'react'

import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import { AddressesUnread } from './AddressesUnread.tsx'
import { EmergencyAddressModal, NEW_ADDRESS } from './EmergencyAddressModal.tsx'
import { useEmergencyAddresses } from './useEmergencyAddresses.ts'

/**
 * Stands for null in the radio group, whose options are told apart by strings. It is turned back
 * into null just before `onSave`.
 */
const DEFAULT = 'default'

export interface LineE911ModalProps {
  line: ServerLine
  onCancel: () => void
  /** Gets null for the practice default. The caller closes the dialog; a rejection is shown in it. */
  onSave: (addressId: string | null) => Promise<unknown>
}

/** Chooses a line's 911 address. Mounted while it is open. */
export function LineE911Modal({ line, onCancel, onSave }: LineE911ModalProps) {
  const addresses = useEmergencyAddresses()
  const list = addresses.data
  // A missing, null or empty id means that the line follows the practice default.
  const current = line.emergency_address_id || DEFAULT
  const [choice, setChoice] = useState(current)
  const [adding, setAdding] = useState(false)
  const save = useAction(() => onSave(choice === DEFAULT ? null : choice), {
    failure: 'Couldn’t save the address. Try again.',
    check: ['lines'],
    inline: true,
  })

  // Takes the place of this dialog instead of opening above it. The component stays mounted, so
  // `choice` survives when adding is cancelled.
  if (adding) {
    return (
      <EmergencyAddressModal
        value={NEW_ADDRESS}
        onCancel={() => setAdding(false)}
        onChosen={(id) => {
          // Only selects the new address. The line keeps its old one until Save is pressed.
          setChoice(id)
          setAdding(false)
        }}
      />
    )
  }

  // Undefined while the list loads, after a failed first read and when no default is set. In those
  // cases the default can't be saved, because nobody could tell where help would go.
  const practiceDefault = list?.addresses.find(({ id }) => id === list.default_id)
  // The default address is usually left out, as the first option stands for it. It is listed by
  // itself when the line has it as its own or it was just picked: with default a and a line set to
  // a, both options appear, and they differ once the default changes.
  const others = list?.addresses.filter(({ id }) => id !== list.default_id || id === current || id === choice) ?? []
  // An undefined list gives no note at all, so that an unread list isn't reported as a default
  // that was never set.
  const defaultNote = practiceDefault
    ? `${practiceDefault.text} · changes with Settings`
    : list !== undefined &&
      `Not set yet.${kivoConfig.practiceScope ? ' Add one in Settings › Calling and texting.' : ''}`

  // Saving is possible with the choice unchanged. It sends the same address once more, which is
  // why the button then speaks of trying again.
  return (
    <Dialog
      title="911 address for this line"
      width={520}
      onClose={onCancel}
      busy={save.busy}
      error={save.error}
      action={{
        label: choice === current ? 'Save and try again' : 'Save',
        busyLabel: 'Saving…',
        disabled: choice === DEFAULT && !practiceDefault,
        onClick: save.run,
      }}
    >
      <div className="kivo-flow-stack">
        <p className="kivo-text-muted">
          Where this line’s phones are. 911 services get this address when someone calls 911 from the line.
        </p>
        <AddressesUnread from={addresses} />
        <RadioCardGroup
          aria-label="911 address"
          value={choice}
          onChange={setChoice}
          options={[
            { value: DEFAULT, label: 'Practice default', description: defaultNote },
            ...others.map(({ id, text }) => ({
              value: id,
              label: text,
              description: id === list?.default_id && 'Kept for this line even if the default changes',
            })),
          ]}
          footer={
            <div className="kivo-text-quiet kivo-e911-address__another">
              <LinkButton icon={<PlusIcon size={14} />} disabled={save.busy} onClick={() => setAdding(true)}>
                Another address
              </LinkButton>
              For example another office
            </div>
          }
        />
      </div>
    </Dialog>
  )
}
