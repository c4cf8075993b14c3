// The stand-in's page for clients: the application's own form renderer, with the sending that a forms host adds.
import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { BOOKING_COPY } from '#renderer/formspec/booking/bookingCopy.ts'
import { holdFailureOf } from '#renderer/formspec/booking/bookingValue.ts'
import { applyHostedPageStyle, hostedPageStyle } from '#renderer/formspec/look/pageChrome.ts'
import { baseCss, pageCss } from '#renderer/formspec/look/styleSheets.ts'
import { h } from '#renderer/formspec/page/dom.ts'
import { buildHostedPage } from '#renderer/formspec/page/hostedPage.ts'
import { renderForm, type FormState, type SubmissionRecord } from '#renderer/formspec/page/renderForm.ts'
import { completeFormSpec } from '#shared/formspec/formDefaults.ts'
import type { ThemeSpec } from '#shared/formspec/formSpec.ts'
import { resolveDevice, type Device } from '#shared/formspec/spans.ts'
import type { ClientForm } from '#standin/forms/clientPage/contract.ts'

import { createSender, type Sent } from './createSender.ts'
import { bookingCallbacks } from './hostRequests.ts'

const PREVIEW_ONLY = 'This is a preview. Nothing was sent.'
const CHANGES_NOT_SENT =
  'Your earlier answers had already arrived, so your latest changes weren’t sent. Please contact the practice about them.'

/**
 * The browser sets currentScript only while a classic script first runs, so the form is read here
 * at the top level and not in a later callback.
 */
const form = JSON.parse(document.currentScript?.dataset.form ?? '') as ClientForm
const spec = completeFormSpec(form.form_spec, { kind: 'secure_intake', name: form.title })
const theme = form.theme_spec as ThemeSpec | null
/**
 * Without a submit path the page is a preview: it gets no booking callbacks, and submitting ends
 * in the error state with PREVIEW_ONLY.
 */
const send = form.submit_path ? createSender(form, spec, form.submit_path) : null
const style = hostedPageStyle(theme ?? {})

const frame = form.embedded
  ? null
  : buildHostedPage({
      practiceName: form.practice_name,
      showBranding: form.show_practice_branding,
      showHipaaBadge: form.show_hipaa_badge,
      showHostedHeader: form.show_hosted_header,
      hostedHeaderText: form.hosted_header_text ?? undefined,
      formHasTitle: Boolean(spec.states.default.header?.title),
      title: form.title,
      description: form.description ?? undefined,
      style,
    })
/**
 * An embedded form has no frame, so it is drawn into a bare main element and the frame calls below
 * are skipped.
 */
const mount = frame?.formMount ?? h('main')

/**
 * Typing replaces this without a redraw, so the field being filled in keeps its focus; the next
 * draw reads it back.
 */
let values: FormValues = {}
let state: FormState = 'default'
let sent: Sent | undefined
/** Replaces the form's own words for a failed send. */
let failure: string | null = null
let device: Device

function draw() {
  // While failure is null the spread adds nothing, and the form's own message stands.
  const submitError = { ...spec.states.submit_error, ...(failure && { message: failure }) }
  renderForm(mount, {
    formSpec: { ...spec, states: { ...spec.states, submit_error: submitError } },
    themeSpec: theme,
    look: frame ? 'client-v2' : 'default',
    practice: { name: form.practice_name },
    showHipaaBadge: form.show_hipaa_badge,
    device,
    values: sent?.earlierAnswers ?? values,
    state,
    ...sent?.receipt,
    ...(send && bookingCallbacks(form.form_id)),
    onChange: (changed) => (values = changed),
    onSubmit: submit,
    onRetry: () => moveTo('default', '[type="submit"]'),
    onReset: () => {
      values = {}
      sent = undefined
      moveTo('default', '.kivo-field :is(input, select, textarea)')
    },
  })
  // The receipt then belongs to an earlier attempt, so the answers drawn are the ones that
  // arrived, and this note says that the later changes did not. It is appended after renderForm,
  // because it goes inside what that has just drawn.
  if (sent?.earlierAnswers)
    mount
      .querySelector('.kivo-form > *')
      ?.append(h('p', 'kivo-state-view__message kivo-state-view__message--confirm', CHANGES_NOT_SENT))
}

/** Drawing removes whatever had the focus, so each move names its successor. */
function moveTo(next: FormState, focus?: string) {
  // Set before draw, which reads it.
  state = next
  if (state === 'success') frame?.setSent()
  else frame?.setUnsent()
  draw()
  const target = focus && mount.querySelector<HTMLElement>(focus)
  if (!target) return
  // A plain element reports -1 and ignores focus() until the attribute is really set. Writing -1
  // makes it focusable by script while keeping it out of the tab order.
  if (target.tabIndex < 0) target.tabIndex = -1
  target.focus()
}

/**
 * Moves through 'submitting' to 'success' or 'submit_error'. The answers in values outlive a
 * failure, so a retry starts from what the client had entered.
 */
async function submit(record: SubmissionRecord) {
  moveTo('submitting')
  failure = send ? null : PREVIEW_ONLY
  try {
    if (send) sent = await send(record)
    moveTo(send ? 'success' : 'submit_error', '.kivo-form > *')
  } catch (error) {
    console.warn('The form was not sent.', error)
    // Somebody else has the time, so only the scheduling answers are dropped and the client picks
    // again; the rest of the form stays filled in.
    if (holdFailureOf(error) === 'taken') {
      failure = BOOKING_COPY.taken
      for (const { id, type } of spec.elements) if (type === 'scheduling') delete values[id]
    }
    moveTo('submit_error', '.kivo-form > *')
  }
}

document.head.append(h('style', {}, baseCss, frame && pageCss))
applyHostedPageStyle(document.documentElement, style)
document.body.append(frame?.page ?? mount)
// Measured only once the mount is in the document, since a detached element has a width of 0. The
// first draw needs the result.
device = resolveDevice(mount.clientWidth, spec)
draw()

addEventListener('resize', () => {
  const now = resolveDevice(mount.clientWidth, spec)
  // A redraw takes the focus away, so a resize that stays within the same device class leaves the
  // page alone.
  if (now === device) return
  device = now
  draw()
})
