/*
 * Serves what is known of a practice in two parts: an editable record kept per practice, and
 * values worked out from its settings on each read. A write is checked in full, then merged into
 * the stored record, so the next read shows it. A second pair of routes keeps how much of the
 * address is told, in one map shared by the practices and keyed by their ids. Reads need a
 * signed-in caller; both writes go through `adminsOnly`.
 */
import { randomUUID } from 'node:crypto'

import { hoursSummary, practiceHoursOf as readHours } from '#shared/lines/practiceHours.ts'
import { formatAddressLine } from '#shared/practice/businessDetails.ts'
import type { KnowledgeFromSettings, PracticeKnowledge } from '#shared/practice/receptionist.ts'
import { isRecordObject, listOf, oneOf, recordOf, textOf } from '#shared/values/read.ts'
import { practiceHoursOf } from '#standin/lineControls.ts'
import { adminsOnly, isAdmin, lineRecords } from '#standin/lines.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, type Caller, type World } from '#standin/world.ts'

import { refuseFields } from './refuseFields.ts'

/**
 * Counts the marked faqs in the body of one write, not those already stored.
 */
const MAX_SUGGESTED = 3
const ADDRESS_PARTS = ['street', 'line2', 'city', 'state', 'postal_code'] as const

export const knowledgeOf = (world: World, practiceId: string) =>
  world.feature<PracticeKnowledge>(`knowledge:${practiceId}`, () => ({}))

/**
 * Built anew on each call, so a changed setting shows without a write here. The phone is that of
 * the practice's first line in list order, and a practice without lines gets an empty text.
 */
function fromSettings(world: World, practiceId: string): KnowledgeFromSettings {
  const { business } = practiceDetailsOf(world, practiceId)
  const address = formatAddressLine(business)
  return {
    practice_name: world.records.practices.find(({ id }) => id === practiceId)?.displayName ?? '',
    phone: lineRecords(world).find((line) => line.practiceId === practiceId)?.number ?? '',
    hours: hoursSummary(readHours(practiceHoursOf(world, practiceId)), { ampm: true }) ?? '',
    address,
    business_address: address,
    business_address_parts: Object.fromEntries(ADDRESS_PARTS.map((part) => [part, textOf(business[part])])),
  }
}

/** What every AI receptionist and the website chat know of a practice, and how much of its address they tell. */
export function practiceKnowledgeRoutes(world: World): Routes {
  const locations = () => world.feature<Record<string, string>>('clientLocations', () => ({}))
  const locationOf = (caller: Caller) => ({
    client_location: {
      mode: locations()[caller.practiceId] ?? 'full',
      is_set: caller.practiceId in locations(),
      can_edit: isAdmin(world, caller),
    },
  })

  return {
    'GET /practice/ai-knowledge': signedIn(world, (_request, { practiceId }) =>
      ok({ data: knowledgeOf(world, practiceId), from_settings: fromSettings(world, practiceId) }),
    ),
    'PATCH /practice/ai-knowledge': adminsOnly(world, ({ body }, { practiceId }) => {
      if (!isRecordObject(body)) return refuse(422, 'INVALID_BODY')
      const videos = listOf(body.help_videos).map(recordOf)
      // Keeps positions, not faqs, because the refusal must point at them. With faqs 0, 2, 3 and 5
      // marked, `slice(3)` leaves 5, and the path becomes faqs, 5, suggest.
      const suggested = listOf(body.faqs).flatMap((faq, at) => (recordOf(faq).suggest === true ? at : []))
      const refusal = refuseFields([
        ...videos.flatMap(({ url }, at) =>
          textOf(url).startsWith('https://') ? [] : { path: ['help_videos', at, 'url'], message: 'Must use HTTPS' },
        ),
        ...suggested.slice(MAX_SUGGESTED).map((at) => ({ path: ['faqs', at, 'suggest'], message: 'Too many' })),
      ])
      // Must come before the merge, so that a refused write leaves the stored record as it was.
      if (refusal) return refusal
      // The spread comes last, so a video that already has an id keeps it, and only new ones get a
      // random one.
      const withIds = videos.map((video) => ({ id: randomUUID(), ...video }))
      // Changes the stored object in place. Lists are replaced whole, not joined. Without
      // `help_videos` in the body the last argument is false, which `Object.assign` ignores, so
      // the stored videos stay.
      const knowledge = Object.assign(
        knowledgeOf(world, practiceId),
        body,
        'help_videos' in body && { help_videos: withIds },
      )
      return ok({ data: knowledge })
    }),

    'GET /practice/client-location': signedIn(world, (_request, caller) => ok(locationOf(caller))),
    'PUT /practice/client-location': adminsOnly(world, ({ body }, caller) => {
      const mode = oneOf(['full', 'city_state', 'virtual'], recordOf(body).mode)
      if (!mode) return refuse(400, 'INVALID_MODE', {}, 'Choose what the AI says about your address.')
      locations()[caller.practiceId] = mode
      return ok(locationOf(caller))
    }),
  }
}
