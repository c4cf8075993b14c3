/*
 * Holds the state of a new 911 address from the first keystroke to the stored id. The fields show
 * what was typed, or `initial` until then; the check sends that form through `add`, and a refusal
 * may bring back a suggested version. Using or editing the suggestion puts a form back in the
 * fields, and the user runs the check again. The caller places the returned fields, error and
 * check itself.
 */
import type { InputRef } from 'antd'
import { useRef, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { EmergencyAddress, EmergencyAddressInput } from '#shared/lines/lines.ts'

import { AddressFields } from './AddressFields.tsx'
import { EMPTY_FORM, isCompleteAddress } from './addressForm.ts'
import { AddressSuggestion } from './AddressSuggestion.tsx'

interface AddressFormOptions {
  /** Fills the form until something is typed. */
  initial: EmergencyAddressInput | null | undefined
  /** Has the service check and store the address. */
  add: (
    form: EmergencyAddressInput,
  ) => Promise<{ ok: true; address: EmergencyAddress } | { ok: false; suggested: EmergencyAddressInput | null }>
  onAdded: (id: string) => void
  onEdit?: () => void
  autoFocus?: boolean
}

/** The form for a new 911 address, with the version of it that 911 services list. */
export function useAddressForm({ initial, add, onAdded, onEdit, autoFocus }: AddressFormOptions) {
  const [typed, setTyped] = useState<EmergencyAddressInput | null>(null)
  const [suggestion, setSuggestion] = useState<EmergencyAddressInput | null>(null)
  const street = useRef<InputRef>(null)
  // `typed` stays null until the first edit, so an `initial` that arrives late still fills the
  // form.
  const form = typed ?? initial ?? EMPTY_FORM

  function edit(next: EmergencyAddressInput) {
    onEdit?.()
    setTyped(next)
    setSuggestion(null)
  }

  const check = useAction(
    async () => {
      // Fixes the shown values as typed before the request, so an `initial` that changes meanwhile
      // can't replace the address being checked. It also removes the previous suggestion.
      edit(form)
      const answer = await add(form)
      if (!answer.ok) setSuggestion(answer.suggested)
      return answer
    },
    {
      failure: 'Couldn’t save the address',
      check: ['lines'],
      inline: true,
      onDone: ({ address }) => onAdded(address.id),
    },
  )

  function answerSuggestion(next: EmergencyAddressInput) {
    edit(next)
    // The error is hidden only while there is a suggestion, so without this the old refusal would
    // appear once `edit` has removed it.
    check.clear()
    street.current?.focus()
  }

  return {
    fields: (
      <>
        <AddressFields form={form} onChange={edit} streetRef={street} autoFocus={autoFocus} />
        {suggestion && (
          <AddressSuggestion suggested={suggestion} onUse={answerSuggestion} onEdit={() => answerSuggestion(form)} />
        )}
      </>
    ),
    check,
    /** The suggestion says more than the refusal that brought it. */
    error: suggestion ? null : check.error,
    complete: isCompleteAddress(form),
  }
}
