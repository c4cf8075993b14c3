/*
 * Builds the starting values of a form and repairs stored forms with them. buildEmptyForm joins
 * the default parts, and completeFormSpec lays a stored spec over such an empty form, sending its
 * elements through completeElement. The default builders return new objects on each call, so
 * changing one form leaves the next untouched. Repair aims at a form that can be drawn and edited;
 * whether it is valid is left to the schema.
 */
import { schedulingConfigFrom } from '#shared/schedule/booking.ts'
import { idOf, isRecordObject, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { Disclaimer, FormElement, FormKind, FormLayout, FormSpec, FormStates, ThemeSpec } from './formSpec.ts'

export const buildDefaultLayout = (): FormLayout => ({
  grid: { columns: 12, gap: 12, gaps: { row: 12, column: 12 }, breakpoints: { sm: 0, md: 480, lg: 640 } },
  defaults: { span: { sm: 12, md: 12, lg: 12 } },
})

/**
 * Only 'secure_intake' has wording of its own, and any other kind gets the contact texts. The
 * emergency notice comes last in both.
 */
function defaultState(kind: string): FormStates['default'] {
  const notEmergency: Disclaimer = {
    id: 'not_emergency',
    variant: 'info',
    text: 'Not for emergencies. If you need urgent help, call your local emergency services.',
    show_when: 'always',
  }
  if (kind === 'secure_intake') {
    const text = 'This secure form is encrypted and delivered directly to our practice.'
    return {
      header: { title: 'Secure Intake', description: 'Share details so we can prepare for your visit.' },
      disclaimers: [{ id: 'secure_delivery', variant: 'info', text, show_when: 'secure_intake_only' }, notEmergency],
    }
  }
  const text = 'Please avoid including sensitive health details. This form is for general inquiries.'
  return {
    header: { title: 'Contact Us', description: 'Tell us how we can help.' },
    disclaimers: [{ id: 'non_phi', variant: 'warning', text, show_when: 'contact_only' }, notEmergency],
  }
}

export const buildDefaultStates = (kind: string): FormStates => ({
  default: defaultState(kind),
  validation: {
    show_error_summary: true,
    error_summary_title: 'Please fix the highlighted fields',
    error_summary_position: 'top',
    field_error_behavior: 'inline',
  },
  submitting: { disable_inputs: true, show_spinner: true, message: 'Submitting…' },
  success: {
    mode: 'inline',
    title: 'Thank you',
    message: 'Your answers were sent.',
    actions: [{ type: 'reset_form', label: 'Send another' }],
  },
  submit_error: {
    mode: 'inline_banner',
    title: 'Submission failed',
    message: 'We couldn’t send your message. Please try again.',
    retry_label: 'Try again',
    show_support_hint: true,
    support_hint: 'If this keeps happening, contact our office directly.',
  },
})

const buildDefaultSubmission = (): FormSpec['submission'] => ({
  submit_label: 'Submit',
  submitting_label: 'Sending…',
  disable_on_submit: true,
  prevent_double_submit_ms: 1500,
})

/** Readers take this colour as "none chosen" and use the practice's brand colour. */
export const LEGACY_DEFAULT_ACCENT = '#2FB5A8'

/**
 * Several values stand in more than one place, such as the accent in `appearance`, `button`,
 * `accent_color` and `components.button`. Changing one of them alone leaves the theme disagreeing
 * with itself.
 */
export const buildDefaultTheme = (): ThemeSpec => ({
  schema_version: 1,
  logo_url: '',
  appearance: {
    background_color: '#FFFFFF',
    background_opacity: 1,
    text_color: '#1F2937',
    muted_text_color: '#6B7280',
    border_color: '#E5E7EB',
    focus_color: LEGACY_DEFAULT_ACCENT,
  },
  typography: {
    font_family: '-apple-system, system-ui, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", Arial',
    font_scale: 1,
    scale: 1,
  },
  shape: { radius: 12, input_radius: 10, button_radius: 12 },
  button: { style: 'solid', color: LEGACY_DEFAULT_ACCENT, text_color: '#FFFFFF' },
  inputs: { input_background: '#FFFFFF', input_border_color: '#E5E7EB', input_border_width: 1 },
  layout: { gap_x: 12, gap_y: 12, desktop_min_width: 380, desktop_max_width: 680 },
  accent_color: LEGACY_DEFAULT_ACCENT,
  mode: 'light',
  components: {
    button: { style: 'solid', radius: 12, color: LEGACY_DEFAULT_ACCENT, text_color: '#FFFFFF' },
    input: { radius: 10, background: '#FFFFFF', border_color: '#E5E7EB' },
    callout: { radius: 12 },
  },
  spacing: { padding: 20, gap: 12 },
})

/**
 * Header and disclaimers are blanked, while the other states keep their default words.
 * completeFormSpec starts from this, so a stored form without a header gets a blank one and not
 * the contact or secure wording.
 */
export function buildEmptyForm(kind: FormKind = 'contact'): { spec: FormSpec; theme: ThemeSpec } {
  const spec: FormSpec = {
    schema_version: 1,
    id: 'custom_empty',
    name: 'Custom Template',
    kind,
    layout: buildDefaultLayout(),
    elements: [],
    submission: buildDefaultSubmission(),
    states: { ...buildDefaultStates(kind), default: { header: { title: '', description: '' }, disclaimers: [] } },
  }
  return { spec, theme: buildDefaultTheme() }
}

/**
 * Drops entries that are not objects, so that later code can read keys from those left.
 */
const recordsIn = (value: unknown) => listOf(value).filter(isRecordObject)

const TEXTS = ['label', 'helper_text', 'placeholder', 'title']
const LISTS = ['parts', 'accept', 'links']

/** A value of the wrong kind would break the page that draws it, and then nobody could mend the form. */
function completeElement(element: Record<string, unknown>): FormElement[] {
  const { visibility, scheduling_config } = element
  const id = idOf(element.id)
  // Neither an answer nor an edit could name it.
  if (id === null) return []
  // The changes go into a shallow copy, so the stored element keeps its keys.
  const complete: Record<string, unknown> = { ...element, id }
  // Deleting an absent key does nothing, so missing texts need no case of their own. A label of
  // null is removed because the schema accepts a missing label on a text element but not null.
  for (const key of TEXTS) if (typeof element[key] !== 'string') delete complete[key]
  for (const key of LISTS) if (!Array.isArray(element[key])) delete complete[key]
  // An element without the key does not gain one. [{ value: 'a' }, 'b'] becomes [{ value: 'a' }].
  if ('options' in element) complete.options = recordsIn(element.options)
  if (element.type === 'paragraph') complete.text = textOf(element.text)
  // A config whose weekly_hours is a list stays as it is, even if other keys are wrong. Otherwise
  // the whole config is rebuilt from what is there.
  if (element.type === 'scheduling' && !Array.isArray(recordOf(scheduling_config).weekly_hours))
    complete.scheduling_config = schedulingConfigFrom(recordOf(scheduling_config))
  if (!isRecordObject(visibility)) delete complete.visibility
  else if ('rules' in visibility) complete.visibility = { ...visibility, rules: recordsIn(visibility.rules) }
  // The result is a list of one or none, so that flatMap can leave out elements without an id.
  return [complete as unknown as FormElement]
}

/** Fills in what a stored spec lacks, so that it can be drawn and edited. The result may still fail the check. */
export function completeFormSpec(stored: unknown, form: { kind: FormKind; name: string }): FormSpec {
  const empty = buildEmptyForm(form.kind).spec
  const spec = recordOf(stored)
  const states = recordOf(spec.states)
  // Later spreads win, so stored values go before defaults. The merge reaches into `submission`,
  // `states.default` and `states.success`: a stored success with only a title keeps the default
  // message. A stored `layout` or `states.validation` replaces the default whole, so gaps inside
  // it stay.
  return {
    ...empty,
    ...spec,
    name: textOrNull(spec.name) ?? form.name,
    elements: recordsIn(spec.elements).flatMap(completeElement),
    submission: { ...empty.submission, ...recordOf(spec.submission) },
    states: {
      ...empty.states,
      ...states,
      default: { ...empty.states.default, ...recordOf(states.default) },
      success: { ...empty.states.success, ...recordOf(states.success) },
    },
  }
}
