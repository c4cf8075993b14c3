// Draws a form as a client sees it. It keeps nothing between calls and reaches no server: the caller keeps the answers,
// does the sending, and moves the form to another state by drawing it again.
import { buildFieldMetaMap, hiddenElements, withoutHiddenValues } from '#renderer/formspec/answers/conditions.ts'
import { withOtherLabels, type FormValues } from '#renderer/formspec/answers/formValues.ts'
import { withSignatureTimes } from '#renderer/formspec/answers/signatureAnswer.ts'
import type { BookingCallbacks } from '#renderer/formspec/booking/bookingValue.ts'
import { setProperties } from '#renderer/formspec/look/cssValues.ts'
import { hasCustomLook, themeChrome } from '#renderer/formspec/look/pageChrome.ts'
import { applyThemeVars, desktopWidthVars, type Theme } from '#renderer/formspec/look/themeVars.ts'
import { isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormSpec, ThemeSpec } from '#shared/formspec/formSpec.ts'
import { buildLayoutTree, parentMap } from '#shared/formspec/layoutTree.ts'
import type { Device } from '#shared/formspec/spans.ts'

import { renderFormFooter, renderPracticeHeader, type PracticeBrand } from './branding.ts'
import { classes, h, redraw, type Child } from './dom.ts'
import { isBareControl } from './fieldBlock.ts'
import { drawFormBody, type FormBody } from './formBody.ts'
import { createFormChecks } from './formChecks.ts'
import type { FormLook, RenderContext } from './renderContext.ts'
import { renderSubmitErrorState, renderSuccessState, type SuccessOptions } from './stateViews.ts'
import { drawSubmitArea } from './submitArea.ts'

/** Stands for the form's header where the builder expects an element's id. */
export const HEADER_EDIT_ID = '__form_header__'

/** A host that is slower than this gets the answers as they are. */
const UNDER_WAY_MS = 10_000

export type FormState = 'default' | 'error' | 'submitting' | 'success' | 'submit_error'

/** The answers of the shown questions, and two hints at whether a robot filled them in. */
export type SubmissionRecord = FormValues & { __hp: string; __submit_elapsed_ms: number }

export interface RenderFormOptions
  extends BookingCallbacks, Pick<SuccessOptions, 'onReset' | 'continueAction' | 'pendingConfirmation'> {
  formSpec: FormSpec
  themeSpec?: ThemeSpec | null | undefined
  brandColor?: string | undefined
  /** "editPreview" is the builder's canvas. */
  mode?: 'preview' | 'editPreview'
  look?: FormLook
  device?: Device
  values?: FormValues
  state?: FormState
  showKivoBranding?: boolean | undefined
  showHipaaBadge?: boolean | undefined
  practice?: PracticeBrand
  /** The name in the consent words of a subscribe question, if not the practice's. */
  consentPracticeName?: string
  onChange?: (values: FormValues) => void
  /** Must catch and show its own failure. */
  onSubmit?: (record: SubmissionRecord) => Promise<unknown>
  onRetry?: () => void
}

function rulesOf(spec: FormSpec) {
  const meta = buildFieldMetaMap(spec)
  const parents = parentMap(buildLayoutTree(spec))
  const hiddenFor = (values: FormValues) => hiddenElements(spec, values, (id) => parents.get(id), meta)
  return {
    parents,
    hiddenFor,
    shownAnswers: (values: FormValues) => withoutHiddenValues(values, hiddenFor(values), meta),
  }
}

