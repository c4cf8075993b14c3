/*
 * Keeps each practice's messaging settings and quick replies, and answers the requests that read
 * or change them. Both records are made when first asked for and then changed in place. Signed-in
 * callers may read them, but changes need an admin. Changes to the replies go through
 * `changeReplies`, which checks the caller, runs the change, signals it to the practice and
 * answers with the list as it now stands.
 */
import { randomUUID } from 'node:crypto'

import { isRecordObject, listOf, recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { isAdmin } from '#standin/lines.ts'
import { ok, refuse, type Answer, type Request, type Routes } from '#standin/router.ts'
import { signedIn, type Caller, type World } from '#standin/world.ts'

import { practiceDetailsOf } from './practiceDetails.ts'

const MOST_QUICK_REPLIES = 50

interface StoredReply {
  id: string
  label: string
  body: string
}

export const quickRepliesOf = (world: World, practiceId: string) =>
  (world.feature<Record<string, StoredReply[]>>('quickReplies', () => ({}))[practiceId] ??= [])

export const messagingSettingsOf = (world: World, practiceId: string) =>
  (world.feature<Record<string, ReturnType<typeof firstSettings>>>('messagingSettings', () => ({}))[practiceId] ??=
    firstSettings())

/**
 * Builds a new object on each call, because the PUT route changes the parts in place. With one
 * shared constant, a change in one practice would show up in the others.
 */
const firstSettings = () => ({
  quiet_hours: { enabled: true, start: '08:00', end: '20:00' },
  reminders: { enabled: true, hours_before: [24], channels: { sms: true, email: false } },
  link_previews: { enabled: true },
})

/**
 * Blankness is judged on the trimmed text, but length on the text as given, which is also how it
 * is stored. A label of 40 characters passes and one of 41 is refused.
 */
function refusalOfReply(given: unknown): Answer | null {
  const { label, body } = wordsIn(given)
  if (!label.trim() || !body.trim()) return refuse(400, 'INVALID_BODY')
  if (label.length > 40) return refuse(400, 'LABEL_TOO_LONG')
  return body.length > 1000 ? refuse(400, 'BODY_TOO_LONG') : null
}

const wordsIn = (given: unknown) => ({ label: textOf(recordOf(given).label), body: textOf(recordOf(given).body) })

/**
 * Adds all the given replies or none. With 48 stored, two more fit and three are refused; after
 * that, the first invalid reply refuses the whole import before anything is pushed.
 */
function addReplies(replies: StoredReply[], given: unknown[]): Answer | null {
  if (replies.length + given.length > MOST_QUICK_REPLIES) return refuse(409, 'QUICK_REPLIES_FULL')
  const refusal = given.map(refusalOfReply).find(Boolean) ?? null
  if (!refusal) replies.push(...given.map((one) => ({ id: randomUUID(), ...wordsIn(one) })))
  return refusal
}

/** The practice's messaging settings and quick replies. */
export function messagingSettingRoutes(world: World): Routes {
  const settings = (caller: Caller) =>
    ok({
      ...messagingSettingsOf(world, caller.practiceId),
      timezone: practiceDetailsOf(world, caller.practiceId).timezone,
      can_edit: isAdmin(world, caller),
    })
  const list = (caller: Caller) =>
    ok({ quick_replies: quickRepliesOf(world, caller.practiceId), can_edit: isAdmin(world, caller) })

  /** `change` gives a refusal, or null once it has changed the list. */
  const changeReplies = (change: (replies: StoredReply[], request: Request) => Answer | null) =>
    signedIn(world, (request, caller) => {
      if (!isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED')
      // The change gets the stored list itself, so it has to edit that array in place.
      const refusal = change(quickRepliesOf(world, caller.practiceId), request)
      if (refusal) return refusal
      world.signal({ type: 'envelope:new', content_type: 'quick_replies' }, { practiceId: caller.practiceId })
      return list(caller)
    })

  return {
    'GET /practice/messaging-settings': signedIn(world, (_request, caller) => settings(caller)),
    'PUT /practice/messaging-settings': signedIn(world, ({ body }, caller) => {
      if (!isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED')
      for (const part of ['quiet_hours', 'reminders', 'link_previews'] as const) {
        const change = recordOf(body)[part]
        // Merges one level deep: settings left out of a part stay, but a nested value such as
        // `channels` is replaced whole.
        if (isRecordObject(change)) Object.assign(messagingSettingsOf(world, caller.practiceId)[part], change)
      }
      return settings(caller)
    }),

    'GET /practice/quick-replies': signedIn(world, (_request, caller) => list(caller)),
    'POST /practice/quick-replies': changeReplies((replies, { body }) => addReplies(replies, [body])),
    'POST /practice/quick-replies/import': changeReplies((replies, { body }) =>
      addReplies(replies, listOf(recordOf(body).replies)),
    ),
    'PUT /practice/quick-replies/order': changeReplies((replies, { body }) => {
      const ids = textsIn(recordOf(body).ids)
      // Replies that `ids` doesn't name share the last place and keep their present order, as the
      // sort is stable. With replies a, b, c, d and ids c, a, the places are 1, 2, 0, 2, which
      // gives c, a, b, d.
      const place = ({ id }: StoredReply) => (ids.includes(id) ? ids.indexOf(id) : ids.length)
      replies.sort((one, other) => place(one) - place(other))
      return null
    }),
    'PATCH /practice/quick-replies/:id': changeReplies((replies, { params, body }) => {
      const reply = replies.find(({ id }) => id === params.id)
      const refusal = reply ? refusalOfReply(body) : refuse(404, 'NOT_FOUND')
      if (reply && !refusal) Object.assign(reply, wordsIn(body))
      return refusal
    }),
    'DELETE /practice/quick-replies/:id': changeReplies((replies, { params }) => {
      const place = replies.findIndex(({ id }) => id === params.id)
      // Without this check, the -1 of a failed search would make `splice` remove the last reply.
      if (place < 0) return refuse(404, 'NOT_FOUND')
      replies.splice(place, 1)
      return null
    }),
  }
}
