import { expect, test } from 'vitest'

import { offLineQuestion } from './offLineQuestion.ts'

const SAM = { name: 'Sam Okafor', isMe: false, isLast: false }

test('whoever takes somebody off a line reads what is lost with them, and nothing where nothing is', () => {
  expect(offLineQuestion(SAM)).toBeNull()
  expect(offLineQuestion({ ...SAM, isLast: true })?.text).toMatch(/it then rings nobody/)
  expect(offLineQuestion({ ...SAM, othersSilent: true })?.text).toMatch(/may then reach nobody/)
  expect(offLineQuestion({ ...SAM, isMe: true })?.text).toMatch(/leave your Today/)
  // Owners and admins go on seeing who waits on a line without people.
  expect(offLineQuestion({ ...SAM, isMe: true, isLast: true })?.text).not.toMatch(/leave your Today/)
})
