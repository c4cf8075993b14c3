import './rowBlocks.css'
import { Children, useState, type ReactNode } from 'react'

import { blocksOf } from './blocksOf.ts'

/**
 * For lists that may grow long. For each frame the browser looks at every row of a list, even at those that it doesn't
 * draw; of blocks, it looks into a few only.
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
