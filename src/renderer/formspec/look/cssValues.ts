/*
 * Turns loosely typed theme values into CSS text and writes them onto a node. The checks and the
 * clamp give undefined for what they refuse, and the setter skips undefined, so a refused value
 * leaves the node's earlier one in force.
 */
import { numberOrNull, textOf } from '#shared/values/read.ts'

export type CssProperties = Record<string, string | number | false | undefined>

const HEX_RE = /^#(?:[\da-f]{6}|[\da-f]{8})$/i
const FONT_RE = /^[\w ,"'-]{1,300}$/

export const checkedColor = (value: unknown): string | undefined => HEX_RE.exec(textOf(value).trim())?.[0]
export const checkedFont = (value: unknown): string | undefined => FONT_RE.exec(textOf(value).trim())?.[0]

export function clamped(value: unknown, min: number, max: number): number | undefined {
  const number = numberOrNull(value)
  return number === null ? undefined : Math.min(Math.max(number, min), max)
}

export const px = (value: number | undefined): string | undefined =>
  numberOrNull(value) === null ? undefined : `${value}px`

/** A property without a value is left as it was. */
export function setProperties<Node extends HTMLElement>(node: Node, properties: CssProperties): Node {
  // Zero passes although it is falsy, because a width or radius of 0 is a real choice.
  for (const [name, value] of Object.entries(properties))
    if (value || value === 0) node.style.setProperty(name, String(value))
  return node
}
