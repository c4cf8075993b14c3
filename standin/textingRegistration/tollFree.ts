/*
 * Serves the verification of toll-free numbers, from the form's defaults to the submission and the
 * public opt-in page. Status, reason and `sms_enabled` sit directly on the line, where `decide` in
 * `carriers.ts` writes them too, while the content, the time of submission and the consent form
 * are kept in the nested `toll_free` field. The stage is worked out from the status on each
 * request, and it decides whether a submission is accepted and whether it costs the fee.
 */
import { isTollFreeE164 } from '#shared/clients/phone.ts'
import { tollFreeStage } from '#shared/lines/textingRegistration.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { escapeHtml, htmlPage } from '#standin/htmlPage.ts'
import { changeLine, lineRecords, ofLine, ofLineAsAdmin, setFields, type Line } from '#standin/lines.ts'
import { practiceDetailsOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { timestamp, type Person, type World } from '#standin/world.ts'

import { charge, textingFees } from './carriers.ts'

/** Toll-free numbers can text only after the carriers have verified them. */
export function tollFreeRoutes(world: World): Routes {
  const stored = (line: Line) => recordOf(line.fields?.toll_free)
  // Merges into the nested record, so that a new consent form keeps the submitted content and the
  // other way round. The merge is shallow: a given key replaces its old value whole.
  const store = (line: Line, fields: Record<string, unknown>) =>
    setFields(line, { toll_free: { ...stored(line), ...fields } })
  const stageOf = (line: Line) => tollFreeStage(textOf(line.fields?.toll_free_verification_status))
  // A submission in the stage `needs_info` is accepted as well but isn't due, so `charge` takes
  // nothing for it.
  const isDue = (line: Line) => ['new', 'rejected'].includes(stageOf(line))
  const businessOf = (line: Line) => practiceDetailsOf(world, line.practiceId).business
  // Without a legal name, samples are measured against "Our practice". Such a submission can't
  // pass anyway, because the check of the legal name fails by itself.
  const nameOf = (line: Line) => textOf(businessOf(line).legal_name) || 'Our practice'
  const consentOf = (line: Line) =>
    `I agree to get texts from ${nameOf(line)} about my appointments, care and payments. Msg & data rates may apply. Reply STOP to opt out or HELP for help.`
  const pageOf = (line: Line) => `${world.origin()}/opt-in/${line.id}`

  // Built anew from the line, the practice details and the caller, who supplies the contact
  // defaults. Values that were never set become null, because undefined ones would drop out of the
  // JSON.
  function record(line: Line, person: Person) {
    const { content, submitted_at, consent_form } = stored(line)
    const stage = stageOf(line)
    const name = nameOf(line)
    return {
      status: line.fields?.toll_free_verification_status ?? null,
      stage,
      reason: line.fields?.toll_free_verification_reason ?? null,
      submitted_at: submitted_at ?? null,
      can_submit: stage === 'rejected' || stage === 'needs_info',
      message: null,
      fee_cents: isDue(line) ? textingFees(world).cents : 0,
      blockers: isTollFreeE164(line.number) ? [] : [{ code: 'NOT_TOLL_FREE', message: 'This is a local number.' }],
      business: { registered: businessOf(line).brand_registered === true },
      options: {
        use_cases: ['Appointments', 'Healthcare Alerts', 'Conversational / Alerts', 'Mixed'],
        volumes: ['100', '1,000', '10,000'],
        use_case_default: 'Mixed',
        volume_default: '1,000',
      },
      contact_defaults: {
        contact_first_name: person.firstName,
        contact_last_name: person.lastName,
        contact_email: person.email,
      },
      content: content ?? null,
      defaults: {
        description: `${name} texts its clients about their appointments, answers their questions and sends payment requests.`,
        message_flow: `Clients tick an empty box on the intake form of ${name}, beside the consent wording.`,
        sample1: `${name}: Your appointment is tomorrow at 2:00 PM. Reply STOP to opt out.`,
        sample2: `${name}: Our office is closed on Monday. Reply STOP to opt out.`,
      },
      consent_text: consentOf(line),
      opt_in_page_url: pageOf(line),
      consent_form: consent_form ?? null,
    }
  }

  // Used by both the precheck and the submission, so that they judge content alike. Only `fail`
  // stops a submission; `warn` is just shown. The opt-in check warns when `text_first` is the sole
  // method: with a second one the joined text is "text_first,web_form", which passes.
  function checksOf(line: Line, given: unknown) {
    const content = recordOf(given)
    const business = businessOf(line)
    // Holds the samples that lack the exact name, upper and lower case included. For "Willow
    // Counseling", the samples "Willow Counseling: See you at 2" and "See you Monday" leave one
    // here, so the check fails.
    const unnamed = [content.sample1, content.sample2].filter((sample) => !textOf(sample).includes(nameOf(line)))
    const website = textOf(business.website)
    return [
      { id: 'legal_name', title: 'Legal name', status: business.legal_name ? 'pass' : 'fail', detail: nameOf(line) },
      {
        id: 'website',
        title: 'Website',
        status: website ? 'pass' : 'fail',
        detail: website || 'The carriers look at it, so it has to be there.',
      },
      {
        id: 'samples',
        title: 'Sample messages',
        status: unnamed.length > 0 ? 'fail' : 'pass',
        detail: unnamed.length > 0 ? `Name your practice in both, as "${nameOf(line)}".` : 'Both name your practice.',
      },
      {
        id: 'opt_in',
        title: 'How clients agree',
        status: textsIn(content.opt_in_methods).join() === 'text_first' ? 'warn' : 'pass',
        detail: 'The carriers like to see a form.',
      },
    ]
  }

  return {
    'GET /lines/:id/toll-free-verification': ofLine(world, (line, _request, { person }) => ok(record(line, person))),
    'POST /lines/:id/toll-free-verification': ofLineAsAdmin(world, (line, { body }) => {
      const { content, accept_fee_cents } = recordOf(body)
      if (['in_review', 'verified'].includes(stageOf(line)))
        return ok({ already_submitted: true, message: 'This number was already submitted.' })
      // Stands before the charge, so that content which fails costs nothing.
      if (checksOf(line, content).some(({ status }) => status === 'fail')) return refuse(422, 'PRECHECK_FAILED')
      const refusal = charge(world, line, isDue(line), accept_fee_cents)
      if (refusal) return refusal
      // Both writes belong together: the content and its time go into the nested record, the new
      // status onto the line. Texting is switched off here, and an approval through `decide`
      // switches it on.
      store(line, { content, submitted_at: timestamp(world) })
      changeLine(world, line, {
        toll_free_verification_status: 'In Progress',
        toll_free_verification_reason: null,
        sms_enabled: false,
      })
      return ok({ already_submitted: false, message: 'Submitted' })
    }),
    'POST /lines/:id/toll-free-verification/check': ofLine(world, (line, { body }) =>
      ok({ checks: checksOf(line, recordOf(body).content) }),
    ),
    'POST /lines/:id/toll-free-verification/opt-in-page': ofLineAsAdmin(world, (line) => ok({ url: pageOf(line) })),
    'GET /opt-in/:id': ({ params }) => {
      // Searches the lines of all practices, since this handler has no caller whose practice could
      // narrow them down.
      const line = lineRecords(world).find(({ id }) => id === params.id)
      if (!line) return refuse(404, 'PAGE_NOT_FOUND')
      // The legal name is free text and is part of both strings, so both are escaped before they
      // go into the markup.
      const [name, consent] = [nameOf(line), consentOf(line)].map(escapeHtml)
      return ok(htmlPage(`Texts from ${name}`, `<h1>Texts from ${name}</h1><p>☐ ${consent}</p>`))
    },
    'POST /lines/:id/toll-free-verification/consent-form': ofLineAsAdmin(world, (line, { body }) => {
      const { content_type, data_b64 } = recordOf(body)
      // Keeps only the type and the decoded size, not the file itself: four Base64 characters
      // without padding count as 3 bytes.
      store(line, { consent_form: { content_type, bytes: Buffer.from(textOf(data_b64), 'base64').length } })
      return ok({ consent_form: stored(line).consent_form })
    }),
    'DELETE /lines/:id/toll-free-verification/consent-form': ofLineAsAdmin(world, (line) => {
      // The null is needed, because the merge in `store` would keep the old form if the key were
      // left out.
      store(line, { consent_form: null })
      return ok()
    }),
  }
}
