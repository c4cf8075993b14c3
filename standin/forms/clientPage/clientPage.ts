// The forms host: serves the page that clients fill in, and takes what it seals.
import { readFileSync } from 'node:fs'

import { recordOf, textOf } from '#shared/values/read.ts'
import { contactFrom } from '#standin/automations/flows.ts'
import { hostedForms, previewOf, publishedForm, publishedFormAt } from '#standin/forms/formRecords.ts'
import { acceptSubmission, rememberAsShown, storeBlob, type SubmissionFacts } from '#standin/forms/submissions.ts'
import { escapeHtml, htmlPage } from '#standin/htmlPage.ts'
import { takeSignups } from '#standin/newsletters/mailingLists.ts'
import { ok, refuse, type Answer, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import type { ClientForm, SealedSubmission, SubmissionReceipt } from './contract.ts'
import { canBook, confirmBooking, formBookingRoutes } from './formBooking.ts'

/** Built by tools/build.js. Everything that starts the stand-in runs in the project's folder. */
const SCRIPT_FILE = 'dist/clientPage/clientPage.js'

/**
 * Whatever isn't listed is blocked. Inline scripts are among that, so the page passes its form in
 * an attribute and loads its script from this host. An inline script added to the page would not
 * run.
 */
const POLICY = [
  "default-src 'none'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'unsafe-inline'",
  'img-src https: data:',
  "frame-src 'self' https:",
  "connect-src 'self'",
].join('; ')

/**
 * The frame's address comes from the data-form attribute of the embedding script tag.
 * currentScript is set only while a classic script first runs, so it can't be read later from a
 * callback or in a module.
 */
const EMBED_SCRIPT = `document.currentScript.after(Object.assign(document.createElement('iframe'),
  { src: document.currentScript.dataset.form, title: 'Form', width: '100%', height: 800 }))`

/**
 * Unknown, unpublished and wrongly keyed forms share this answer, so a visitor can't tell which of
 * them applies.
 */
const GONE: Answer = {
  status: 404,
  body: htmlPage(
    'Form not available',
    '<main class="card"><h1>This form isn’t available</h1><p>Please contact the practice.</p></main>',
    'main { max-width: 28rem; margin: 3rem auto; }',
  ),
}

const script = (body: string | Buffer): Answer => ({
  status: 200,
  body,
  headers: { 'Content-Type': 'text/javascript; charset=utf-8' },
})

/** A form whose answers go to a path of this host. */
export function liveFormPage(world: World, form: ClientForm, path: string): Answer {
  // What rememberAsShown returns travels in the submit path and comes back as `shown` with the
  // submission. The path must not have a query of its own, since one is added here.
  return formPage({ ...form, submit_path: `${path}?shown=${rememberAsShown(world, form.form_id)}` })
}

export function formPage(form: ClientForm | null): Answer {
  if (!form) return GONE
  // The form is JSON inside a quoted attribute. Without the escaping, a quote in a title or
  // question would end the attribute early.
  const body = `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
    <title>${escapeHtml(form.title || 'Form')}</title><link rel="icon" href="data:,"></head>
    <body><script src="/client-page.js" data-form="${escapeHtml(JSON.stringify(form))}"></script></body></html>`
  return { status: 200, body, headers: { 'Content-Security-Policy': POLICY } }
}

/** A request that arrives again is answered as done. A robot is thanked, and its answers are dropped. */
export function receiveSubmission(
  world: World,
  formId: string,
  body: unknown,
  accepted: (submissionId: string) => SubmissionReceipt = () => ({}),
  facts: Pick<SubmissionFacts, 'packet' | 'shown'> = {},
): Answer {
  const receipts = world.feature<Record<string, SubmissionReceipt>>('submissionReceipts', () => ({}))
  const form = publishedForm(world, formId)
  const {
    request_id,
    attempt = 0,
    envelopes,
    contact,
    bookings = [],
    signups,
    honeypot,
  } = recordOf(body) as Partial<SealedSubmission>
  // The form's id is part of the key, so the same request_id on two forms counts as two
  // submissions.
  const key = `${formId} ${request_id}`
  // This comes before the check of the form, so a retry still gets its receipt when the form was
  // taken offline in between. If attempt 1 was accepted and its response lost, attempt 2 is told
  // that attempt 1 counted.
  if (receipts[key]) return ok(receipts[key])
  if (!form) return refuse(404, 'FORM_NOT_FOUND')
  // Envelopes for people who no longer receive the form are dropped. Of three envelopes with one
  // such recipient, two are stored; the submission is refused only when none is left.
  const copies = (envelopes ?? []).filter((copy) =>
    form.recipients.some((one) => one.recipient_key_id === copy.recipient_key_id),
  )
  if (!textOf(request_id) || copies.length === 0) return refuse(422, 'INVALID_BODY')
  if (honeypot) return ok()
  // Each booking is checked before anything is stored, so a taken time leaves no submission behind
  // and the client can choose again under the same request_id.
  if (!bookings.every((booking) => canBook(world, formId, booking))) return refuse(409, 'SLOT_TAKEN')

  // The submission comes first because the bookings and the receipt need its id.
  const { submission_id } = acceptSubmission(
    world,
    formId,
    { envelopes: copies },
    { ...facts, contact: contactFrom(contact) },
  )
  takeSignups(world, form, signups)
  for (const booking of bookings) confirmBooking(world, formId, booking, submission_id)
  // Written last, so a receipt exists only once the sign-ups and bookings have gone through.
  // `accepted` runs once for each stored submission, not for retries.
  receipts[key] = { ...accepted(submission_id), attempt }
  return ok(receipts[key])
}

export function clientPageRoutes(world: World): Routes {
  const livePage = (form: ClientForm | null, embedded = false) =>
    form ? liveFormPage(world, { ...form, embedded }, `/client/${form.form_id}/submissions`) : GONE

  return {
    'GET /client-page.js': () => script(readFileSync(SCRIPT_FILE)),
    'GET /embed.js': () => script(EMBED_SCRIPT),
    'GET /f/:practice/:slug': ({ params: { practice = '', slug = '' } }) =>
      livePage(publishedFormAt(world, practice, slug)),
    'GET /f/:id': ({ params: { id = '' }, query }) => {
      const form = hostedForms(world).find(({ form_id }) => form_id === id)
      // The check that a key is set matters: without it, a form whose key is null would match a
      // request that has no key, as query.get gives null too.
      return form?.embed_enabled && form.embedKey && form.embedKey === query.get('key')
        ? livePage(publishedForm(world, id), true)
        : GONE
    },
    'GET /preview/:id': ({ params: { id = '' } }) => {
      const preview = previewOf(world, id)
      // A preview gets no submit path and no recipients, so there is nowhere to send answers and
      // no key to seal them with. An unknown id stays null and shows the unavailable page.
      return formPage(preview && { ...preview, form_id: id, practice_name: '', recipients: [] })
    },
    'POST /client/:id/files': ({ params: { id = '' }, bytes }) =>
      publishedForm(world, id) ? ok({ blob_id: storeBlob(world, id, bytes) }) : refuse(404, 'FORM_NOT_FOUND'),
    'POST /client/:id/submissions': ({ params: { id = '' }, query, body }) =>
      receiveSubmission(world, id, body, undefined, { shown: query.get('shown') }),
    ...formBookingRoutes(world),
  }
}
