import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { BUSINESS_SAVE_WORDS, useBusinessDetails } from '#renderer/practice/useBusinessDetails.ts'
import { businessDetailsOf } from '#shared/practice/businessDetails.ts'

import { identityChanges, identityFrom, isIdentityComplete, type BusinessIdentity } from './businessIdentity.ts'

export type BusinessIdentityForm = ReturnType<typeof useBusinessIdentity>

/** The practice's business identity as a wizard asks for it, filled in with what the service already has. */
export function useBusinessIdentity(practiceName: string, enabled = true) {
  const { data: stored, set } = useBusinessDetails(enabled)
  const [typed, setTyped] = useState<Partial<BusinessIdentity>>({})
  const identity = identityFrom(typed, stored, practiceName)

  const save = useAction(
    async () => {
      // Unseen, a stored legal name could be replaced by the practice's name.
      const before = stored ?? businessDetailsOf(await window.kivo.lines.getBusinessInfo())
      const changes = identityChanges(identityFrom(typed, before, practiceName), before)
      if (Object.keys(changes).length > 0) await window.kivo.lines.saveBusinessInfo(changes)
      return { ...before, ...changes }
    },
    {
      failure: 'Couldn’t save your business details. You can update them later in Settings.',
      codes: {
        ...BUSINESS_SAVE_WORDS.codes,
        UNKNOWN: 'Your business details may not have been saved. You can check them later in Settings.',
      },
      onDone: set,
    },
  )

  return {
    identity,
    stored,
    complete: isIdentityComplete(identity, stored),
    change: (fields: Partial<BusinessIdentity>) => setTyped((before) => ({ ...before, ...fields })),
    /** The wizard goes on meanwhile, and a failure is shown as a toast. */
    save: () => {
      setTyped((before) => Object.fromEntries(Object.entries(before).filter(([, text]) => text.trim())))
      save.run()
    },
  }
}
