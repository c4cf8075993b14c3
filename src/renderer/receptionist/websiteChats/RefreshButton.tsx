import { useTransition } from 'react'

import { ActionButton } from '#ui/ActionButton.tsx'
import { RefreshIcon } from '#ui/icons/icons.ts'

/** Reads a list again. */
export function RefreshButton({ what, onRefresh }: { what: string; onRefresh: () => Promise<void> }) {
  const [busy, refresh] = useTransition()
  return (
    <ActionButton look="icon" aria-label={`Refresh ${what}`} busy={busy} onClick={() => refresh(onRefresh)}>
      <RefreshIcon size={16} animated={busy} />
    </ActionButton>
  )
}
