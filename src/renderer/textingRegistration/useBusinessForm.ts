import { useState } from 'react'

import { beforeSending } from '#renderer/data/reading/failure.ts'
import {
  businessDetailsOf,
  businessFormOf,
  changedBusinessInfo,
  type BusinessDetails,
  type BusinessDetailsForm,
} from '#shared/practice/businessDetails.ts'

import { useFreshRead } from './useFreshRead.ts'

type Edits = Partial<BusinessDetailsForm>

/** The business as the carriers are told of it. What was typed lies over the service's record, however late that comes. */
export function useBusinessForm() {
  const stored = useFreshRead(async () => businessDetailsOf(await window.kivo.lines.getBusinessInfo()))
  const [edits, setEdits] = useState<Edits>({})
  const [saved, setSaved] = useState<Partial<BusinessDetails>>({})
  const value: BusinessDetailsForm = { ...businessFormOf(stored.data ?? {}), ...edits }

  function change(next: BusinessDetailsForm) {
    const changed = Object.entries(next).filter(([name, text]) => text !== value[name as keyof BusinessDetailsForm])
    setEdits((before) => ({ ...before, ...Object.fromEntries(changed) }))
  }

  /** Sends what changed, before the request that relies on it. */
  async function save(): Promise<void> {
    const { ein_last4: _onFile, website, ...form } = value
    const edited = { ...form, state: form.state.trim().toUpperCase(), ...(website.trim() && { website }) }
    const changes = changedBusinessInfo({ ...stored.data, ...saved }, edited)
    if (Object.keys(changes).length === 0) return
    await beforeSending(window.kivo.lines.saveBusinessInfo(changes))
    setSaved((before) => ({ ...before, ...changes }))
  }

  return { stored, value, change, save, edited: Object.keys(edits).length > 0 }
}
