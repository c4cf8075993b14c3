/*
 * Plays sources with fixed answers into the context and reads what the two lists render from them.
 * The same three sources serve both halves: one gives words, one a packet, one rejects. First the
 * dialog's list shows order and incompleteness, then the list beside a changed setting shows the
 * filter for words.
 */
import { render, screen, waitFor } from '@testing-library/react'
import { App } from 'antd'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { NeededBy, StillUsed } from './NeededBy.tsx'
import { NeedSourcesContext, type Need } from './removable.ts'

afterEach(() => vi.unstubAllGlobals())

test('what still needs a thing is listed before words about it, and a source that can’t be read is no "nothing"', async () => {
  playKivo({})
  // Both kinds get the same answer, so the sources needn't change when the thing turns from a form
  // into a number.
  const needing = (needsOf: () => Promise<Need[]>) => async () => ({ form: needsOf, formerMobile: needsOf })
  const sources = [
    needing(async () => [{ text: 'A greeting gives it.', isWording: true }]),
    needing(async () => [{ text: 'The packet “New client” contains it.' }]),
    needing(() => Promise.reject(new Error('x'))),
  ]
  const { rerender } = render(
    <NeedSourcesContext value={sources}>
      <NeededBy thing={{ kind: 'form', id: 'f' }} />
    </NeedSourcesContext>,
  )
  await screen.findByText(/New client/)
  // The greeting's source comes first, yet wording sorts as 2 and the packet as 1.
  expect(screen.getAllByRole('listitem')[0]?.textContent).toMatch(/New client/)
  expect(screen.getByText(/couldn’t check everything/)).toBeTruthy()

  // A greeting goes on giving the right number when that only changes its phone company.
  const besideNumber = (id: string, asked: typeof sources) => (
    <App>
      <NeedSourcesContext value={asked}>
        <StillUsed wordsStand thing={{ kind: 'formerMobile', id }} />
      </NeedSourcesContext>
    </App>
  )
  rerender(besideNumber('+15035550177', sources))
  await screen.findByText(/New client/)
  expect(screen.getAllByRole('listitem')).toHaveLength(1)
  // Only the rejecting source is left. The new id asks anew, and the packet may stay on screen
  // until that answer is in, hence the wait.
  rerender(besideNumber('+15035550178', sources.slice(2)))
  await waitFor(() => expect(screen.queryByRole('listitem')).toBeNull())
  expect(screen.getByText(/couldn’t check everything/)).toBeTruthy()
})
