/*
 * Drives the shared controls the way a person would, with Tab, arrows, Enter and clicks, and
 * checks what is then focused, chosen or called. The helpers for initials and counts are called
 * directly. Elements are mostly found by role and accessible name, so a change to a label or an
 * ARIA attribute can fail a test even when the look stays the same.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test, vi } from 'vitest'

import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'
import { groupTotal, navAriaLabel, navBadgeText } from '#ui/nav/navCounts.ts'
import { NavItem } from '#ui/nav/NavItem.tsx'

import { avatarInitials } from './Avatar.tsx'
import { ListRow } from './page/ListRow.tsx'
import { SegmentedControl } from './SegmentedControl.tsx'
import { SpineAction } from './spine/SpineAction.tsx'
import { SpineRow } from './spine/SpineRow.tsx'
import { TimeSpine } from './spine/TimeSpine.tsx'
import { TabBar } from './TabBar.tsx'

// The initials come from the first and the last word that hold a letter, so "(555)" is passed over
// and a single word gives one initial.
test.each([
  ['front desk team', 'FT'],
  ['dr. north clinic', 'DC'],
  ['(555) reception', 'R'],
  ['élodie', 'É'],
  ['123 ?', ''],
])('avatarInitials of %s', (name, initials) => expect(avatarInitials(name)).toBe(initials))

test('invalid counts show nothing', () => {
  // The badge stops at 99, cuts a fraction down and stays empty for zero, negative or missing
  // counts.
  expect([99, 100, 3.7, -2, 0, NaN, undefined].map(navBadgeText)).toEqual(['99', '99+', '3', '', '', '', ''])
  // The undefined and infinite counts are left out, which leaves 2 + 5.
  expect(groupTotal([2, undefined, 5, Infinity])).toBe(7)
  // The spoken label gives the full number where the badge would say 99+.
  expect(navAriaLabel('Messages', 250)).toBe('Messages, 250 unread')
})

test('a sidebar item announces its count and its dot to screen readers', () => {
  render(<NavItem collapsed label="Dashboard" count={4} dot="coral" />)
  expect(screen.getByRole('button', { name: 'Dashboard, 4 unread, something urgent to fix' })).toBeTruthy()
})

const options = (...disabled: string[]) =>
  ['A', 'B', 'C'].map((value) => ({ value, label: value, disabled: disabled.includes(value) }))

// Each case starts at A. In the wrapping case, the first key passes over B to C and the second
// goes round to A. End with C disabled leaves the choice at A; it doesn't fall back to B.
test.each([
  { why: 'skips what is disabled', disabled: ['B'], keys: '{ArrowRight}', chosen: 'C' },
  { why: 'wraps', disabled: ['B'], keys: '{ArrowRight}{ArrowDown}', chosen: 'A' },
  { why: 'the end is disabled', disabled: ['C'], keys: '{End}', chosen: 'A' },
  { why: 'nothing else can be chosen', disabled: ['A', 'B', 'C'], keys: '{ArrowLeft}', chosen: 'A' },
])('segmented keys: $why', async ({ disabled, keys, chosen }) => {
  function Choice() {
    const [value, setValue] = useState('A')
    return <SegmentedControl aria-label="Letter" options={options(...disabled)} value={value} onChange={setValue} />
  }
  render(<Choice />)
  await userEvent.tab()
  await userEvent.keyboard(keys)
  const radio = screen.getByRole('radio', { checked: true })
  expect(radio.textContent).toBe(chosen)
  // With A disabled, Tab finds no radio to land on, so the checked one must not have the focus.
  expect(document.activeElement === radio).toBe(!disabled.includes('A'))
})

test('the left arrow leads from the first tab to the last', async () => {
  const onChange = vi.fn<(value: string) => void>()
  render(
    <TabBar
      aria-label="Calls"
      items={options().map((item) => ({ ...item, count: 0 }))}
      value="A"
      onChange={onChange}
    />,
  )
  await userEvent.tab()
  await userEvent.keyboard('{ArrowLeft}')
  // The value stays "A" because the mock never updates it, so the focus has to move without
  // waiting for the caller. The text is exactly "C", which also shows that a count of 0 adds
  // nothing to the tab.
  expect([onChange.mock.calls, document.activeElement?.textContent]).toEqual([[['C']], 'C'])
})

test('a clickable row works like a button, and a control in it keeps its own clicks', async () => {
  const [open, call] = [vi.fn<() => void>(), vi.fn<() => void>()]
  render(<ListRow title="Maria" onClick={open} trailing={<button onClick={call}>Call</button>} />)
  await userEvent.tab()
  // Space and Enter open the row once each. The later Enter on the inner button must leave that
  // count at 2.
  await userEvent.keyboard(' {Enter}')
  expect(screen.getByRole('button', { name: 'Maria', pressed: false })).toBe(document.activeElement)
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  expect([open.mock.calls.length, call.mock.calls.length]).toEqual([2, 1])
})

test('a typed word confirms, and the dialog can’t be closed while the work runs', async () => {
  const cancelled = vi.fn<() => void>()
  // Holds the promise's resolver, so the test decides how long the work runs.
  let finish = () => {}
  const work = vi.fn<() => Promise<void>>(() => new Promise((done) => (finish = done)))
  const dialog = (open: boolean) => (
    <ConfirmDanger
      open={open}
      title="Delete Maria?"
      consequences={['Her notes are gone.']}
      confirmText="DELETE"
      confirmLabel="Delete contact"
      onConfirm={work}
      onCancel={cancelled}
    />
  )
  const { rerender } = render(dialog(true))
  const field = screen.getByLabelText<HTMLInputElement>('Type DELETE to confirm')
  // The case differs from DELETE, so Enter must do nothing.
  await userEvent.type(field, 'Delete{Enter}')
  expect(work).not.toHaveBeenCalled()

  await userEvent.clear(field)
  // Spaces around the word are trimmed. The second Enter and the Escape arrive while the work is
  // pending, so neither may start it again or cancel.
  await userEvent.type(field, ' DELETE {Enter}{Enter}')
  await userEvent.keyboard('{Escape}')
  expect([work.mock.calls.length, cancelled.mock.calls.length, field.disabled]).toEqual([1, 0, true])

  finish()
  // Finishing the work only unlocks the field; the dialog is still there to be cancelled, since
  // closing it is up to the caller.
  await expect.poll(() => field.disabled).toBe(false)
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(cancelled).toHaveBeenCalledOnce()

  // The component stays mounted between the two renders, so the empty field shows that reopening
  // clears it.
  rerender(dialog(false))
  rerender(dialog(true))
  expect(screen.getByLabelText<HTMLInputElement>('Type DELETE to confirm').value).toBe('')
})

test('a list is one stop for the Tab key, which stays at its row when another one arrives', async () => {
  const callsOf = (...names: string[]) => (
    <>
      <TimeSpine aria-label="Calls">
        {names.map((name) => (
          <SpineRow key={name} id={name} title={name} onOpen={() => {}} action={<SpineAction>Call</SpineAction>} />
        ))}
      </TimeSpine>
      <button type="button">After the list</button>
    </>
  )
  const page = render(callsOf('Ana', 'Ben', 'Cleo'))
  await userEvent.tab()
  await userEvent.keyboard('{ArrowDown}')
  // Zoe pushes Ben from the second place to the third. The Tab stop must go with Ben and not stay
  // at the position.
  page.rerender(callsOf('Zoe', 'Ana', 'Ben', 'Cleo'))
  // Every row has a button named Call, so the description tells them apart.
  const callBen = screen.getByRole('button', { name: 'Call', description: 'Ben' })
  await userEvent.tab()
  expect(document.activeElement).toBe(callBen)
  await userEvent.tab()
  expect(document.activeElement).toBe(screen.getByText('After the list'))
  await userEvent.tab({ shift: true })
  expect(document.activeElement).toBe(callBen)
})
