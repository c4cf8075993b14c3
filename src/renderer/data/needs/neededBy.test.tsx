import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { NeededBy } from './NeededBy.tsx'
import { NeedSourcesContext } from './removable.ts'

test('what still needs a thing is listed, and a source that can’t be read is no "nothing"', async () => {
  playKivo({})
  const sources = [async () => [{ text: 'The packet “New client” contains it.' }], () => Promise.reject(new Error('x'))]
  render(
    <NeedSourcesContext value={sources}>
      <NeededBy thing={{ kind: 'form', id: 'f' }} />
    </NeedSourcesContext>,
  )
  await screen.findByText(/New client/)
  expect(screen.getByText(/couldn’t check everything/)).toBeTruthy()
})
