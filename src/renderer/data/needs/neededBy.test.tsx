import { render, screen, within } from '@testing-library/react'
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

test('what changes have left behind below the edge of the window is said in a toast, which leads there from a closed dialog', async () => {
  playKivo({})
  const listed = vi.fn<(text: string) => void>()
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      readonly targets: Element[] = []
      constructor(seen: (entries: object[]) => void) {
        setTimeout(() => seen(this.targets.map((target) => ({ target, intersectionRatio: 0 }))))
      }
      observe(target: Element) {
        listed(target.textContent)
        this.targets.push(target)
      }
      disconnect() {}
    },
  )
  const opened = vi.fn<(event: Event) => void>()
  window.addEventListener('kivo-navigate', opened, { once: true })
  const sources = [
    async ({ id }: { id: string }) => ['A line rings.', ...id.split(',')].map((text) => ({ text, path: `/${text}` })),
  ]
  const page = (id: string | null) => (
    <App>
      <NeedSourcesContext value={sources}>
        {id && <StillUsed unsaved thing={{ kind: 'calendarHours', id, lineId: 'front' }} />}
      </NeedSourcesContext>
    </App>
  )
  const { rerender } = render(page('1 visit stays.'))
  await screen.findByText('1 visit stays.')
  rerender(page('2 visits stay.'))
  await screen.findByRole('button', { name: 'Show' })
  expect(screen.getAllByText('2 visits stay.')).toHaveLength(2)
  expect(listed).toHaveBeenCalledTimes(1)

  rerender(page('2 visits stay.,Another stays.'))
  const toast = await screen.findByText('Another stays. There’s more to see.')
  rerender(page(null))
  within(toast).getByRole('button', { name: 'Show' }).click()
  expect(opened).toHaveBeenCalledWith(expect.objectContaining({ detail: '/Another stays.' }))
})
