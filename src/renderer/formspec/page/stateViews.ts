// The views that take the form's place once it was sent, or could not be.
import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { renderBookingOutcome } from '#renderer/formspec/booking/bookedViews.ts'
import { STATE_COPY } from '#renderer/formspec/formCopy.ts'
import type { FormSpec, FormStates, SuccessAction } from '#shared/formspec/formSpec.ts'
import { isSignupOnlyForm } from '#shared/formspec/subscribe.ts'
import { safeActionHref } from '#shared/values/links.ts'
import { textOf } from '#shared/values/read.ts'

import { button, h } from './dom.ts'
import { icon, ringedIcon } from './icons.ts'
import type { FormLook } from './renderContext.ts'

export interface SuccessOptions {
  look: FormLook
  /** The answers as they were sent, without hidden ones. */
  values: FormValues
  /**
   * Fills in the default message when the practice wrote none, and is handed on to the booking
   * views.
   */
  practiceName?: string | undefined
  /** A subscription still waits for the client to confirm it by e-mail. */
  pendingConfirmation?: boolean | undefined
  /**
   * Shown only with a label and a path on this site; otherwise it is left out without a word.
   */
  continueAction?: { label: string; href: string } | undefined
  /**
   * Without it, a reset button is still drawn but does nothing.
   */
  onReset?: (() => void) | undefined
}

/** Forms that still carry these former defaults show today's. */
const OLD_DEFAULT_SUCCESS = { title: 'Message sent', message: 'Thanks for reaching out. We will follow up shortly.' }

/** Null if the practice wrote no message of its own. */
function ownMessage(state: FormStates['success']): string | null {
  const message = textOf(state.message).trim()
  // Today's default counts as no message too, so a form that stores it can still get the wording
  // with the practice's name.
  return ['', OLD_DEFAULT_SUCCESS.message, STATE_COPY.sent].includes(message) ? null : message
}

/**
 * Title and message fall back separately: a form with the title "Message sent" and a message of
 * its own gets today's title and keeps its message.
 */
function successText(state: FormStates['success'], practiceName: string | undefined) {
  const [title, practice] = [textOf(state.title).trim(), practiceName?.trim()]
  return {
    title: ['', OLD_DEFAULT_SUCCESS.title].includes(title) ? STATE_COPY.thanks : title,
    message: ownMessage(state) ?? (practice ? STATE_COPY.sentTo(practice) : STATE_COPY.sent),
  }
}

/** A path on this site. Browsers drop tabs and line breaks from an address, so "/<tab>/" would leave it like "//". */
function safeContinueHref(href: unknown): string | null {
  const path = textOf(href).trim()
  // One slash must come first, with no slash or backslash after it, since browsers read "/\" like
  // "//", the start of another host. So "/next" passes and "//evil.example" gives null. Tabs and
  // line breaks are refused anywhere in the path.
  return /^\/(?![/\\])[^\t\n\r]*$/.test(path) ? path : null
}

function continueButton(action: SuccessOptions['continueAction']): HTMLElement | null {
  const [href, label] = [safeContinueHref(action?.href), textOf(action?.label).trim()]
  if (!href || !label) return null
  const link = h('a', { class: 'kivo-button kivo-state-view__action kivo-state-view__action--continue', href }, label)
  return h('div', 'kivo-state-view__actions kivo-state-view__actions--continue', link)
}

/**
 * Gives a list of one or none, so that flatMap drops the actions that can't be drawn: those
 * without a label, of another type, or with an address that safeActionHref turns down.
 */
function actionButton(action: SuccessAction, onReset: SuccessOptions['onReset']): HTMLElement[] {
  if (!textOf(action.label).trim()) return []
  if (action.type === 'reset_form')
    return [button('kivo-button kivo-state-view__action', () => onReset?.(), action.label)]
  const href = action.type === 'link' && safeActionHref(action.href)
  const className = 'kivo-button kivo-button--outline kivo-state-view__action kivo-state-view__action--link'
  // Inside a frame, "_top" makes the link replace the whole page and not just the form.
  return href ? [h('a', { class: className, href, target: '_top', rel: 'noopener noreferrer' }, action.label)] : []
}

export function renderSuccessState(spec: FormSpec, options: SuccessOptions): HTMLElement {
  const { look, values, practiceName, pendingConfirmation, onReset } = options
  const onward = continueButton(options.continueAction)
  const confirmNote =
    pendingConfirmation &&
    h('p', 'kivo-state-view__message kivo-state-view__message--confirm', STATE_COPY.confirmSubscription)
  const { success } = spec.states
  // Gives false if nothing is left, so that no empty row of buttons is drawn.
  const buttons = (isShown: (action: SuccessAction) => boolean) => {
    const shown = (success.actions ?? []).filter(isShown).flatMap((action) => actionButton(action, onReset))
    return shown.length > 0 && h('div', 'kivo-state-view__actions', ...shown)
  }
  const words = ownMessage(success)
  // A booking takes precedence: if there is an outcome to show, it replaces the plain view below.
  // It gets the practice's own words but no default ones, and the links but no reset button.
  const outcome = renderBookingOutcome(
    spec.elements,
    values,
    practiceName,
    [words && h('p', 'kivo-state-view__message', words), buttons(({ type }) => type === 'link')],
    confirmNote,
    onward,
  )
  if (outcome) return outcome

  // If signing up was all the form did, nothing is finished until the client confirms. The title
  // then says so, and the message stays empty because the confirmation note takes its place.
  const onlyConfirms = pendingConfirmation && isSignupOnlyForm(spec)
  const { title, message } = onlyConfirms
    ? { title: STATE_COPY.almostDone, message: '' }
    : successText(success, practiceName)
  return h(
    'div',
    { class: 'kivo-state-view', role: 'status' },
    h(
      'div',
      'kivo-state-view__icon kivo-state-view__icon--success',
      look === 'client-v2' ? icon('check') : ringedIcon('success'),
    ),
    h('h2', 'kivo-state-view__title', title),
    message && h('p', 'kivo-state-view__message', message),
    confirmNote,
    buttons(({ type }) => !onward || type !== 'reset_form'),
    onward,
  )
}

/**
 * Offers a retry through the host if it gave a callback, and otherwise by loading the page again.
 * Only the button's label has a fallback here; title and message are drawn as the spec holds them.
 */
export function renderSubmitErrorState(
  spec: FormSpec,
  { onRetry }: { onRetry?: (() => void) | undefined },
): HTMLElement {
  const { title, message, retry_label } = spec.states.submit_error
  // In a preview, the page to reload is the frame's: the application's own carries the calls.
  const retry = button(
    'kivo-button kivo-state-view__action',
    () => (onRetry ? onRetry() : view.ownerDocument.location.reload()),
    retry_label?.trim() || STATE_COPY.retry,
  )
  // The retry button above refers to this constant before it is set. That works because the
  // reference is read on a click, when the view exists.
  const view: HTMLElement = h(
    'div',
    { class: 'kivo-state-view', role: 'alert' },
    h('div', 'kivo-state-view__icon kivo-state-view__icon--error', ringedIcon('error')),
    h('h2', 'kivo-state-view__title', title),
    h('p', 'kivo-state-view__message', message),
    h('div', 'kivo-state-view__actions', retry),
  )
  return view
}