/** Opens the sections around every faulty question, and takes the client to the first. */
function reveal(faulty: string[], body: FormBody, parents: ReadonlyMap<string, string>) {
  for (const id of faulty) {
    for (let parent = parents.get(id); parent !== undefined; parent = parents.get(parent)) body.openSection(parent)
  }
  const block = body.fields.get(faulty[0] ?? '')?.block
  const controls = [...(block?.querySelectorAll<HTMLElement>('input, select, textarea, button, canvas') ?? [])]
  const reachable = controls.filter((control) => control.tabIndex >= 0 && !control.closest('[hidden]'))
  const target = reachable.find((control) => control.matches('[aria-invalid="true"]')) ?? reachable[0]
  target?.focus({ preventScroll: true })
  block?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

function drawQuestions(options: RenderFormOptions, isCurrent: () => boolean): HTMLFormElement {
  const { formSpec: spec, themeSpec, look = 'default', device = 'desktop', state } = options
  const editing = options.mode === 'editPreview'
  const drawnAt = Date.now()
  // No prototype: an element's id may be "constructor".
  const values: FormValues = Object.assign(Object.create(null), options.values)
  const { parents, hiddenFor, shownAnswers } = rulesOf(spec)
  let showsMessages = state === 'error'
  let sending = state === 'submitting'

  const { fetchSlots, holdSlot, releaseSlot, fetchClinicians } = options
  const practiceName = options.consentPracticeName?.trim() || options.practice?.name
  const context: RenderContext = {
    values,
    updateValue,
    underWay: new Set(),
    onShown: new Map(),
    look,
    practiceName,
    fetchSlots,
    holdSlot,
    releaseSlot,
    fetchClinicians,
  }
  const body = drawFormBody({ spec, theme: themeSpec, device, editing, context })
  const checks = createFormChecks(spec, values, body, editing && state === 'error')
  const honeypot = h('input', {
    class: 'kivo-form__honeypot',
    name: 'kivo_hp',
    tabindex: -1,
    autocomplete: 'off',
    'aria-hidden': 'true',
  })

  let hiddenBefore = hiddenFor(values)
  function refresh() {
    const hidden = hiddenFor(values)
    const changed = [...context.onShown].filter(([id]) => hidden.has(id) !== hiddenBefore.has(id))
    hiddenBefore = hidden
    body.showHidden(hidden)
    if (showsMessages) checks.showMessages(checks.validateVisibleFields(hidden))
    for (const [id, tell] of changed) tell(!hidden.has(id))
  }

  function updateValue(key: string, value: unknown) {
    if (!isCurrent()) return
    if (value === undefined) delete values[key]
    else values[key] = value
    options.onChange?.({ ...values })
    refresh()
  }

  /** Sent while its hold is still being made, a time would be refused as taken: by the client's own hold. */
  async function finishUnderWay() {
    sending = true
    const tooLong = new Promise((resolve) => setTimeout(resolve, UNDER_WAY_MS))
    await Promise.race([Promise.allSettled(context.underWay), tooLong])
    sending = false
  }

  async function submit() {
    if (context.underWay.size > 0) await finishUnderWay()
    const faulty = [...checks.validateVisibleFields(hiddenFor(values)).keys()]
    if (faulty.length > 0) {
      showsMessages = true
      refresh()
      return reveal(faulty, body, parents)
    }
    const answers = withOtherLabels(spec, withSignatureTimes(spec, shownAnswers(values)))
    sending = true
    try {
      await options.onSubmit?.({ ...answers, __hp: honeypot.value, __submit_elapsed_ms: Date.now() - drawnAt })
    } finally {
      sending = false
    }
  }

  // A control named "append" hides the form's method of that name, so the form gets its controls last and at once.
  const form = h('form', { novalidate: true })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    if (!sending) void submit()
  })
  for (const { control } of body.fields.values())
    if (sending && isBareControl(control)) control.setAttribute('disabled', '')
  // Enter presses a form's first submit button. One that is disabled keeps half-filled answers from being sent that way.
  const enterGuard = spec.elements.filter(isQuestion).length > 1 && h('button', { disabled: true, hidden: true })
  redraw(
    form,
    enterGuard,
    honeypot,
    ...body.grids,
    ...drawSubmitArea(spec, themeSpec ?? {}, body, { look, submitting: sending }),
  )
  refresh()
  return form
}

function renderFormHeader({ states }: FormSpec, editing: boolean): Child {
  const { header } = states.default
  if (!header?.title && !header?.description) return null
  return h(
    'div',
    {
      class: classes('kivo-form__header', editing && 'kivo-edit-block kivo-edit-block--header'),
      'data-element-id': editing && HEADER_EDIT_ID,
    },
    header.title && h('h2', 'kivo-form__title', header.title),
    header.description && h('p', 'kivo-form__description', header.description),
  )
}

/** Replaces what the container holds, and returns the function that empties it. */
export function renderForm(container: HTMLElement, options: RenderFormOptions): () => void {
  const { formSpec: spec, look = 'default', device = 'desktop', state, practice = {} } = options
  const theme: Theme = options.themeSpec ?? {}
  const [editing, clientLook] = [options.mode === 'editPreview', look === 'client-v2']
  const chrome = themeChrome(theme, clientLook ? 'link' : 'website', {
    kivoBranding: options.showKivoBranding,
    hipaaBadge: options.showHipaaBadge,
  })

  const root = h(
    'div',
    classes(
      'kivo-form',
      editing && 'kivo-form--edit',
      clientLook && 'kivo-form--v2',
      clientLook && hasCustomLook(theme) && 'kivo-form--custom',
    ),
  )
  applyThemeVars(theme, root, { brandColor: options.brandColor, colorsOnly: clientLook })
  if (!clientLook && device === 'desktop') setProperties(root, desktopWidthVars(theme))

  if (state === 'success') {
    // A time that was picked and then hidden by another answer was never sent, so it is no booking.
    const values = rulesOf(spec).shownAnswers(options.values ?? {})
    root.append(renderSuccessState(spec, { ...options, look, values, practiceName: practice.name }))
  } else if (state === 'submit_error') {
    root.append(renderSubmitErrorState(spec, options))
  } else {
    redraw(
      root,
      !clientLook && renderPracticeHeader(practice, chrome),
      chrome.formTitle && renderFormHeader(spec, editing),
      drawQuestions(options, () => root.parentNode === container),
      !clientLook && renderFormFooter(chrome),
    )
  }
  container.replaceChildren(root)
  return () => container.replaceChildren()
}
