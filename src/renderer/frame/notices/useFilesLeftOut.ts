/*
 * Shows a warning toast for each report of files that a text went out without. The recipient's
 * name is looked up first, so the toast waits for that answer.
 */
import { useEffect } from 'react'

import { formatPhone } from '#shared/clients/phone.ts'
import { eitherName, type ClientName } from '#shared/clients/phoneOwners.ts'
import type { FilesLeftOut } from '#shared/messages/messages.ts'
import { andList } from '#shared/values/words.ts'
import { useToast } from '#ui/useToast.ts'

/** Says which files a text went out without, wherever the person is by then. */
export function useFilesLeftOut(): void {
  const toast = useToast()
  useEffect(() => {
    async function tell({ to, files }: FilesLeftOut) {
      // A failed lookup counts as no names, so the warning still appears, with the phone number
      // instead.
      const names = await window.kivo.contacts.batchLookupNames([to]).catch((): Record<string, ClientName> => ({}))
      toast.warning(`Your text to ${eitherName(names[to]) || formatPhone(to)} went out without ${andList(files)}`, {
        seconds: 15,
      })
    }
    return window.kivo.messages.onFilesLeftOut((left) => void tell(left))
  }, [toast])
}
