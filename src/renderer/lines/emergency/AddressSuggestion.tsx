/*
 * Offers the user a corrected version of the address they typed, to be accepted or edited. It
 * decides nothing itself and reports the choice through `onUse` or `onEdit`.
 */
import type { EmergencyAddressInput } from '#shared/lines/lines.ts'

import './e911Address.css'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { addressInOneLine, normalCaseAddress } from './addressForm.ts'

export interface AddressSuggestionProps {
  suggested: EmergencyAddressInput
  onUse: (form: EmergencyAddressInput) => void
  onEdit: () => void
}

export function AddressSuggestion({ suggested, onUse, onEdit }: AddressSuggestionProps) {
  // The tidied form is both shown and passed to `onUse`, so the user accepts exactly what they
  // read: 1 ELM ST becomes 1 Elm St in both.
  const form = normalCaseAddress(suggested)
  return (
    <div className="kivo-e911-address__suggestion" role="status">
      <p className="kivo-text-strong">We found a slightly different version of this address.</p>
      <p>
        911 services list it as: <strong>{addressInOneLine(form)}</strong>
      </p>
      <div className="kivo-e911-address__suggestion-actions">
        <ActionButton look="filled" onClick={() => onUse(form)}>
          Use this address
        </ActionButton>
        <LinkButton onClick={onEdit}>Edit</LinkButton>
      </div>
    </div>
  )
}
