import { openTransfers, transferRow } from '#renderer/porting/portStages.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { PortRecord } from '#shared/lines/porting.ts'

import type { LinesListItem } from './lineItems.ts'

/** The rows of the numbers that are on their way in. Fax numbers have a section of their own. */
export function transferItems(
  ports: readonly PortRecord[],
  lines: readonly ServerLine[],
  open: (port: PortRecord) => void,
): LinesListItem[] {
  return (
    openTransfers(ports)
      .filter(({ kind }) => kind !== 'fax')
      // The lines may have been read after the number became one.
      .filter((port) => !lines.some(({ telnyx_number }) => samePhone(telnyx_number, port.phone_number)))
      .map((port) => {
        const { text, tone, action } = transferRow(port)
        const onOpen = () => open(port)
        const name = port.display_name || 'Line'
        const number = formatPhone(port.phone_number)
        return {
          id: port.port_id,
          name,
          number,
          detail: text,
          dot: tone === 'urgent' ? 'urgent' : null,
          ariaLabel: `${name}, ${number}. ${text}. ${action}`,
          onOpen,
          action: { label: action, onClick: onOpen },
        }
      })
  )
}
