import { useRef, type ReactNode } from 'react'

import { useRowStops } from './useRowStops.ts'

/** Holds the `ListRow`s, or the `Table`, of a list that may grow long. */
export function ListRows({ children }: { children: ReactNode }) {
  const list = useRef<HTMLDivElement>(null)
  const stops = useRowStops(list, '.kivo-row, tbody tr')
  return (
    <div ref={list} {...stops}>
      {children}
    </div>
  )
}
