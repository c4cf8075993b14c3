import { useRef, type ReactNode } from 'react'

import { KeepPlace } from './KeepPlace.tsx'
import { useRowStops } from './useRowStops.ts'

const ROWS = '.kivo-row, tbody tr'

/** Holds the `ListRow`s, or the `Table`, of a list that may grow long. */
export function ListRows({ children }: { children: ReactNode }) {
  const list = useRef<HTMLDivElement>(null)
  const stops = useRowStops(list, ROWS)
  return (
    <div ref={list} {...stops}>
      <KeepPlace list={list} rowSelector={ROWS}>
        {children}
      </KeepPlace>
    </div>
  )
}
