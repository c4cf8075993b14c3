import { forwardNumbers, type RoutedLine } from '#shared/lineRouting.ts'
import { samePhone } from '#shared/phone.ts'

/** A line that forwards to itself lets no caller through. */
export function refuseOwnNumber(lineNumber: string | undefined, change: RoutedLine): void {
  if (forwardNumbers(change, Date.now()).some((to) => samePhone(to, lineNumber)))
    throw new Error('Calls can’t be forwarded to the line’s own number. Enter another one.')
}
