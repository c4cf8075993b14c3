import { randomUUID } from 'node:crypto'

import { HOUR_MS } from '#shared/day.ts'
import { recordOf, textOrNull } from '#shared/read.ts'
import { safeVideoLink } from '#shared/videoLink.ts'
import { adminsOnly } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

/** A hosted form with a booking step that keeps hours of its own. */
interface BookingPage {
  id: string
  practiceId: string
  name: string
  url: string
  video_link: string | null
}

interface PageBooking extends Record<string, unknown> {
  hold_id: string
  form_id: string
  slot_start: string
  status: string
}

export const bookingPages = (world: World) => world.feature<BookingPage[]>('bookingPages', () => [])
export const pageBookings = (world: World) => world.feature<PageBooking[]>('pageBookings', () => [])

export function bookOnPage(world: World, page: BookingPage, at: number, client: { name: string; phone: string }): void {
  pageBookings(world).push({
    hold_id: randomUUID(),
    form_id: page.id,
    form_name: page.name,
    slot_start: new Date(at).toISOString(),
    slot_end: new Date(at + HOUR_MS / 2).toISOString(),
    status: 'confirmed',
    client_name: client.name,
    client_phone: client.phone,
    held_at: timestamp(world),
  })
}

export function bookingPageRoutes(world: World): Routes {
  const pagesOf = (practiceId: string) => bookingPages(world).filter((page) => page.practiceId === practiceId)
  return {
    'GET /forms/sendable-links': signedIn(world, (_request, { practiceId }) =>
      ok({ data: pagesOf(practiceId).map((page) => ({ ...page, kind: 'form', has_scheduling: true })) }),
    ),
    'PUT /forms/:id/video-link': adminsOnly(world, ({ params, body }, { practiceId }) => {
      const page = pagesOf(practiceId).find(({ id }) => id === params.id)
      const video_link = textOrNull(recordOf(body).video_link)
      if (!page) return refuse(404, 'FORM_NOT_FOUND', {}, 'This form is gone.')
      if (video_link !== safeVideoLink(video_link)) return refuse(422, 'INVALID_LINK', {}, 'Use an https:// link.')
      page.video_link = video_link
      return ok({ video_link })
    }),
  }
}
