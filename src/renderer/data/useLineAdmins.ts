import { useEffect, useState } from 'react'

import { listOf } from '#shared/read.ts'
import { lineAdmins } from '#ui/states/noLineCopy.ts'

/** Up to three people who can add this person to a line; none while unknown. */
export function useLineAdmins(enabled: boolean): string[] {
  const [names, setNames] = useState<string[]>([])
  useEffect(() => {
    if (!enabled) return
    let wanted = true
    window.kivo.users.list().then(
      (users) => wanted && setNames(lineAdmins(listOf(users))),
      () => {
        // The screen then speaks of "the practice owner or an admin".
      },
    )
    return () => {
      wanted = false
    }
  }, [enabled])
  return names
}
