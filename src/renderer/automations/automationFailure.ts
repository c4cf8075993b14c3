/*
 * Turns the error codes of automation requests into sentences for the person. automationErrText
 * hands an error and a set of words to failureOf and returns the text; without a set it uses
 * AUTOMATION_FAILURE, and repeatable builds one around the caller's own sentence.
 */
import { failureOf, type FailureWords } from '#renderer/data/reading/failure.ts'

/**
 * Shared by both sets of words, so a new code is added once; repeatable spreads it into a copy and
 * puts UNKNOWN on top.
 */
const CODES = {
  INVALID_WEBHOOK_URL: 'That web address can’t be used. Use a public https:// address.',
  FORM_NOT_FOUND: 'That form was deleted. Choose another.',
  INVALID_FLOW_GRAPH: 'The steps don’t line up. Remove the last step you added and add it again.',
  INVALID_NODE_CONFIG: 'A step isn’t filled in right. Check the step marked below.',
  SMS_NOT_SUPPORTED: 'Texts from automations aren’t sent yet. Remove the Send a text step.',
  SUBJECT_PLACEHOLDER_NOT_ALLOWED: 'Use {first_name} in the message only. The subject can use {practice}.',
  FORBIDDEN: 'Only owners and admins can change automations.',
  rate_limited: 'Too many tries. Wait a bit and try again.',
  NOT_FOUND: 'This automation was deleted.',
  DELETE_UNSUPPORTED: 'Turned off. This server can’t delete automations yet.',
}

export const AUTOMATION_FAILURE: FailureWords = { failure: 'That didn’t work. Try again.', codes: CODES }

/** For what can simply be repeated: a lost answer is told in the same words as a failure. */
export const repeatable = (failure: string): FailureWords => ({ failure, codes: { ...CODES, UNKNOWN: failure } })

export const automationErrText = (error: unknown, words = AUTOMATION_FAILURE): string => failureOf(error, words).text
