import { render, screen } from '@testing-library/react'
import { App } from 'antd'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { NeededBy, StillUsed } from './NeededBy.tsx'
import { NeedSourcesContext } from './removable.ts'

afterEach(() => vi.unstubAllGlobals())

test('what still needs a thing is listed before words about it, and a source that can’t be read is no "nothing"', async () => {
  playKivo({})
  const sources = [
    async () => [{ text: 'A greeting names it.', isWording: true }],
    async () => [{ text: 'The packet “New client” contains it.' }],
    () => Promise.reject(new Error('x')),
  ]
  const { rerender } = render(
    <NeedSourcesContext value={sources}>
      <NeededBy thing={{ kind: 'form', id: 'f' }} />
    </NeedSourcesContext>,
  )
  await screen.findByText(/New client/)
  expect(screen.getAllByRole('listitem')[0]?.textContent).toMatch(/New client/)
  expect(screen.getByText(/couldn’t check everything/)).toBeTruthy()

  // A greeting goes on giving the right number when that only changes its phone company.
  rerender(
    <App>
      <NeedSourcesContext value={sources}>
        <StillUsed wordsStand thing={{ kind: 'formerMobile', id: '+15035550177' }} />
      </NeedSourcesContext>
    </App>,
  )
  await screen.findByText(/New client/)
  expect(screen.getAllByRole('listitem')).toHaveLength(1)
})

test('what a change has left behind below the edge of the window is said in a toast, and what was there before isn’t', async () => {
  playKivo({})
  const listed = vi.fn<(text: string) => void>()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      readonly seen: (entries: object[]) => void
      constructor(seen: (entries: object[]) => void) {
        this.seen = seen
      }
      observe(target: Element) {
        listed(target.textContent)
        setTimeout(() => this.seen([{ target, intersectionRatio: 0 }]))
      }
      disconnect() {}
    },
  )
  const sources = [async ({ id }: { id: string }) => ['A line rings.', id].map((text) => ({ text }))]
  const page = (id: string) => (
    <App>
      <NeedSourcesContext value={sources}>
        <StillUsed thing={{ kind: 'calendarHours', id, lineId: 'front' }} />
      </NeedSourcesContext>
    </App>
  )
  const { rerender } = render(page('1 visit stays booked.'))
  await screen.findByText('1 visit stays booked.')
  rerender(page('2 visits stay booked.'))
  await screen.findByRole('button', { name: 'Show' })
  expect(screen.getAllByText('2 visits stay booked.')).toHaveLength(2)
  expect(listed).toHaveBeenCalledTimes(1)
})
