/*
 * Answers the requests about a line's AI receptionist: its configuration, its own questions and
 * answers, the people and lines it can transfer to, and the screening of new callers. The
 * configuration, the answers and the screening are fields of the line, read from `line.fields` and
 * written through `setFields`. Transfer options and the greeting are put together from the
 * practice's records on each request. Reading is open to those who may use the line, and changes
 * go through `ofLineAsAdmin`.
 */
import { randomUUID } from 'node:crypto'

import { defaultScreeningConfig, MAX_CUSTOM } from '#shared/calls/callScreening.ts'
import type { LineFaq } from '#shared/practice/receptionist.ts'
import { webLink } from '#shared/values/links.ts'
import { isRecordObject, listOf, recordOf, textOf } from '#shared/values/read.ts'
import { profileOf } from '#standin/account/profile.ts'
import { lineRecords, ofLine, ofLineAsAdmin, setFields, type Line } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { fullName, type World } from '#standin/world.ts'

import { refuseFields } from './refuseFields.ts'

const faqsOf = (line: Line) => (line.fields?.ai_faqs ?? []) as LineFaq[]

/** What the AI receptionist of a line says and may do, its own answers, and how the line screens new callers. */
export function lineReceptionistRoutes(world: World): Routes {
  // These arrays are picked up once, when the routes are built. Records have to be changed in
  // place, as a replaced array would go unseen here.
  const { people, practices, memberships } = world.records

  function transferOptions({ practiceId }: Line) {
    // Gives a list with the name, or an empty one for an unknown person, so that `flatMap` leaves
    // out memberships and line members without a person's record.
    const nameOf = (sub: string) => people.filter((one) => one.sub === sub).map(fullName)
    return {
      people: memberships
        .filter((one) => one.practiceId === practiceId)
        .flatMap(({ sub, role }) =>
          nameOf(sub).map((name) => ({ user_id: sub, name, role, has_mobile: profileOf(world, sub).mobile !== null })),
        ),
      lines: lineRecords(world)
        .filter((one) => one.practiceId === practiceId)
        .map(({ id, displayName, members }) => ({
          line_id: id,
          name: displayName,
          members: members.flatMap(nameOf),
        })),
    }
  }

  function screeningGreeting({ practiceId }: Line) {
    const practice_name = practices.find(({ id }) => id === practiceId)?.displayName ?? ''
    const text = `Thanks for calling ${practice_name}. I’m an automated assistant. Are you a client here, or would you like to become one?`
    return { practice_name, text }
  }

  return {
    'GET /lines/:id/ai-assistant': ofLine(world, (line) => ok({ data: line.fields?.ai_assistant_config ?? null })),
    'PATCH /lines/:id/ai-assistant': ofLineAsAdmin(world, (line, { body }) => {
      const config = recordOf(body).ai_assistant_config
      if (!isRecordObject(config)) return refuse(422, 'INVALID_BODY')
      // Gathers the bad links with their positions, so a bad second action is reported at
      // `actions`, 1, `url`. One of them refuses the request before anything is stored.
      const badLinks = listOf(config.actions).flatMap((action, at) =>
        webLink(recordOf(action).url) ? [] : { path: ['actions', at, 'url'], message: 'Use a link with https://.' },
      )
      const refusal = refuseFields(badLinks)
      if (refusal) return refusal
      // The record is replaced whole: what the caller leaves out is gone.
      setFields(line, { ai_assistant_config: config })
      return ok({ data: config })
    }),

    'GET /lines/:id/ai-learning': ofLine(world, (line) => ok({ data: { faqs: faqsOf(line) } })),
    'POST /lines/:id/ai-learning/feedback': ofLine(world, () => ok()),
    'POST /lines/:id/ai-learning/faq': ofLineAsAdmin(world, (line, { body }) => {
      const { question, answer, category } = recordOf(body)
      const faq = { id: randomUUID(), question: textOf(question), answer: textOf(answer), category: textOf(category) }
      // Builds a new list and hands it to `setFields`, as the other changes to the answers do, and
      // leaves the old array untouched.
      setFields(line, { ai_faqs: [...faqsOf(line), faq] })
      return ok({ data: faq })
    }),
    'PATCH /lines/:id/ai-learning/faq/:faq': ofLineAsAdmin(world, (line, { params, body }) => {
      if (!faqsOf(line).some(({ id }) => id === params.faq)) return refuse(404, 'FAQ_NOT_FOUND')
      const { question, answer } = recordOf(body)
      // The category isn't among the changed fields, so it stays as it was first given.
      const changed = { question: textOf(question), answer: textOf(answer) }
      setFields(line, { ai_faqs: faqsOf(line).map((faq) => (faq.id === params.faq ? { ...faq, ...changed } : faq)) })
      return { status: 204 }
    }),
    'DELETE /lines/:id/ai-learning/faq/:faq': ofLineAsAdmin(world, (line, { params }) => {
      // An id that isn't in the list changes nothing and still gets a 204, so a repeated delete
      // succeeds.
      setFields(line, { ai_faqs: faqsOf(line).filter((faq) => faq.id !== params.faq) })
      return { status: 204 }
    }),
    'GET /lines/:id/ai-transfer-options': ofLine(world, (line) => ok({ data: transferOptions(line) })),

    'GET /lines/:id/call-screening': ofLine(world, (line) =>
      ok({ config: line.fields?.call_screening ?? defaultScreeningConfig(), greeting: screeningGreeting(line) }),
    ),
    'PUT /lines/:id/call-screening': ofLineAsAdmin(world, (line, { body }) => {
      const config = recordOf(recordOf(body).config)
      const given = listOf(config.categories).map(recordOf)
      // Built-in categories don't count towards the limit. One that doesn't say `builtin: true`
      // counts as the practice's own.
      if (given.filter((category) => category.builtin !== true).length > MAX_CUSTOM)
        return refuse(422, 'TOO_MANY_CATEGORIES')
      // An empty list passes this check, so a line can be saved without categories.
      if (!given.every(({ name, description }) => textOf(name) && textOf(description)))
        return refuse(422, 'INVALID_SCREENING', {}, 'Each category needs a name and who it is.')
      // The new id comes before the spread, so a category that already has an id keeps it and just
      // the new ones get a random one.
      const categories = given.map((category) => ({ id: randomUUID(), ...category }))
      setFields(line, { call_screening: { ...config, categories } })
      return ok({ config: line.fields?.call_screening })
    }),
  }
}
