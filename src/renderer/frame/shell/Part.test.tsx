/*
 * Checks that a failing part is contained and can be started again, both when it throws while
 * drawing and when its file fails to load. The first test swaps entries in the shared table of
 * parts, the second wraps a loader of its own.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'

import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import { parts } from '#renderer/frame/routes.tsx'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { Part } from './Part.tsx'
import { PartGuard } from './PartGuard.tsx'

test('a part that breaks says so, leaves the others running and can be restarted', async () => {
  let broken = true
  const before = { UpdateToasts: parts.UpdateToasts, RingService: parts.RingService }
  // The table is shared by the module, so it is restored even if a check fails. A part that wasn't
  // there before is deleted, not left as undefined.
  onTestFinished(() => {
    for (const [name, part] of Object.entries(before))
      if (part) Reflect.set(parts, name, part)
      else Reflect.deleteProperty(parts, name)
  })
  Object.assign(parts, {
    RingService: () => <p>Ringing</p>,
    UpdateToasts() {
      if (broken) throw new Error('broken')
      return <p>Up to date</p>
    },
  })
  render(
    <KivoThemeProvider>
      <Part name="UpdateToasts" props={{}} />
      <Part name="RingService" props={{}} />
    </KivoThemeProvider>,
    { onCaughtError: () => {} },
  )
  await screen.findByText('Update notices stopped working')
  expect(screen.getByText('Ringing')).toBeTruthy()

  // The part reads this flag at each drawing, so the restart succeeds without a new component.
  broken = false
  await userEvent.click(screen.getByRole('button', { name: 'Try again' }))
  expect(await screen.findByText('Up to date')).toBeTruthy()
})

test('a part whose file could not be read is read again on "Try again"', async () => {
  const load = vi.fn<() => Promise<() => string>>(async () => () => 'Here')
  // The first load alone fails. "Here" can appear only if the retry calls the loader again instead
  // of reusing the rejected promise.
  load.mockRejectedValueOnce(new Error('not read'))
  const Late = onFirstUse(load, (component) => component)
  const element = (
    <KivoThemeProvider>
      <PartGuard label="Search">
        <Late />
      </PartGuard>
    </KivoThemeProvider>
  )
  await act(async () => void render(element, { onCaughtError: () => {} }))
  const tryAgain = await screen.findByRole('button', { name: 'Try again' })
  await new Promise((read) => setTimeout(read, 600))
  await act(async () => tryAgain.click())
  expect(screen.getByText('Here')).toBeTruthy()
})
