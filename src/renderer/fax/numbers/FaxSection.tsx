/*
 * Lists the practice's fax numbers and the ones moving in, and for an admin a row that adds
 * another. The selection is owned by the host: a click reports the wanted view through onView, and
 * the view that comes back marks the row.
 */
import './faxNumbers.css'
import type { FaxNumbersState } from '#renderer/fax/model/faxHooks.ts'
import { formatPhone } from '#shared/phone.ts'
import type { PortRecord } from '#shared/porting.ts'
import { dots } from '#shared/words.ts'
import { FaxIcon, HourglassIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { SectionMarker } from '#ui/spine/SectionMarker.tsx'

import { faxPortState } from './faxPorts.ts'

/** What the right side of the Lines page shows for fax. */
export type FaxView = { kind: 'number' | 'port'; id: string } | { kind: 'get'; id?: never } | null

export interface FaxSectionProps {
  own: FaxNumbersState
  ports: readonly PortRecord[]
  admin: boolean
  view: FaxView
  onView: (view: FaxView) => void
}

/**
 * Exported so that a host can ask the same question that the section asks itself. Nothing shows
 * until the numbers are loaded, or when fax is off. An admin then sees it even when it is empty,
 * for the add row; others need an error to retry or at least one entry, so 0 numbers and 1 port is
 * enough.
 */
export const showsFaxSection = ({ own, ports, admin }: Pick<FaxSectionProps, 'own' | 'ports' | 'admin'>): boolean =>
  own.loaded && !own.off && (admin || own.error !== null || own.numbers.length + ports.length > 0)

export function FaxSection(props: FaxSectionProps) {
  const { own, ports, admin, view, onView } = props
  if (!showsFaxSection(props)) return null
  // Gives a row its selected state and its click. Kind and id must both match, because a number
  // and a port could share an id. For the add row both ids are undefined, so the kind alone
  // decides.
  const opens = (next: NonNullable<FaxView>) => ({
    selected: view?.kind === next.kind && view.id === next.id,
    onClick: () => onView(next),
  })
  return (
    <section className="kivo-fax-numbers__section" aria-label="Fax">
      <SectionMarker>Fax</SectionMarker>
      {own.error ? (
        <p role="alert">
          Your fax numbers didn’t load. <LinkButton onClick={() => void own.reload()}>Try again</LinkButton>
        </p>
      ) : (
        <>
          {own.numbers.map(({ id, displayName, phoneNumber }) => (
            <ListRow
              key={id}
              icon={<FaxIcon size={16} />}
              title={displayName}
              subtitle={dots(formatPhone(phoneNumber), 'receiving')}
              {...opens({ kind: 'number', id })}
            />
          ))}
          {ports.map((port) => (
            <ListRow
              key={port.port_id}
              icon={<HourglassIcon size={16} />}
              title={port.display_name || 'Fax'}
              subtitle={dots(formatPhone(port.phone_number), faxPortState(port))}
              urgent={port.stage === 'needs_corrections'}
              {...opens({ kind: 'port', id: port.port_id })}
            />
          ))}
          {admin && <ListRow icon={<PlusIcon size={16} />} title="Add a fax number" {...opens({ kind: 'get' })} />}
        </>
      )}
    </section>
  )
}
