/*
 * Plays the host for the tests: it draws a form into a container of its own and stores the answers
 * that the form reports. Drawing again passes the stored answers back in, as the form keeps none
 * between calls.
 */
import { within } from '@testing-library/react'
import { onTestFinished, vi } from 'vitest'

import type { FormValues } from '#renderer/formspec/answers/formValues.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'

import { renderForm, type RenderFormOptions, type SubmissionRecord } from './renderForm.ts'

export const specOf = (...elements: FormElement[]) => ({ ...buildEmptyForm('secure_intake').spec, elements })

/** Draws a form and keeps its answers, as a host does. */
export function showForm(elements: FormElement[], options: Partial<RenderFormOptions> = {}) {
  const container = document.body.appendChild(document.createElement('div'))
  // A container left behind would stay in the document for the tests that follow.
  onTestFinished(() => container.remove())
  const onSubmit = vi.fn<(record: SubmissionRecord) => Promise<void>>(async () => {})
  let values: FormValues = options.values ?? {}
  // Later entries win: the stored answers override those in `options`, and `more` overrides
  // everything for one drawing.
  const draw = (more: Partial<RenderFormOptions> = {}) =>
    renderForm(container, {
      formSpec: specOf(...elements),
      look: 'client-v2',
      onSubmit,
      ...options,
      values,
      onChange: (changed) => (values = changed),
      ...more,
    })
  draw()
  // The answers are returned as a function because each change replaces the object.
  return { container, page: within(container), draw, onSubmit, values: () => values }
}
