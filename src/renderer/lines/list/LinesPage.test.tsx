/*
 * Checks when the rows of the lines page appear and that a link opens its transfer, with the clock
 * under the test's control. The played reads answer after a set delay, `pass` moves the time on,
 * and `rows` reads the accessible labels of what is then on screen.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { testPort } from '#shared/account/testPort.ts'
import type { RingingPeople, ServerLine } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { LinesPage } from './LinesPage.tsx'

// Must be in place before the page renders, since timers set before the switch would run on the
// real clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
/**
 * Runs inside `act`, so the state changes set off by the timers are rendered before the next look.
 * The async variant also lets promises between timers settle.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms).then(() => {}))

const LINE: ServerLine = { id: 'front', display_name: 'Desk', telnyx_number: '+15035550110' }
const rows = () => screen.queryAllByRole('button', { name: /^Desk/ }).map((row) => row.getAttribute('aria-label'))

function openPage(transferId: string | null = null) {
  return render(
    <KivoThemeProvider>
      <LinesPage
        session={{} as SessionContext}
        admin
        practiceName="Willow"
        owner
        lines={[]}
        linesStatus="known"
        onOpenContact={() => {}}
        faxStart={undefined}
        faxId={null}
        startAdding={false}
        transferId={transferId}
        onStartConsumed={() => {}}
        onOpen={() => {}}
        onNavigate={() => {}}
        onLinesChanged={async () => {}}
      />
    </KivoThemeProvider>,
  )
}

// At 500 ms neither service has answered and no row may show. By 1,500 ms the 700 ms answer is in
// its row, while the one due after 60,000 ms is no longer waited for and the row reads “Open”.
test.each([
  {
    why: 'wait for who rings',
    answersAfter: 700,
    first: 'Desk, (503) 555-0110. Rings nobody right now · calls go to voicemail',
  },
  { why: 'don’t wait long for a silent service', answersAfter: 60_000, first: 'Desk, (503) 555-0110. Open' },
])('the rows $why', async ({ answersAfter, first }) => {
  const ringing = () => new Promise<RingingPeople>((done) => setTimeout(() => done({ people: [] }), answersAfter))
  playKivo({ lineControls: { all: async () => [LINE], hours: async () => null, ringing } })
  openPage()
  await pass(500)
  expect(rows()).toEqual([])
  await pass(1000)
  expect(rows()).toEqual([first])
})

test('a link opens its transfer, whether the page already knows it or not', async () => {
  const port = testPort({ stage: 'with_carrier', display_name: 'Billing' })
  playKivo({
    lineControls: { all: async () => [LINE], hours: async () => null },
    porting: { list: async () => [port] },
  })
  // The second visit mounts the page anew after the transfers have been read once, so the link
  // must also work when they are known from the first render.
  for (const _visit of ['first', 'second']) {
    const { unmount } = openPage(port.port_id)
    await pass(1500)
    expect(screen.queryByRole('dialog', { name: /Billing|555-0141/ })).not.toBeNull()
    unmount()
  }
})
