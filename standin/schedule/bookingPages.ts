// A booking page is a hosted form with a booking step.
import { randomUUID } from 'node:crypto'

import { schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { safeVideoLink } from '#shared/schedule/videoLink.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { listOf, recordOf, textOrNull } from '#shared/values/read.ts'
import { hostedForms, ofForm, practiceOf, type HostedForm } from '#standin/forms/formRecords.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import { pageBookings } from './records.ts'

/**
 * The first element of type 'scheduling' counts as the booking step, and undefined means that the
 * form has none. The video-link route writes to the object found here, so it has to be the one
 * held in form_spec and not a copy.
 */
const bookingStepOf = ({ config }: HostedForm) =>
  listOf(recordOf(config?.form_spec).elements)
    .map(recordOf)
    .find(({ type }) => type === 'scheduling')

const pageSettingsOf = (form: HostedForm) => schedulingConfigFrom(recordOf(bookingStepOf(form)?.scheduling_config))

/**
 * Stores the booking without checking that the time is open. The end is worked out once from the
 * page's slot length, so a 45-minute page turns 15:00 into 15:45, and a later change of length
 * leaves it alone. The status 'confirmed' is what makes bookedTimes count it.
 */
export function bookOnPage(world: World, form: HostedForm, at: number, client: { name: string; phone: string }): void {
  pageBookings(world).push({
    hold_id: randomUUID(),
    form_id: form.form_id,
    form_name: form.name,
    slot_start: new Date(at).toISOString(),
    slot_end: new Date(at + pageSettingsOf(form).slot_duration_minutes * MINUTE_MS).toISOString(),
    status: 'confirmed',
    client_name: client.name,
    client_phone: client.phone,
    held_at: timestamp(world),
  })
}

export function bookingPageRoutes(world: World): Routes {
  const linkTo = (form: HostedForm) => ({
    id: form.form_id,
    kind: 'form',
    name: form.name,
    url: `${world.origin()}/f/${practiceOf(world, form.practiceId)?.slug}/${form.form_slug}`,
    has_scheduling: bookingStepOf(form) !== undefined,
    video_link: pageSettingsOf(form).video_link ?? null,
  })
  return {
    'GET /forms/sendable-links': signedIn(world, (_request, { practiceId }) =>
      ok({
        data: hostedForms(world)
          .filter((form) => form.practiceId === practiceId && form.is_enabled && form.hosted_page_enabled)
          .map(linkTo),
      }),
    ),
    'PUT /forms/:id/video-link': ofForm(world, (form, { body }) => {
      const [step, video_link] = [bookingStepOf(form), textOrNull(recordOf(body).video_link)]
      if (!step) return refuse(404, 'NO_CALENDAR', {}, 'This form has no booking step.')
      // A link passes only if safeVideoLink gives it back unchanged; one that it would alter is
      // refused, not stored in altered form.
      if (video_link !== safeVideoLink(video_link)) return refuse(422, 'INVALID_LINK', {}, 'Use an https:// link.')
      const modality_options = video_link ? ['in_person', 'virtual'] : []
      // The parsed settings are written back into the form's own step, where the next
      // pageSettingsOf call reads them. The modality options are rewritten along with the link, so
      // clearing the link empties them too.
      step.scheduling_config = { ...pageSettingsOf(form), video_link, modality_options }
      return ok({ video_link })
    }),
  }
}
