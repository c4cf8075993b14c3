/*
 * Checks the wording of the time left, in the thread and in the list, and of failed photo sends.
 */
import { expect, test } from 'vitest'

import { formatTimeLeft, secureStatusText, sendFailureText } from './secureChatWords.ts'

// Now is 0, so expires_at is also the time left. 3,599,000 ms is 3599 seconds, shown as 59:59,
// while the list rounds down to 59 min.
test.each([
  [3_600_000, '1 h 0 min', 'Joined · ends in 1 h 0 min'],
  [3_599_000, '59:59', 'Joined · ends in 59 min'],
  [5000, '0:05', 'Joined · ends in 0 min'],
  [-1, 'Expired', 'Ending'],
])('with %i ms left the thread says %s and the list %s', (expires_at, countdown, row) => {
  expect([formatTimeLeft(expires_at, 0), secureStatusText({ status: 'active', expires_at }, 0)]).toEqual([
    countdown,
    row,
  ])
})

test.each([
  ['upload_url_ATTACHMENT_LIMIT', 'limit of 50 photos'],
  ['send_410', 'this chat has ended'],
  ['send_AUTH_EXPIRED', 'Retrying won’t help'],
  ['upload_500', 'Check your connection'],
])('a photo that failed with %s says "%s"', (reason, words) => expect(sendFailureText(reason)).toContain(words))
