/*
 * Renders rows in a list with fake timers and checks how row, list, controller and toast work
 * together: what is redrawn, when a press is undone or committed, where the focus goes and which
 * rows get a box.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { Profiler } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { SpineRow } from './SpineRow.tsx'
import { TimeSpine } from './TimeSpine.tsx'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Runs inside act, so that what the timers change is rendered before the next line of the test.
 */
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const undoKey = (target: Element, more = {}) => fireEvent.keyDown(target, { key: 'z', ctrlKey: true, ...more })

test('marking one row done redraws that row alone', () => {
  const redrawn: string[] = []
  const ids = ['a', 'b', 'c']
  render(
    <TimeSpine aria-label="Today">
      {ids.map((id) => (
        <Profiler key={id} id={id} onRender={() => redrawn.push(id)}>
          <SpineRow id={id} title={id} onDone={() => {}} />
        </Profiler>
      ))}
    </TimeSpine>,
  )
  // Forgets the first render, which draws all three rows.
  redrawn.length = 0
  fireEvent.click(screen.getByRole('checkbox', { description: 'b' }))
  // Covers the whole course of the row, which is hidden 600 + 240 = 840 ms after the press.
  wait(900)
  expect(new Set(redrawn)).toEqual(new Set(['b']))
})

test('undo works by the key, but not while someone writes', () => {
  const onDone = vi.fn<() => void>()
  render(
    <>
      <input aria-label="Note" />
      <TimeSpine aria-label="Today">
        <SpineRow id="a" title="Call Ana" onDone={onDone} doneLabel="Call marked done" />
      </TimeSpine>
    </>,
  )
  const box = screen.getByRole('checkbox', { description: 'Call Ana' })
  fireEvent.click(box)
  // The toast comes up 120 ms after the press.
  wait(200)
  expect(screen.getByRole('status').textContent).toBe('Call marked done: Call AnaUndo')
  // Neither of these may undo: the first goes to a text field, the second has Shift pressed.
  undoKey(screen.getByRole('textbox'))
  undoKey(box, { shiftKey: true })
  expect(box).toHaveProperty('checked', true)
  // False means that the default action was prevented, so the key was taken as an undo.
  expect(undoKey(box)).toBe(false)
  expect(box).toHaveProperty('checked', false)
  // Well past the end of the undo window at 6120 ms, when the row would have committed.
  wait(9000)
  expect(onDone).not.toHaveBeenCalled()
})

test('leaving the page commits what is pending', () => {
  const onDone = vi.fn<() => void>()
  const list = render(
    <TimeSpine aria-label="Today">
      <SpineRow id="a" title="Call Ana" onDone={onDone} />
    </TimeSpine>,
  )
  fireEvent.click(screen.getByRole('checkbox'))
  // No time has passed since the click, so the row is still pressed and has no toast yet. It must
  // commit all the same.
  list.unmount()
  expect(onDone).toHaveBeenCalledOnce()
})

test('a key meant for a row that has just gone doesn’t mark the next one done', async () => {
  const rows = (...ids: string[]) => (
    <TimeSpine aria-label="Today">
      {ids.map((id) => (
        <SpineRow key={id} id={id} title={id} onDone={() => {}} />
      ))}
    </TimeSpine>
  )
  const list = render(rows('Maya', 'Noah'))
  screen.getByRole('checkbox', { description: 'Maya' }).focus()
  list.rerender(rows('Noah'))
  // Lets the microtask run that moves the focus.
  await act(async () => {})
  const next = screen.getByRole('checkbox', { description: 'Noah' })
  expect(document.activeElement).toBe(next)
  // Gives false while Space is being ignored and true once the pause is over.
  const presses = () => fireEvent.keyDown(next, { key: ' ' })
  expect(presses()).toBe(false)
  wait(500)
  expect(presses()).toBe(true)
})

test('only tasks in a list with work to do can be marked done', () => {
  render(
    <>
      <TimeSpine aria-label="Today">
        <SpineRow id="visit" kind="visit" status="urgent" title="Visit" onDone={() => {}} />
        <SpineRow id="ai" kind="ai" status="urgent" title="AI" onDone={() => {}} />
        <SpineRow id="plain" status="attention" title="Nothing to do" />
      </TimeSpine>
      <SpineRow id="alone" title="Without a list" onDone={() => {}} />
    </>,
  )
  // The visit and the ai row are of kinds that can't be done, the plain row has no onDone, and the
  // last one has no controller.
  expect(screen.queryByRole('checkbox')).toBeNull()
  // The urgent visit has no dot at all, and the ai row's dot is named Kivo whatever its status.
  expect(screen.getAllByRole('img').map((dot) => dot.getAttribute('aria-label'))).toEqual(['Kivo', 'Needs attention'])
})
