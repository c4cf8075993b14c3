/*
 * Checks how `mergeDrafts` combines two edits of the same step.
 */
import { expect, test } from 'vitest'

import { mergeDrafts } from './mergeDrafts.ts'

test('whoever was taken off a step’s emails meanwhile doesn’t come back with an edit of the same step', () => {
  const draft = (...to: string[]) => ({
    name: 'Hello',
    formId: 'form',
    steps: [{ id: 'email', type: 'action.email_notify', position: { x: 0, y: 0 }, data: { to } }],
  })
  // From sam and lee, the edit added desk, while the newest draft dropped sam and added dana.
  const merged = mergeDrafts(draft('sam', 'lee'), draft('sam', 'lee', 'desk'), draft('lee', 'dana'))
  expect(merged).toEqual(draft('lee', 'dana', 'desk'))
})
