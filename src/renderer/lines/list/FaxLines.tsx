/*
 * Builds the fax section of the column from two sources: the practice's own fax numbers and those
 * still being transferred in. `row` gives both the same shape, so the section needn't know which
 * kind it shows. The parent asks `showsFaxLines` first and renders the component only when that is
 * true.
 */
import type { FaxNumbersState } from '#renderer/fax/model/useFaxNumbers.ts'
import { faxPortState } from '#renderer/fax/numbers/faxPorts.ts'
import { lineMoveWords } from '#renderer/porting/out/portOutWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { toLinePortOut } from '#shared/lines/portOut.ts'
import { capitalize } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import type { LinesListItem } from './lineItems.ts'
import { LinesSection } from './LinesSection.tsx'

export interface FaxLinesProps {
  own: FaxNumbersState
  /** Fax numbers on their way in. */
  ports: readonly PortRecord[]
  admin: boolean
  selectedId?: string | undefined
  onOpen: (id: string) => void
  onAdd: () => void
}

/**
 * Admins see the section even when it is empty, because they can add a number. Others see it once
 * there is something in it: no numbers and one transfer give 0 + 1 > 0. A failed read shows it as
 * well, so that the retry can be reached.
 */
export const showsFaxLines = ({ own, ports, admin }: Pick<FaxLinesProps, 'own' | 'ports' | 'admin'>): boolean =>
  own.loaded && !own.off && (admin || own.error !== null || own.numbers.length + ports.length > 0)

/** The fax numbers in the column of all numbers. */
export function FaxLines({ own, ports, admin, selectedId, onOpen, onAdd }: FaxLinesProps) {
  const now = useNow().getTime()
  function row(id: string, name: string, phone: string, state: string, urgent = false): LinesListItem {
    const number = formatPhone(phone)
    return {
      id,
      name,
      number,
      detail: capitalize(state),
      dot: urgent ? 'urgent' : null,
      ariaLabel: `${name}, ${number}. ${capitalize(state)}`,
      onOpen: () => onOpen(id),
    }
  }
  // An own number reads “Receiving” unless it is moving away. Only a transfer that needs
  // corrections gets the urgent dot.
  const items = [
    ...own.numbers.map(({ id, displayName, phoneNumber, portOut }) =>
      row(id, displayName, phoneNumber, lineMoveWords(toLinePortOut(portOut), now) ?? 'receiving'),
    ),
    ...ports.map((port) =>
      row(
        port.port_id,
        port.display_name || 'Fax',
        port.phone_number,
        faxPortState(port),
        port.stage === 'needs_corrections',
      ),
    ),
  ]
  // Also decides about the add button below, which is left out while the list of existing numbers
  // is unknown.
  const failed = own.error && (
    <p className="kivo-lines-list__note" role="alert">
      Your fax numbers didn’t load. <LinkButton onClick={() => void own.reload()}>Try again</LinkButton>
    </p>
  )
  return (
    <LinesSection
      title="Fax"
      items={items}
      selectedId={selectedId}
      add={admin && !failed ? { label: 'Add a fax number', onClick: onAdd } : undefined}
      body={failed}
    />
  )
}
