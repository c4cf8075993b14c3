/*
 * Puts the page of one number next to a narrow column of the practice's numbers. Lines, transfers,
 * fax numbers and numbers that moved away are read here, turned into rows and handed to the list,
 * while the detail comes in as children. The component keeps no state of its own: opening a row
 * only navigates, and `selectedId` comes from the page.
 */
import type { ReactNode } from 'react'

import { useFaxNumbers } from '#renderer/fax/model/useFaxNumbers.ts'
import { useFaxPorts } from '#renderer/fax/numbers/faxPorts.ts'
import { faxNumberPath, transferPath } from '#renderer/lines/linesPaths.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { MovedAwaySection } from '#renderer/porting/out/MovedAwaySection.tsx'
import { useMovedAway } from '#renderer/porting/out/usePortOuts.ts'
import { useTransfers } from '#renderer/porting/useTransfers.ts'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { useNow } from '#ui/useNow.ts'

import { FaxLines, showsFaxLines } from './FaxLines.tsx'
import { briefItem } from './lineItems.ts'
import { LinesSpineList } from './LinesSpineList.tsx'
import { transferItems } from './transferItems.ts'

interface BesideLinesProps {
  admin: boolean
  /** Of the line, or of the number that moved away, that the page is about. */
  selectedId: string
  onNavigate: (path: string) => void
  children: ReactNode
}

/** A page about one number, beside the column of all of them. */
export function BesideLines({ admin, selectedId, onNavigate, children }: BesideLinesProps) {
  // A read without data counts as empty, so the column fills up as answers arrive and the detail
  // never waits for it.
  const lines = useServerLines().data ?? []
  const transfers = useTransfers(admin).data ?? []
  const moved = useMovedAway(admin).data ?? []
  // Gathered in one object because `showsFaxLines` and `FaxLines` must judge by the same reads.
  const fax = { own: useFaxNumbers(), ports: useFaxPorts(admin).ports, admin }
  const now = useNow().getTime()

  // Lines come first, then the numbers still on their way in, whose rows lead back to the lines
  // page with that transfer open.
  const items = [
    ...lines.map((line) => ({
      ...briefItem(line, now),
      // A click on the row that is already open does nothing, which spares a navigation to the
      // same page.
      onOpen: () => line.id !== selectedId && onNavigate(`/lines/${encodeURIComponent(line.id)}`),
    })),
    ...transferItems(transfers, lines, ({ port_id }) => onNavigate(transferPath(port_id))).map((item) => ({
      ...item,
      // The column is too narrow for it, and it does the same as the row.
      action: null,
    })),
  ]
  return (
    <ListDetailLayout
      listLabel="Lines"
      listWidth={236}
      openedId={selectedId}
      onBack={() => onNavigate('/lines')}
      list={
        <LinesSpineList
          items={items}
          selectedId={selectedId}
          onAdd={admin ? () => onNavigate('/lines?add=1') : undefined}
          fax={
            showsFaxLines(fax) && (
              <FaxLines
                {...fax}
                onOpen={(id) => onNavigate(faxNumberPath(id))}
                onAdd={() => onNavigate('/lines?fax=get')}
              />
            )
          }
          extra={
            <MovedAwaySection
              items={moved}
              selectedId={selectedId}
              onOpen={({ id }) => onNavigate(`/lines/moved/${encodeURIComponent(id)}`)}
            />
          }
        />
      }
      detail={children}
    />
  )
}
