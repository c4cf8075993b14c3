/*
 * Loads the number transfers, polls them each minute while one is open, and returns a function
 * that starts a new transfer together with the section to render. The section exists for admins
 * only.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { PortTransfers } from '#renderer/porting/lineOnly/PortTransfers.tsx'
import { PortWizard } from '#renderer/porting/lineOnly/PortWizard.tsx'
import { hasOpenTransfer, visibleTransfers } from '#renderer/porting/portStages.ts'
import { reloadTransfers, useTransfers } from '#renderer/porting/useTransfers.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { usePolling } from '#ui/usePolling.ts'

export interface NumberTransfersProps {
  admin: boolean
  lines: readonly KnownLine[]
  onLinesChanged: () => unknown
}

/** The numbers on their way in, with the dialog that brings another. */
export function useNumberTransfers({ admin, lines, onLinesChanged }: NumberTransfersProps) {
  const { data: ports = [] } = useTransfers(admin)
  usePolling(reloadTransfers, MINUTE_MS, hasOpenTransfer(ports))
  // Null means closed, `{ resume: null }` a new transfer, and `{ resume: port }` one to continue.
  const [wizard, setWizard] = useState<{ resume: PortRecord | null } | null>(null)

  // Lines of finished transfers that `lines` doesn't hold yet. Joined to a string, they are
  // compared by value: a reload that again finds a and b gives "a b" and doesn't run the effect a
  // second time.
  const arrived = ports
    .flatMap(({ stage, line_id }) => (stage === 'done' && line_id ? [line_id] : []))
    .filter((lineId) => lines.every(({ id }) => id !== lineId))
    .join(' ')
  // Calls the newest onLinesChanged without making it a dependency, so a new callback alone
  // doesn't trigger the effect.
  const showArrived = useEffectEvent(() => void onLinesChanged())
  useEffect(() => {
    if (arrived) showArrived()
  }, [arrived])

  return {
    start: () => setWizard({ resume: null }),
    section: admin && (
      <>
        <PortTransfers
          ports={visibleTransfers(ports)}
          onContinue={(resume) => setWizard({ resume })}
          onChanged={() => void reloadTransfers()}
        />
        <PortWizard
          open={wizard !== null}
          resume={wizard?.resume ?? null}
          onChanged={() => void reloadTransfers()}
          onClose={() => {
            setWizard(null)
            void reloadTransfers()
          }}
        />
      </>
    ),
  }
}
