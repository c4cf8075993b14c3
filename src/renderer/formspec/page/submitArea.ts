/*
 * Builds the end of the form and returns it as a list for the caller to place after the question
 * grids. The button normally stands in a wrapper of its own; with inline submit it is moved into
 * the last grid instead, which changes the body that was passed in. Disclaimers and notes are
 * returned either way.
 */
import { hasCustomLook } from '#renderer/formspec/look/pageChrome.ts'
import { isOutlineButton, type Theme } from '#renderer/formspec/look/themeVars.ts'
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { submitButtonLabel } from '#shared/formspec/subscribe.ts'

import { classes, h, type Child } from './dom.ts'
import type { FormBody } from './formBody.ts'
import type { FormLook } from './renderContext.ts'

const ALIGNMENTS = {
  left: 'kivo-submit-wrap--left',
  center: 'kivo-submit-wrap--center',
  right: 'kivo-submit-wrap--right',
}

/**
 * A contact form leaves out the disclaimers for secure intake, any other kind those for contact
 * forms. One without either mark is shown on both.
 */
function renderDisclaimers({ kind, states }: FormSpec): Child {
  const otherKind = kind === 'contact' ? 'secure_intake_only' : 'contact_only'
  const shown = (states.default.disclaimers ?? []).filter(({ show_when }) => show_when !== otherKind)
  return shown.length > 0 && h('div', 'kivo-form__disclaimers', ...shown.map(({ text }) => h('p', {}, text)))
}

/** What follows the questions: disclaimers, the submit button and the notes under it. */
export function drawSubmitArea(
  spec: FormSpec,
  theme: Theme,
  body: FormBody,
  { look, submitting }: { look: FormLook; submitting: boolean },
): Child[] {
  // The plain client look ignores the theme's outline style; it counts in the classic look or a
  // custom one.
  const outline = isOutlineButton(theme) && (look === 'default' || hasCustomLook(theme))
  const label = (submitting && spec.submission.submitting_label) || submitButtonLabel(spec)
  const submit = h(
    'button',
    { type: 'submit', class: classes('kivo-button', outline && 'kivo-button--outline'), disabled: submitting },
    label,
  )

  // Without a suitable grid, even an inline button falls back to the wrapper.
  const grid = spec.submission.inline_submit ? body.lastGrid : undefined
  if (!grid) {
    const wrap = h('div', classes('kivo-submit-wrap', ALIGNMENTS[theme.button?.alignment ?? 'left']), submit)
    return [renderDisclaimers(spec), wrap, ...body.buttonNotes]
  }
  // Putting the grid's last child into the new row moves it there, so the last question and the
  // button end up side by side.
  grid.append(
    h('div', 'kivo-submit-inline-row', grid.lastElementChild, h('div', 'kivo-field kivo-submit-inline', submit)),
  )
  return [renderDisclaimers(spec), ...body.buttonNotes]
}
