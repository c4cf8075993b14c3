import { openTransfers, shortUtcDate } from '#renderer/porting/portStages.ts'
import { useTransfers } from '#renderer/porting/useTransfers.ts'
import type { PortRecord, PortStage } from '#shared/lines/porting.ts'

const FAX_SECTION_FIRST_AFTER = 6

/** Below a long list of phone lines, the fax section would be out of sight. */
export const faxSectionFirst = (rows: number): boolean => rows > FAX_SECTION_FIRST_AFTER

/** A request that nobody sends, or that was sent back, doesn't move: it lapses. */
const HELD_UP: Partial<Record<PortStage, string>> = {
  draft: 'not sent yet',
  needs_corrections: 'needs a fix',
  cancelling: 'cancelling the move',
}
export const faxPortState = ({ stage }: PortRecord): string => HELD_UP[stage] ?? 'moving to Kivo'

export const moveDayOf = ({ foc_date }: PortRecord): string => shortUtcDate(foc_date)

/** The fax numbers that are moving in. A failed read counts as none, since it only decides which offer is shown. */
export function useFaxPorts(enabled: boolean): { ports: PortRecord[]; loading: boolean } {
  const { data = [], loading } = useTransfers(enabled)
  return { ports: openTransfers(data).filter(({ kind }) => kind === 'fax'), loading }
}
