import { createElement, type ReactNode } from 'react'

/** One mark of a drawing on the grid of 24 by 24 units: its tag, its SVG attributes and, in groups, what it holds. */
export type IconNode = readonly [
  tag: 'path' | 'circle' | 'ellipse' | 'rect' | 'g',
  attributes: Readonly<Record<string, string | number>>,
  children?: readonly IconNode[],
]

const propertyOf = (attribute: string) =>
  attribute === 'class' ? 'className' : attribute.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())

export function renderIconNode(nodes: readonly IconNode[]): ReactNode {
  return nodes.map(([tag, attributes, children], at) => {
    const properties = Object.entries(attributes).map(([name, value]) => [propertyOf(name), value])
    return createElement(tag, { key: at, ...Object.fromEntries(properties) }, children && renderIconNode(children))
  })
}
