/*
 * Plays the verification of toll-free numbers with a fixed fee and a review that ends by itself.
 * All state is in the line's nested `toll_free` record, whose stage `set` copies into the status
 * field. A submission moves the stage from `new` to `in_review`, and a later read with `refresh`
 * moves it to `verified` once the review time is over. No timer runs, so without such a read the
 * stage stays as it is.
 */
import { isTollFreeE164 } from '#shared/phone.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { ofLine, ofLineAsAdmin, setFields, type Line } from './lines.ts'
import { ok, refuse, type Routes } from './router.ts'
import { timestamp, type World } from './world.ts'

const FEE_CENTS = 1500
/** How long the phone companies look at it; a real answer takes days. */
const REVIEW_MS = 5000
/** What is looked at, and the field that it concerns. */
const CHECKS = [
  { id: 'content', field: 'use_case', title: 'Kind of texts' },
  { id: 'description', field: 'description', title: 'Description' },
  { id: 'samples', field: 'sample1', title: 'Sample texts' },
  { id: 'opt_in', field: 'message_flow', title: 'How clients agree' },
  { id: 'contact', field: 'contact_email', title: 'Contact person' },
]

/** Toll-free numbers can text only after the carriers have verified them. */
export function tollFreeRoutes(world: World): Routes {
  const stateOf = (line: Line) => recordOf(line.fields?.toll_free)
  // The order matters: the second write reads the stage out of the record that the first has just
  // merged, and would copy the old stage if it came earlier. A consent form stored before any
  // submission leaves the status null.
  const set = (line: Line, state: Record<string, unknown>) => {
    setFields(line, { toll_free: { ...stateOf(line), ...state } })
    setFields(line, { toll_free_verification_status: stateOf(line).stage ?? null })
  }

  function record(line: Line) {
    // A line that was never submitted has no stage and counts as `new`; that alone opens the
    // submission and shows the fee.
    const { content, submitted_at, consent_form, stage = 'new', url } = stateOf(line)
    const isLocal = !isTollFreeE164(line.number)
    return {
      status: stage === 'new' ? null : stage,
      stage,
      reason: null,
      submitted_at: submitted_at ?? null,
      can_submit: stage === 'new',
      message: null,
      fee_cents: stage === 'new' ? FEE_CENTS : 0,
      blockers: isLocal ? [{ code: 'NOT_TOLL_FREE', message: 'This is a local number.' }] : [],
      business: { registered: false },
      options: {
        use_cases: ['Appointments', 'Healthcare Alerts', 'Conversational / Alerts', 'Mixed'],
        volumes: ['100', '1,000', '10,000'],
        use_case_default: 'Mixed',
        volume_default: '1,000',
      },
      contact_defaults: {},
      content: content ?? null,
      defaults: null,
      consent_text: 'I agree to get texts about my appointments.',
      opt_in_page_url: url ?? null,
      consent_form: consent_form ?? null,
    }
  }

  // Tests only that each field holds some text. Blanks don't count: a description of three spaces
  // is trimmed to nothing and fails.
  const checksOf = (content: unknown) =>
    CHECKS.map(({ id, field, title }) => {
      const missing = !textOf(recordOf(content)[field]).trim()
      return { id, title, status: missing ? 'fail' : 'pass', detail: missing ? 'This is missing.' : '' }
    })

  return {
    'GET /lines/:id/toll-free-verification': ofLine(world, (line, { query }) => {
      // Before a submission there is no date to parse, so the difference is NaN and the comparison
      // false. Submitted at 12:00:00, a line is still in review at 12:00:04 (4000 ms) and can be
      // verified from 12:00:05.
      const reviewed = world.now() - Date.parse(textOf(stateOf(line).submitted_at)) >= REVIEW_MS
      if (query.get('refresh') && reviewed) set(line, { stage: 'verified' })
      return ok(record(line))
    }),
    'POST /lines/:id/toll-free-verification': ofLineAsAdmin(world, (line, { body }) => {
      const { content, accept_fee_cents } = recordOf(body)
      // Goes by the time of submission, not by the record's existence, since a consent form or
      // page address may be stored beforehand.
      if (stateOf(line).submitted_at) return ok({ already_submitted: true, message: 'Already submitted' })
      // The number has to match exactly, and it is compared before the content: a wrong fee with
      // empty content gets the 402, not the 422.
      if (accept_fee_cents !== FEE_CENTS) return refuse(402, 'FEE_NOT_ACCEPTED', { fee_cents: FEE_CENTS })
      if (checksOf(content).some((check) => check.status === 'fail')) return refuse(422, 'CONTENT_INCOMPLETE')
      // `submitted_at` both blocks a second submission and starts the review time, so it is stored
      // together with the stage.
      set(line, { content, stage: 'in_review', submitted_at: timestamp(world) })
      return ok({ already_submitted: false, message: 'Submitted' })
    }),
    'POST /lines/:id/toll-free-verification/check': ofLine(world, (_line, { body }) =>
      ok({ checks: checksOf(recordOf(body).content) }),
    ),
    'POST /lines/:id/toll-free-verification/opt-in-page': ofLineAsAdmin(world, (line) => {
      // Until this has run, `opt_in_page_url` in the record is null.
      set(line, { url: `${world.origin()}/opt-in/${line.id}` })
      return ok({ url: stateOf(line).url })
    }),
    'POST /lines/:id/toll-free-verification/consent-form': ofLineAsAdmin(world, (line, { body }) => {
      const { content_type, data_b64 } = recordOf(body)
      set(line, { consent_form: { content_type, bytes: Buffer.from(textOf(data_b64), 'base64').length } })
      return ok({ consent_form: stateOf(line).consent_form })
    }),
    'DELETE /lines/:id/toll-free-verification/consent-form': ofLineAsAdmin(world, (line) => {
      set(line, { consent_form: null })
      return ok()
    }),
  }
}
