import { useState } from 'react'

import { useMediaQuery } from '#ui/theme/mediaQuery.ts'

const KEY = 'kivo.sidebarCollapsed'

function readCollapsed(): boolean {
  try {
    return localStorage.getItem(KEY) === '1'
  } catch {
    return false
  }
}

function writeCollapsed(collapsed: boolean): void {
  try {
    localStorage.setItem(KEY, collapsed ? '1' : '0')
  } catch {
    // The choice then holds for this run.
  }
}

/**
 * Whether the sidebar is folded to its icons. A narrow or zoomed window needs the room for its page, so there it folds
 * by itself, and opening it holds only until the window was wide again.
 */
export function useCollapsed(): [collapsed: boolean, toggle: () => void] {
  const narrow = useMediaQuery('(max-width: 999px)')
  const [chosen, setChosen] = useState(readCollapsed)
  const [openInNarrow, setOpenInNarrow] = useState(false)
  if (!narrow && openInNarrow) setOpenInNarrow(false)

  function toggle() {
    if (narrow) return setOpenInNarrow(!openInNarrow)
    writeCollapsed(!chosen)
    setChosen(!chosen)
  }
  return [narrow ? !openInNarrow : chosen, toggle]
}
