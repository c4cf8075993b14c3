import { useEffect, useState } from 'react'

import { DEFAULT_SHORTCUTS, type ComputerPrefs } from '#shared/computerPrefs.ts'

/** The keys that this computer's person has chosen for the search and for a call. */
export function useAccelerators(): { search: string; call: string } {
  const [keys, setKeys] = useState(DEFAULT_SHORTCUTS)
  useEffect(() => {
    const { computerPrefs } = window.kivo
    const take = ({ shortcuts }: ComputerPrefs) => setKeys(shortcuts.keys)
    computerPrefs.get().then(take, () => {
      // The usual keys work.
    })
    return computerPrefs.onChange(take)
  }, [])
  return keys
}
