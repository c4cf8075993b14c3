/*
 * Renders icons and reads the resulting SVG: stroke width, accessibility attributes, classes and
 * motion styles. Some tests sample single icons; others walk through every export of `icons.ts`,
 * so a new icon is checked for its name, filled form and motion without a test of its own.
 */
import { render } from '@testing-library/react'
import type { ReactElement } from 'react'
import { expect, test } from 'vitest'

import * as icons from './icons.ts'
import { MASTER_STROKE, sizeInPx } from './iconStroke.ts'

const { CheckIcon, SendIcon } = icons

function drawn(icon: ReactElement) {
  const svg = render(icon).container.querySelector('svg')
  if (!svg) throw new Error('nothing drawn')
  return svg
}

// Stroke widths are in grid units, so the width on screen is stroke × size / 24. At 64 that is
// 0.75 × 64 / 24 = 2 px, the cap; at 16 it is 2.25 × 16 / 24 = 1.5 px.
test.each([
  { why: 'the master stroke at 24', icon: <CheckIcon />, stroke: `${MASTER_STROKE}` },
  { why: 'heavier when small', icon: <CheckIcon size={16} />, stroke: '2.25' },
  { why: 'a px text counts as a number', icon: <CheckIcon size="20px" />, stroke: '1.98' },
  { why: 'an em size has no px', icon: <CheckIcon size="1em" />, stroke: '1.75' },
  { why: 'never above 2 px on the screen', icon: <CheckIcon size={64} />, stroke: '0.75' },
  { why: 'its own stroke', icon: <CheckIcon strokeWidth={2.5} />, stroke: '2.5' },
  { why: 'filled keeps to its rule', icon: <CheckIcon size={16} strokeWidth={2.5} variant="filled" />, stroke: '1.75' },
])('stroke: $why', ({ icon, stroke }) => expect(drawn(icon).getAttribute('stroke-width')).toBe(stroke))

test('only positive numbers and px strings have a size in px', () =>
  expect([9, ' 20px ', '16.5', '1em', 0, -3, NaN].map(sizeInPx)).toEqual([9, 20, 16.5, null, null, null, null]))

test('an icon is decoration until it has a title', () => {
  expect(drawn(<CheckIcon />).getAttribute('aria-hidden')).toBe('true')
  const named = drawn(<CheckIcon title="Done" />)
  expect([named.getAttribute('role'), named.hasAttribute('aria-hidden')]).toEqual(['img', false])
  expect(named.firstElementChild?.outerHTML).toBe('<title>Done</title>')
})

test('every icon has a name of its own that follows from its id', () => {
  const set = Object.entries(icons)
  // Counts every export, so adding or removing an icon means changing this number.
  expect(set).toHaveLength(198)
  for (const [name, icon] of set) {
    // Drops the ending and puts a hyphen before each capital but the first: `LogInIcon` gives
    // "Log-In", lowercased to "log-in".
    const id = name.replace(/Icon$/, '').replace(/(?!^)[A-Z]/g, (letter) => `-${letter}`)
    expect([icon.displayName, icon.iconId, icon.hasFilled]).toEqual([name, id.toLowerCase(), true])
  }
})

test('every motion names parts that it draws, and stops for a pause and for less motion', () => {
  const moving = Object.values(icons).filter((icon) => icon.hasAnimation)
  expect(moving).toHaveLength(32)
  for (const Icon of moving) {
    const svg = drawn(<Icon animated />)
    const css = svg.querySelector('style')?.textContent ?? ''
    // Collects the class names that the styles select. A selector without a matching element would
    // animate nothing and raise no error.
    const parts = new Set(css.match(/(?<=\.)ki-[\w-]+/g))
    expect([...parts].filter((part) => !svg.querySelector(`.${part}`))).toEqual([])
    // Each animation other than `none` must read `--ki-play`, or `paused` couldn't hold it.
    const animations = css.match(/(?<=animation:)(?!none)[^}]+/g) ?? []
    expect(animations.filter((animation) => !animation.includes('var(--ki-play,running)'))).toEqual([])
    expect(css).toContain(`ki-${Icon.iconId}-`)
    expect(css).toContain('prefers-reduced-motion:reduce')
  }
})

test('the caller’s attributes win', () => {
  const svg = drawn(<SendIcon className="mine" aria-hidden={false} aria-label="Send" paused style={{ color: 'red' }} />)
  expect(svg.getAttribute('class')).toBe('ki-icon ki-icon-send ki-icon-mirror-rtl mine')
  expect([svg.getAttribute('aria-hidden'), svg.getAttribute('aria-label')]).toEqual(['false', 'Send'])
  expect([svg.style.color, svg.style.getPropertyValue('--ki-play')]).toEqual(['red', 'paused'])
})
