/*
 * Takes the knowledge tab through a failed read, a retry and a save, with a faked bridge whose
 * update returns the stored record with the changes laid over it.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { App } from 'antd'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { PracticeKnowledge } from '#shared/practice/receptionist.ts'

import { AiKnowledgeTab } from './AiKnowledgeTab.tsx'

test('unread knowledge can’t be overwritten, and a save sends only what was edited', async () => {
  const stored: PracticeKnowledge = {
    address: '1 Oak St',
    faqs: [{ question: 'Parking?', answer: 'No.', suggest: true }],
  }
  // Only the first read fails. The editor, and with it the save button, can't be found until 'Try
  // again' has read the record.
  const get = vi.fn<() => Promise<PracticeKnowledge>>(async () => stored).mockRejectedValueOnce(new Error('DOWN'))
  const update = vi.fn<(data: PracticeKnowledge) => Promise<PracticeKnowledge>>(async (data) => ({
    ...stored,
    ...data,
  }))
  playKivo({ aiKnowledge: { get, update }, users: { list: async () => [] } })
  render(<AiKnowledgeTab admin />, { wrapper: App })

  fireEvent.click(await screen.findByRole('button', { name: 'Try again' }))
  const answer = await screen.findByLabelText('Answer 1')
  fireEvent.change(answer, { target: { value: 'Yes.' } })
  fireEvent.click(screen.getByRole('button', { name: 'Save Changes' }))
  // Typed after the save was started: it must stay out of what is sent, and must not be
  // overwritten by the old address that the update returns.
  fireEvent.change(screen.getByLabelText('Address'), { target: { value: '2 Oak St' } })
  await waitFor(() => expect(update).toHaveBeenCalled())
  expect(update.mock.calls).toEqual([[{ faqs: [{ question: 'Parking?', answer: 'Yes.', suggest: true }] }]])
  await screen.findByText('AI knowledge saved')
  expect(screen.getByLabelText('Address')).toHaveProperty('value', '2 Oak St')
})
