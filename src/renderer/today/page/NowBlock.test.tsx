/*
 * Renders NowBlock with one row that holds two crisis calls from the same phone, marks it handled
 * through the menu and checks which calls the bridge was told about. The two cases differ only in
 * who owned the phone at the time of the call.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { NeedYouRow } from '#renderer/today/needYou/needYouRow.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { NowBlock } from './NowBlock.tsx'
import type { RowContext } from './useRowNames.ts'

afterEach(() => void vi.unstubAllGlobals())

// A sole owner is reached for both calls, so both end. With two owners the earlier call may be the
// other one's and has to stay.
test.each([
  { owners: ['Ann Keller'], marked: ['first', 'second'] },
  { owners: ['Ann Keller', 'Bob Keller'], marked: ['second'] },
])('of two crisis calls from the phone of $owners, "Mark handled" ends $marked', async ({ owners, marked }) => {
  const markCrisisHandled = vi.fn<KivoBridge['calls']['markCrisisHandled']>(async () => ({ ok: true }))
  playKivo({ calls: { markCrisisHandled } })
  const [first, second] = ['first', 'second'].map((callId) => ({ callId, lineId: 'front' }))
  // The crisis is at 2 and the row at 3, so a card that looked up owners at the row's time would
  // find only Ann and fail the second case.
  const crisis = { ...second, phone: '+15035550142', at: 2, earlier: [first], callBackTo: null, standing: null }
  const row = { key: 'row', kind: 'crisis', phone: '+15035550142', lineId: 'front', at: 3, crisis }
  // Bob has had a phone of his own since.
  const ownersAt = (_phone: string, at: number) => (at === 2 ? owners : ['Ann Keller'])
  const names = {
    owners: ownersAt,
    saved: () => 'Ann Keller',
    person: () => 'Ann Keller',
    reach: (phone: string) => phone,
    line: () => 'Front desk',
  }
  render(
    <KivoThemeProvider>
      <NowBlock
        crises={[row as unknown as NeedYouRow]}
        e911={[]}
        context={{ names, now: 3 } as unknown as RowContext}
        filledTaken={false}
      />
    </KivoThemeProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Mark handled' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Called back' }))
  // The calls are marked asynchronously, hence the wait. toEqual also checks the order, the
  // earlier call first.
  await waitFor(() => expect(markCrisisHandled.mock.calls.map(([, callId]) => callId)).toEqual(marked))
})
