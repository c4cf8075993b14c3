import './listheader.css'
import type { ReactNode } from 'react'

/** Stands above a run of rows, such as a day above its calls. */
export function ListHeader({ children }: { children: ReactNode }) {
  return (
    <div className="kivo-listheader" role="presentation">
      {children}
    </div>
  )
}
