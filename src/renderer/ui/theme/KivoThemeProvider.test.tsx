/*
 * Checks that `KivoThemeProvider` follows the system and the person's choice without losing what
 * is on the page. A fake `matchMedia` reads from `system`, and `change` alters that object and
 * then calls the registered listeners, as a browser would. The tests look at the root element's
 * data attributes, at the identity of a field and at the style sheets in the document.
 */
import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Button, Input } from 'antd'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { APPEARANCE_KEY, readAppearance, writeAppearance } from './appearance.ts'
import { KivoThemeProvider } from './KivoThemeProvider.tsx'

/** The system's preferences, changed by the test as someone would in its settings. */
const system = { dark: false, reduce: false }
const listeners = new Set<() => void>()
/**
 * The new values have to be in place before the listeners run, because those read them again.
 * `act` lets React finish its updates before the test goes on.
 */
const change = (preferences: Partial<typeof system>) =>
  act(() => {
    Object.assign(system, preferences)
    listeners.forEach((changed) => changed())
  })

beforeEach(() => {
  Object.assign(system, { dark: false, reduce: false })
  localStorage.clear()
  vi.stubGlobal('matchMedia', (query: string) => ({
    // A getter, so that a query object handed out earlier also reports the current preference.
    // Queries about anything but these two don't match.
    get matches() {
      return query.includes('dark') ? system.dark : query.includes('reduced-motion') && system.reduce
    },
    addEventListener: (_: string, changed: () => void) => listeners.add(changed),
    removeEventListener: (_: string, changed: () => void) => listeners.delete(changed),
    // Listeners added under these older names are never called by `change`.
    addListener: () => {},
    removeListener: () => {},
  }))
})
afterEach(() => {
  vi.unstubAllGlobals()
})

const shown = () => {
  const { theme, colorScheme } = document.documentElement.dataset
  return [theme, colorScheme]
}

test('the look follows the system until someone chooses', () => {
  render(<KivoThemeProvider>Today</KivoThemeProvider>)
  expect(shown()).toEqual([undefined, 'light'])
  change({ dark: true })
  expect(shown()).toEqual([undefined, 'dark'])
  act(() => writeAppearance('light'))
  expect([shown(), readAppearance()]).toEqual([['light', 'light'], 'light'])
  act(() => writeAppearance('system'))
  expect(shown()).toEqual([undefined, 'dark'])
  // A stored value that isn't a known choice counts as "system".
  localStorage.setItem(APPEARANCE_KEY, 'blue')
  expect(readAppearance()).toBe('system')
})

test.each([false, true])(
  'typed words outlive a change of look and of motion, reduced at the start: %s',
  async (reduce) => {
    // Set before the first render, since the outer provider keeps the motion it started with.
    system.reduce = reduce
    render(
      <KivoThemeProvider>
        <textarea aria-label="Text to Maria" />
      </KivoThemeProvider>,
    )
    const field = screen.getByRole<HTMLTextAreaElement>('textbox')
    await userEvent.type(field, 'See you at nine')
    change({ reduce: !reduce })
    change({ dark: true })
    change({ reduce })
    // The same element, and not just an equal one: a page built anew would have an empty field.
    expect(screen.getByRole('textbox')).toBe(field)
    expect(field.value).toBe('See you at nine')
  },
)

test('a field has the colours of the theme that is shown, also when it was last used in another', async () => {
  const { rerender } = render(<KivoThemeProvider>{null}</KivoThemeProvider>)
  // Sets the scheme, shows or removes the field, and returns the sheets that hold the variables of
  // `Input`.
  const variables = async ({ dark, hasField }: { dark: boolean; hasField: boolean }) => {
    change({ dark })
    rerender(<KivoThemeProvider>{hasField && <Input aria-label="Name" />}</KivoThemeProvider>)
    // Lets pending effects and promises finish, so that the sheets are up to date when they are
    // read.
    await act(async () => {})
    const sheets = [...document.querySelectorAll('style')].map(({ textContent }) => textContent)
    return sheets.filter((sheet) => sheet.includes('.ant-input{--ant-'))
  }
  const light = await variables({ dark: false, hasField: true })
  expect(light).toHaveLength(1)
  // The sheet stays after its field has gone, which is what could leave old colours behind.
  expect(await variables({ dark: false, hasField: false })).toEqual(light)
  const dark = await variables({ dark: true, hasField: true })
  // Still one sheet, but with other content: the dark one has replaced the light one.
  expect([dark.length, dark[0] === light[0]]).toEqual([1, false])
  expect(await variables({ dark: false, hasField: true })).toEqual(light)
  // Here the scheme changes while no field is shown, so the next field must not get the light
  // sheet it last had.
  await variables({ dark: false, hasField: false })
  await variables({ dark: true, hasField: false })
  expect(await variables({ dark: true, hasField: true })).toEqual(dark)
})

test('a busy button says so, and is restored afterwards', () => {
  const button = (loading: boolean) => (
    <KivoThemeProvider>
      <Button loading={loading} aria-disabled={false}>
        Save
      </Button>
    </KivoThemeProvider>
  )
  const { rerender } = render(button(false))
  const state = () => ['aria-busy', 'aria-disabled'].map((name) => screen.getByRole('button').getAttribute(name))
  rerender(button(true))
  expect(state()).toEqual(['true', 'true'])
  // `aria-busy` has to go entirely, while `aria-disabled` returns to the value that the caller
  // gave.
  rerender(button(false))
  expect(state()).toEqual([null, 'false'])
})
