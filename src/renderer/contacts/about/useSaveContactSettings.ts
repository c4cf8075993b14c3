/*
 * Wraps a save of contact settings in the shared action handling, so that each group passes only
 * its own call and gets the saved contact back through `onSaved`.
 */
import { markHandover } from '#renderer/contacts/contactChanges.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ContactPaymentsResult } from '#shared/clients/contactPayments.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'

import { CONTACT_PAYMENTS_COPY as COPY } from './paymentsCopy.ts'

export interface ContactSettingsProps {
  contact: PersonRecord
  onSaved: (contact: PersonRecord) => void
}

/** Saves one group of a contact's payment and language settings. */
export function useSaveContactSettings<Args extends unknown[]>(
  save: (...args: Args) => Promise<ContactPaymentsResult>,
  onSaved: ContactSettingsProps['onSaved'],
) {
  return useAction(
    async (...args: Args) => {
      const result = await save(...args)
      // The error is returned, not thrown, and so keeps the code for which `codes` below has
      // words.
      if ('error' in result) return result
      // The contact itself is saved at this point, so a failed handover only marks the person and
      // the save still counts as done.
      if (result.handover_failed) markHandover(result.contact.person_id)
      return result.contact
    },
    {
      check: ['contacts'],
      inline: true,
      failure: COPY.failed,
      codes: { NOT_ALLOWED: COPY.notAllowed, PARTLY: COPY.partly },
      onDone: (saved, ..._args) => onSaved(saved),
    },
  )
}
