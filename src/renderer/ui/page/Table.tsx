import './table.css'
import type { ReactNode } from 'react'

import { cx } from '#ui/cx.ts'

export interface TableProps {
  label: string
  /** The headings. A column of buttons has one that only screen readers get. */
  columns: readonly (string | { spoken: string })[]
  className?: string
  /** The rows. */
  children: ReactNode
}

export const Table = ({ label, columns, className, children }: TableProps) => (
  <table className={cx('kivo-table', className)} aria-label={label}>
    <thead>
      <tr>
        {columns.map((column) =>
          typeof column === 'string' ? (
            <th key={column} scope="col">
              {column}
            </th>
          ) : (
            <th key={column.spoken} scope="col">
              <span className="kivo-spoken">{column.spoken}</span>
            </th>
          ),
        )}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
)

/** The first cell's name of a record, which opens it. */
export const TableName = ({ onClick, children }: { onClick?: () => void; children: ReactNode }) => (
  <button type="button" className="kivo-table__name" onClick={onClick}>
    {children}
  </button>
)
