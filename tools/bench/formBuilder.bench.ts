// A form of 300 questions in the builder of the real application.
import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { addForm } from '#standin/forms/formRecords.ts'

import { figuresOf, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const TYPES = ['text', 'radio', 'email', 'checkbox_group', 'address', 'textarea'] as const

/**
 * A frame counts as over in a timer set from the animation callback, which comes after the
 * painting. Typing and dragging both wait for one such frame before they start the clock, so work
 * left from the last step is not counted. The first move of a drag is left out of its longest
 * frame. Each drag ends with Escape and no pointerup.
 */
const HELPERS = `
  ${UNTIL}
  const frame = () => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
  const median = (all) => all.toSorted((a, b) => a - b)[all.length >> 1]
  const button = (name) => [...document.querySelectorAll('button')].find((one) => one.textContent === name)
  const type = async (field) => {
    field.focus()
    const times = []
    for (const letter of 'a longer label, typed letter by letter') {
      await frame()
      const start = performance.now()
      document.execCommand('insertText', false, letter)
      await frame()
      times.push(performance.now() - start)
    }
    return median(times)
  }
  // The longest frame of a drag across the form.
  const dragOnce = async (grip) => {
    const at = (type, x, y) => new PointerEvent(type, { bubbles: true, clientX: x, clientY: y, pointerId: 1 })
    const { x, y } = grip.getBoundingClientRect()
    grip.dispatchEvent(at('pointerdown', x, y))
    let longest = 0
    for (let step = 1; step <= 60; step++) {
      await frame()
      const start = performance.now()
      grip.dispatchEvent(at('pointermove', x + 200, innerHeight / 2 + step * 2))
      await frame()
      if (step > 1) longest = Math.max(longest, performance.now() - start)
    }
    dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    await frame()
    return longest
  }
  // Of several, since any other program can hold up a single frame.
  const drag = async (grip) => {
    const longest = []
    for (let round = 0; round < 7; round++) longest.push(await dragOnce(grip()))
    return median(longest)
  }`

/**
 * The sheet is measured first, because the click on Preview brings up the client view. That view
 * is an iframe, so its document is asked for again until the question is in it. Dragging takes a
 * function that looks up the grip for every round, since a grip kept from the round before may no
 * longer be in the page.
 */
const MEASURE = `(async () => {
  ${HELPERS}
  const block = await until(() => document.querySelector('[data-element-id="q150"]'))
  block.click()
  const paperLetter = await type(await until(() => block.querySelector('input')))
  const paperDrag = await drag(() => block.querySelector('.kivo-paper__grip'))
  button('Preview').click()
  const view = await until(() => document.querySelector('iframe')?.contentDocument?.querySelector('[data-element-id="q150"]'))
  view.click()
  const label = await until(() => document.querySelector('.kivo-builder__inspector :is(input, textarea)'))
  const viewLetter = await type(label)
  await until(() => document.querySelector('.kivo-canvas__grip'))
  const viewDrag = await drag(() => document.querySelector('.kivo-canvas__grip'))
  return { paperLetter, paperDrag, viewLetter, viewDrag }
})()`

/**
 * All in milliseconds. The letters are medians over one typed sentence, the drags medians of the
 * longest frames of seven drags.
 */
interface Figures {
  paperLetter: number
  paperDrag: number
  viewLetter: number
  viewDrag: number
}

const measureAll = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const visibility = { when: { field: 'q0', op: 'not_equals', value: 'none' } } as const
    // Every odd question carries the rule on q0, 150 of them. The one that MEASURE works on, q150,
    // is even and has none, and 150 modulo 6 is 0, so it is a text question in the middle of the
    // form.
    const elements = Array.from({ length: 300 }, (_, index) => ({
      ...buildElement(TYPES[index % TYPES.length] ?? 'text', { id: `q${index}` }),
      ...(index % 2 === 1 && { visibility }),
    }))
    // The spread keeps what an empty form's spec has besides its elements. The form is stored
    // before the start, and its id is needed for the route below.
    const { form_id } = addForm(world, 'willow', {
      name: 'Long form',
      form_spec: { ...buildEmptyForm().spec, elements },
    })
    const kivo = start()
    try {
      await kivo.inPage(UNLOCK)
      // Only asks for the page and does not wait for it: MEASURE begins by waiting for q150 to
      // appear.
      await kivo.inPage(`dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/forms/my-forms/${form_id}' }))`)
      return await kivo.inPage<Figures>(MEASURE)
    } finally {
      await kivo.end()
    }
  })

const figure = figuresOf(measureAll)

/**
 * The figures are not divided by a budget, so the limits are themselves milliseconds.
 */
export const ratios: Ratio[] = [
  { what: 'ms until a letter typed on the sheet shows', atMost: 50, measure: figure('paperLetter') },
  { what: 'longest frame of a drag over the sheet, in ms', atMost: 50, measure: figure('paperDrag') },
  { what: 'ms until a letter typed beside the client view shows', atMost: 50, measure: figure('viewLetter') },
  { what: 'longest frame of a drag over the client view, in ms', atMost: 50, measure: figure('viewDrag') },
]
