/*
 * Makes a form in two requests: one creates it under a slug that is free, the other stores its
 * questions. The source is either a ready set of questions or a template, whose scheduling steps
 * first take over the practice's booking settings. What can fail in that preparation fails before
 * the first request, so no half-made form is left by it. If the service refuses the questions, the
 * new form is deleted again.
 */
import { randomBytes } from 'node:crypto'

import { dataOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { createUnsettled } from '#main/core/unsettledCore.ts'
import type { NewForm } from '#shared/forms/forms.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { specForService } from '#shared/formspec/olderShapes.ts'
import { firstStepSettings, type PracticeBooking } from '#shared/schedule/bookingStep.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import { idOf, isRecordObject, listOf, recordOf } from '#shared/values/read.ts'

import { formListFromApi, unwrapped } from './formRecords.ts'
import { formPath } from './formsCore.ts'
import { formSlugFor, withoutSubscribe, withSecureWording, type Element, type NewSpec } from './newFormSpec.ts'

/**
 * Attempts 0 to 5 use numbered slugs and attempt 6 a random ending, so there are seven at most.
 */
const SLUG_TRIES = 6

/**
 * The mode is left out because post and createForm set it to secure intake whatever the input
 * says.
 */
type Source = Omit<Extract<NewForm, { form_spec: object }>, 'mode'>

export interface FormsCreatorDeps {
  request: ApiRequest
  unsettled: Pick<ReturnType<typeof createUnsettled>, 'send'>
  getTemplate: (
    id: string,
    practiceName?: string,
  ) => Promise<{ id: string; version: number; name: string; form_spec: object; theme_spec: object } | null>
  getBooking: () => Promise<PracticeBooking>
  /** The earliest time that the service can have given to what was sent at this local time. */
  earliestAt: (localTime: number) => number
  epochGuard: () => () => boolean
}

/**
 * Also decides in post whether an answer is usable, so an answer without an id doesn't pass for a
 * created form.
 */
function newIdIn(data: unknown): string | null {
  const { form_id, id } = unwrapped(data)
  return idOf(form_id) ?? idOf(id)
}

const failure = (tag: string, { status, data }: ServiceAnswer) => new Error(apiErrorText(tag, status, data))

/**
 * Elements of other types are returned untouched.
 */
function withBooking(element: Element, booking: PracticeBooking): Element {
  if (element.type !== 'scheduling') return element
  const scheduling_config = firstStepSettings(recordOf(element.scheduling_config), booking)
  // In another zone, clients would be offered the middle of the night.
  if (!scheduling_config.timezone)
    throw new Error('Choose your practice’s time zone in Settings › Practice details first.')
  return { ...element, scheduling_config }
}

/** The one way in which forms are made. Every new form is a secure intake form. */
export function createFormsCreator({ request, ...deps }: FormsCreatorDeps) {
  // Ready questions pass through unchanged. For a template, the form's name is also written into
  // the questions, so that both agree.
  async function sourceOf(input: NewForm): Promise<Source> {
    if ('form_spec' in input) return input
    const { spec, theme } = buildEmptyForm('contact')
    const found =
      input.templateId === 'blank'
        ? { id: 'blank', version: 1, name: 'Untitled form', form_spec: spec, theme_spec: theme }
        : await deps.getTemplate(input.templateId, input.practiceName)
    if (!found) throw new Error('That template is no longer available.')
    const { id, version, name, form_spec, theme_spec } = found
    return { name, form_spec: { ...form_spec, name }, theme_spec, template: { kind: 'standard', id, version } }
  }

  /** After a lost answer the form is looked for by its slug, so that a second one isn't made under the next. */
  function post({ name, template }: Source, form_slug: string): Promise<ServiceAnswer> {
    const body = {
      name,
      template_kind: template.kind,
      template_id: template.id,
      template_version: template.version,
      mode: 'secure_intake',
      form_slug,
    }
    // The slug is the target, so each attempt under another slug is tracked separately.
    return deps.unsettled.send(
      { operation: 'create form', target: form_slug, content: body },
      () => body,
      () => request('/forms', { method: 'POST', body, usable: (data) => newIdIn(data) !== null }),
      async ({ at }) => {
        const answer = await request('/forms')
        // A list that couldn't be read must throw, since null would mean that the form wasn't
        // made.
        if (!dataOf(answer)) throw failure('forms_list_failed', answer)
        // The slug alone could belong to an older form, so the name, the time and not being live
        // must fit too. A form without a time gives NaN, which fails the comparison. The link base
        // is empty because no link is used here.
        const made = formListFromApi(answer.data, '').forms.find(
          (form) =>
            form.form_slug === form_slug &&
            form.name === name &&
            !form.is_enabled &&
            Date.parse(form.updated_at ?? '') >= deps.earliestAt(at),
        )
        // The found row takes the place of the created record, and newIdIn reads its form_id in
        // the same way.
        return made ? { ...answer, data: made } : null
      },
    )
  }

  async function createUnderFreeSlug(source: Source, isCurrent: () => boolean): Promise<string> {
    for (let attempt = 0; ; attempt++) {
      // Checked before each attempt, since the session can end while the last one was waiting.
      if (!isCurrent()) throw new Error('No active session')
      const isLast = attempt === SLUG_TRIES
      // Three random bytes give six hex digits.
      const slug = isLast
        ? `${formSlugFor(source.name)}-${randomBytes(3).toString('hex')}`
        : formSlugFor(source.name, attempt)
      const answer = await post(source, slug)
      // Only a taken slug leads to another attempt. On the last one, a 409 falls through and is
      // thrown as a failure.
      if (answer.status === 409 && !isLast) continue
      if (answer.outcome !== 'done') throw failure('forms_create_failed', answer)
      const formId = newIdIn(answer.data)
      if (!formId) throw new Error('forms_create_failed: no form id')
      return formId
    }
  }

  async function configure(formId: string, spec: NewSpec, { theme_spec, template }: Source): Promise<void> {
    const provenance = {
      source_template_kind: template.kind,
      source_template_id: template.id,
      source_template_version: template.version,
    }
    const put = (form_spec: NewSpec) =>
      request(formPath(formId, '/config'), {
        method: 'PUT',
        body: { form_spec: specForService(form_spec), theme_spec, ...provenance },
      })
    let answer = await put(spec)
    // Writing the same configuration twice does no harm.
    if (answer.status === 0) answer = await put(spec)
    const plain = withoutSubscribe(spec)
    // Compared by identity: a second try makes sense only if withoutSubscribe returned a different
    // object, and only after the questions were refused as invalid.
    if ([400, 422].includes(answer.status) && plain !== spec) answer = await put(plain)
    if (answer.outcome === 'done') return
    // From 400 up the service has answered with a refusal, so the form without questions is
    // removed. After status 0 the questions may have been stored, so the form stays.
    if (answer.status >= 400) await request(formPath(formId), { method: 'DELETE' })
    throw failure('forms_config_failed', answer)
  }

  return async function createForm(input: NewForm): Promise<{ form_id: string; name: string }> {
    const isCurrent = deps.epochGuard()
    const source = await sourceOf(input)
    // Entries that aren't records are dropped, since the steps below read each element's type.
    const elements = listOf(recordOf(source.form_spec).elements).filter(isRecordObject) as Element[]
    let spec = withSecureWording({ ...source.form_spec, kind: 'secure_intake', elements })
    // Only templates take the practice's settings. A copied form keeps the booking settings it
    // came with.
    if ('templateId' in input && elements.some(({ type }) => type === 'scheduling')) {
      // With hours of its own, the page would take clients on closed days and at times that are booked.
      const booking = await deps.getBooking().catch((cause: unknown) => {
        throw new Error('Your booking calendars couldn’t be read. Try again.', { cause })
      })
      // Runs before the form is created, so a missing time zone leaves nothing behind.
      spec = { ...spec, elements: spec.elements.map((element) => withBooking(element, booking)) }
    }
    const form_id = await createUnderFreeSlug(source, isCurrent)
    // Without elements no configuration is sent, and the theme isn't stored either.
    if (spec.elements.length > 0) await configure(form_id, spec, source)
    return { form_id, name: source.name }
  }
}
