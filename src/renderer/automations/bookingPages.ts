/*
 * Narrows the sendable links to forms with scheduling, reading untyped records, so a link counts
 * only when `has_scheduling` is exactly true.
 */
import { recordOf, textOf } from '#shared/values/read.ts'

export interface BookingPage {
  id: string
  name: string
}

/** The published forms with a booking step. */
export async function readBookingPages(): Promise<BookingPage[]> {
  const links = (await window.kivo.lines.listSendableLinks()).map(recordOf)
  return links
    .filter(({ kind, has_scheduling }) => kind === 'form' && has_scheduling === true)
    .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }))
}
