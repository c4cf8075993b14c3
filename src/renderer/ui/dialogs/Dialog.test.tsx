/*
 * Drives `Dialog` and `useConfirm` through a real provider and overlay host, clicking buttons by
 * their visible names. The small components here own the state that a page would hold, and each
 * test watches where the focus lands or what the promise answers. A lock is played by rendering
 * the same tree again with an inert host, so component state survives it. An answer or a returned
 * focus arrives later than the click, which is why those checks wait.
 */
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState, type ReactNode } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'

import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'
import { OverlayHost } from '#ui/theme/OverlayHost.tsx'

import { Dialog } from './Dialog.tsx'
import { useConfirm, type ConfirmOptions } from './useConfirm.ts'

/**
 * Keeps the same element structure for both values of `locked`, so a rerender updates the tree
 * instead of mounting it anew.
 */
const shell = (children: ReactNode, locked = false) => (
  <KivoThemeProvider>
    <OverlayHost inert={locked}>{children}</OverlayHost>
  </KivoThemeProvider>
)
/**
 * Waits for the button, because a dialog may still be opening when the previous click resolves.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

/**
 * Saving doesn't touch `open`, so the dialog is still there afterwards and the test has to press
 * Cancel.
 */
function Rename({ onSave }: { onSave: () => void }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button onClick={() => setOpen(true)}>Rename</button>
      <Dialog
        open={open}
        title="Maria Lopez"
        action={{ label: 'Save', onClick: onSave }}
        onClose={() => setOpen(false)}
      >
        <input aria-label="Name" />
      </Dialog>
    </>
  )
}

test('a dialog returns the focus when closed, and stays closed after a lock', async () => {
  const onSave = vi.fn<() => void>()
  const { rerender } = render(shell(<Rename onSave={onSave} />))
  await press('Rename')
  await press('Save')
  expect(onSave).toHaveBeenCalledOnce()
  await press('Cancel')
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Rename'))

  await press('Rename')
  // `open` is still true in `Rename` at this point. If the dialog merely hid during a lock without
  // calling `onClose`, the title would be back after the next rerender.
  rerender(shell(<Rename onSave={onSave} />, true))
  expect(screen.queryByText('Maria Lopez')).toBeNull()
  rerender(shell(<Rename onSave={onSave} />))
  expect(screen.queryByText('Maria Lopez')).toBeNull()
})

/**
 * Goes 0 → 1 → 2 → 0. The key makes step 2 a new dialog, mounted in the same commit that removes
 * step 1, instead of an update of the first.
 */
function Steps() {
  const [step, setStep] = useState(0)
  return (
    <main>
      <button onClick={() => setStep(1)}>Change link</button>
      {step > 0 && (
        <Dialog
          key={step}
          title={`Step ${step}`}
          action={{ label: 'Next', onClick: () => setStep(step === 2 ? 0 : 2) }}
          onClose={() => setStep(0)}
        />
      )}
    </main>
  )
}

test('the last of several dialogs in a row returns the focus to what opened the first', async () => {
  render(shell(<Steps />))
  await press('Change link')
  await press('Next')
  // Both steps have a "Next" button, so this wait keeps the second press from landing on step 1.
  await screen.findByText('Step 2')
  await press('Next')
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Change link'))
})

test('without animations, a dialog before the shell still opens in its field', async () => {
  // Matches just the reduced-motion query. The listener methods do nothing, in both their current
  // and their older names, so code that subscribes either way still runs.
  vi.stubGlobal('matchMedia', (query: string) => ({
    matches: query.includes('reduced-motion'),
    addEventListener: () => {},
    removeEventListener: () => {},
    addListener: () => {},
    removeListener: () => {},
  }))
  // Registered before rendering, so the global is restored even when an assertion fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  render(
    <Dialog title="911 address" onClose={() => {}}>
      <input aria-label="Street" autoFocus />
    </Dialog>,
    { wrapper: KivoThemeProvider },
  )
  // The close button can take focus too, so this checks that the field ends up with it.
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('Street')))
})

function Asker({ run, onAnswer }: Pick<ConfirmOptions, 'run'> & { onAnswer: (confirmed: boolean) => void }) {
  const confirm = useConfirm()
  // Leaves the `run` key out when there is none, instead of passing it as undefined.
  const ask = () => confirm({ title: 'Remove it?', confirmLabel: 'Remove', ...(run && { run }) }).then(onAnswer)
  return <button onClick={() => void ask()}>Ask</button>
}

test.each(['a lock', 'leaving the page'])('%s answers an open question with no', async (event) => {
  const onAnswer = vi.fn<(confirmed: boolean) => void>()
  const asker = <Asker onAnswer={onAnswer} />
  const { rerender } = render(shell(asker))
  await press('Ask')
  // The lock leaves `Asker` mounted and covers it; rendering null unmounts it, which aborts the
  // signal that `useConfirm` passed along.
  rerender(event === 'a lock' ? shell(asker, true) : shell(null))
  await waitFor(() => expect(onAnswer).toHaveBeenCalledExactlyOnceWith(false))
  expect(screen.queryByText('Remove it?')).toBeNull()
})

test.each([
  { thrown: 'It is in use.', says: /^It is in use\.$/ },
  { thrown: 'kivo_api_error|remove|0|UNKNOWN|', says: /can’t tell/ },
  { thrown: 'kivo_api_error|remove|503|DOWN|Down', says: /can’t tell/ },
])('a confirmation whose work fails with $thrown says $says and can be tried again', async ({ thrown, says }) => {
  const onAnswer = vi.fn<(confirmed: boolean) => void>()
  // Only the first call rejects. The second returns undefined, so the same button then succeeds
  // and the answer is true.
  const run = vi.fn<() => Promise<void>>().mockRejectedValueOnce(new Error(thrown))
  render(shell(<Asker run={run} onAnswer={onAnswer} />))
  await press('Ask')
  await press('Remove')
  expect((await screen.findByRole('alert')).textContent).toMatch(says)
  // A failure isn't an answer: the promise stays pending while the dialog offers another try.
  expect(onAnswer).not.toHaveBeenCalled()
  await press('Remove')
  await waitFor(() => expect(onAnswer).toHaveBeenCalledExactlyOnceWith(true))
})
