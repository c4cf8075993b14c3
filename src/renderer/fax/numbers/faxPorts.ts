import { useLoad } from '#renderer/data/useLoad.ts'
import { formatDate } from '#shared/day.ts'
import { listOf, recordOf, textOf, textOrNull } from '#shared/read.ts'

const FAX_SECTION_FIRST_AFTER = 6

/** What the fax screens read of a request to move a number in. */
export interface FaxPort {
  port_id: string
  phone_number: string
  display_name?: string | null | undefined
  stage: string
  submitted_at?: string | null | undefined
  /** The move day, as midnight UTC. */
  foc_date?: string | null | undefined
  can_cancel?: boolean | undefined
}

const faxPortOpen = ({ kind, stage }: { kind?: unknown; stage?: unknown }): boolean =>
  kind === 'fax' && !['done', 'cancelled', 'expired'].includes(textOf(stage))

/** Read in local time, the day would be one too early in the Americas. */
export const moveDayOf = ({ foc_date }: FaxPort): string => formatDate(Date.parse(foc_date ?? ''), 'monthDay', 'UTC')

/** Below a long list of phone lines, the fax section would be out of sight. */
export const faxSectionFirst = (rows: number): boolean => rows > FAX_SECTION_FIRST_AFTER

async function readFaxPorts(): Promise<FaxPort[]> {
  return listOf(await window.kivo.porting.list())
    .map(recordOf)
    .filter(faxPortOpen)
    .map(({ port_id, phone_number, stage, foc_date }) => ({
      port_id: textOf(port_id),
      phone_number: textOf(phone_number),
      stage: textOf(stage),
      foc_date: textOrNull(foc_date),
    }))
}

/** The fax numbers that are moving in. A failed read counts as none, since it only decides which offer is shown. */
export function useFaxPorts(enabled: boolean): { ports: FaxPort[]; loading: boolean } {
  const { data = [], loading } = useLoad({ key: ['fax', 'ports'], load: readFaxPorts, enabled })
  return { ports: data, loading }
}
