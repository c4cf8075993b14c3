/*
 * Turns key presses anywhere in the window into the search and call actions. The usual shortcuts
 * apply from the first render; the stored ones replace them once read, and again at every change.
 * A single window listener stays attached for the life of the component and goes through an effect
 * event, so it sees the current keys, callbacks and off flag without being attached anew.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { DEFAULT_SHORTCUTS, type ComputerPrefs } from '#shared/account/computerPrefs.ts'

import { matchesAccelerator } from './accelerators.ts'

interface ShellKeys {
  off: boolean
  search: () => void
  call: () => void
}

/** Listens for this computer's search and call shortcuts, and returns them. */
export function useShellKeys({ off, search, call }: ShellKeys): { search: string; call: string } {
  const [keys, setKeys] = useState(DEFAULT_SHORTCUTS)
  useEffect(() => {
    const { computerPrefs } = window.kivo
    const take = ({ shortcuts }: ComputerPrefs) => setKeys(shortcuts.keys)
    computerPrefs.get().then(take, () => {
      // The usual keys work.
    })
    return computerPrefs.onChange(take)
  }, [])

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target instanceof HTMLElement ? event.target : null
    // The settings record new keys, and updated terms block all but themselves.
    if (off || (target && ('recordingShortcut' in target.dataset || target.closest('.kivo-legal-gate')))) return
    // Search is tested first, so if both shortcuts were the same, the press would search and not
    // call.
    const act = matchesAccelerator(event, keys.search) ? search : matchesAccelerator(event, keys.call) ? call : null
    if (!act) return
    // Only a matched press loses its default action; other typing goes through untouched.
    event.preventDefault()
    act()
  })
  useEffect(() => {
    const hear = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', hear)
    return () => window.removeEventListener('keydown', hear)
  }, [])
  return keys
}
