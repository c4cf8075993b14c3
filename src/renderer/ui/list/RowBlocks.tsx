import './rowBlocks.css'
import { Children, useState, type ReactNode } from 'react'

import { blocksOf } from './blocksOf.ts'

/**
 * For long lists. On every frame the browser visits each row, even those it doesn't draw; grouped into blocks, it skips
 * most of them.
 */
export function RowBlocks({ children }: { children: ReactNode }) {
  const [current, setCurrent] = useState(() => ({ children, ...blocksOf(Children.toArray(children), new Map()) }))
  if (current.children !== children) setCurrent({ children, ...blocksOf(Children.toArray(children), current.owners) })
  return current.blocks.map(({ id, rows }) => (
    <div key={id} className="kivo-row-blocks" role="presentation">
      {rows}
    </div>
  ))
}
