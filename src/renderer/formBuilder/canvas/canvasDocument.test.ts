/*
 * Runs drawing and event binding against the test document: `drawCanvas` fills the body, and
 * `bindCanvas` turns dispatched events into handler calls. The listeners sit on the document
 * rather than on drawn nodes, so one binding lasts through a redraw until its stop function is
 * called.
 */
import { afterEach, expect, test } from 'vitest'

import { field, formOf } from '#renderer/formspec/edit/testForms.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import type { BookingCalendar } from '#shared/schedule/bookingStep.ts'

import { bindCanvas } from './bindCanvas.ts'
import { drawCanvas, type CanvasForm } from './drawCanvas.ts'

/**
 * Every weekday is open, so the result does not depend on the day the test runs.
 */
const WEEK = [0, 1, 2, 3, 4, 5, 6].map((day) => ({ day, start_time: '09:00', end_time: '17:00' }))
const CALENDAR: BookingCalendar = {
  lineId: 'front',
  name: 'Front desk',
  enabled: true,
  hoursSource: 'own',
  practiceSummary: null,
  config: { weekly_hours: WEEK },
}

const draw = (elements: FormElement[], rest: Partial<CanvasForm> = {}) =>
  drawCanvas(document, {
    spec: formOf(elements),
    theme: { schema_version: 1 },
    title: 'Intake',
    intro: '',
    practiceName: 'Willow',
    logoUrl: null,
    brand: '#3F6E5E',
    showBranding: true,
    showKivo: true,
    calendars: null,
    view: 'form',
    values: {},
    onValues: () => {},
    width: 800,
    ...rest,
  })

afterEach(() => document.body.replaceChildren())

test('a booking step shows sample times of its linked calendar for every open day, and none once it is off', async () => {
  // The step's own hours are empty, so the 9:00 am below has to come from the calendar whose
  // `lineId` matches.
  const config = { calendar_line_id: 'front', weekly_hours: [], waitlist_enabled: true, advance_days_max: 14 }
  const step = field('when', 'scheduling', { scheduling_config: config })
  draw([step], { calendars: [CALENDAR] })
  // Times arrive through an async fetch after the draw has returned. The checks for absent text
  // come after this wait, since they would pass too early on a form still without times.
  await expect.poll(() => document.body.textContent).toContain('9:00 am')
  expect(document.body.textContent).not.toContain('Full')
  draw([step], { calendars: [{ ...CALENDAR, enabled: false }] })
  await expect.poll(() => document.body.textContent).toContain('No times are open')
  expect(document.body.textContent).not.toContain('9:00 am')
})

test('the drawn form is selected and moved, but its buttons and its fields’ own undo are left alone', () => {
  const heard: string[] = []
  draw([field('a', 'text', { label: 'Name' })])
  const stop = bindCanvas(document, () => ({
    onSelect: (id) => heard.push(`select ${id}`),
    onFocus: (id) => heard.push(`focus ${id}`),
    onSelectHeader: () => heard.push('header'),
    onMoveKey: (id, direction) => heard.push(`move ${id} ${direction}`),
    onUndoKey: () => heard.push('undo'),
  }))
  const on = (selector: string, event: Event) => document.querySelector(selector)?.dispatchEvent(event)
  // Events must bubble to reach the listeners on the document.
  const key = (name: string, held = {}) =>
    new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...held })
  const click = () => new MouseEvent('click', { bubbles: true, cancelable: true })
  // Dispatching is synchronous, so whatever the handlers heard is in the log once `act` returns.
  const said = (act: () => unknown) => {
    heard.length = 0
    act()
    return heard.join()
  }

  expect(said(() => on('h2', click()))).toBe('header')
  expect(said(() => on('h2', new FocusEvent('focusin', { bubbles: true })))).toBe('')
  // The send button belongs to no element, so the click clears the selection.
  expect(said(() => on('[type="submit"]', click()))).toBe('select null')
  // Alt with an arrow moves a block only when the block itself has the focus; from the input
  // inside it, the same keys do nothing here.
  expect(said(() => on('[data-element-id="a"]', key('ArrowUp', { altKey: true })))).toBe('move a -1')
  expect(said(() => on('[data-element-id="a"] input', key('ArrowUp', { altKey: true })))).toBe('')
  expect(said(() => on('[data-element-id="a"] input', key('z', { ctrlKey: true })))).toBe('')
  expect(said(() => on('[data-element-id="a"]', key('z', { ctrlKey: true })))).toBe('undo')

  draw([field('a')], { view: 'after' })
  // The click is stopped in the capture phase, before the listener that selects can run; otherwise
  // a selection would be heard.
  expect(said(() => on('.kivo-state-view button', click()))).toBe('')
  stop()
  expect(said(() => on('h2', click()))).toBe('')
})
