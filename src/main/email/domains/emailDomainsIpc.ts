/*
 * Checks the arguments of the e-mail domain channels and hands them to a service that is imported
 * on demand. Each channel runs its strict schema through `orElse`, which answers a bad argument or
 * a failed call with an `ok: false` record instead of an error. That record holds a code, or for
 * the test e-mail a message.
 */
import { z } from 'zod'

import { orElse } from '#main/email/orElse.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import { CONNECT_TEMPLATES, DOMAIN_ID_PATTERN, STEPS_ADDRESS_MAX, TEST_TEXT } from '#shared/email/emailDomains.ts'
import type { emailDomains } from '#shared/ipcChannels/email.ts'

/**
 * A failed import rejects inside the call that `orElse` runs, so it gets the channel's `failure`
 * answer.
 */
const service = async () => (await import('./emailDomainsService.ts')).emailDomains

const domain_id = z.string().regex(DOMAIN_ID_PATTERN)

const emailDomainClaimSchema = z.strictObject({
  domain: z
    .string()
    .min(3)
    .max(253)
    .regex(/^[^\s\p{Cc}/\\@?#:]*$/u),
})
const emailDomainIdSchema = z.strictObject({ domain_id })
const emailConnectSchema = z.strictObject({ domain_id, template: z.enum(CONNECT_TEMPLATES) })
const emailSendStepsSchema = z.strictObject({
  domain_id,
  to: z
    .string()
    .min(3)
    .max(STEPS_ADDRESS_MAX)
    .regex(/^[^\s\p{Cc}]*$/u),
  // The service has the last word on a note, so that its sentence can say what is wrong with it.
  note: z.string().max(2000).nullable(),
})
/**
 * The channel can be called with no argument at all, but an object with a key in it is refused.
 */
const emailTestSchema = z.strictObject({}).optional()

/**
 * Gives back a function, since `orElse` asks for the answer only when it needs one. The type
 * parameter keeps the exact code in the type, not just `string`.
 */
const refusing =
  <Code extends string>(code: Code) =>
  () =>
    ({ ok: false, code }) as const
const failed = refusing('failed')
const unsent = () => ({ ok: false, message: TEST_TEXT.failed }) as const

export const emailDomainHandlers: HandlersOf<typeof emailDomains> = {
  EMAIL_DOMAINS_CLAIM: orElse(emailDomainClaimSchema, async (input) => (await service()).claim(input), {
    badArgument: failed,
    failure: failed,
  }),
  EMAIL_DOMAINS_CHECK: orElse(emailDomainIdSchema, async (input) => (await service()).check(input), {
    badArgument: failed,
    failure: failed,
  }),
  EMAIL_DOMAINS_CONNECT_URL: orElse(emailConnectSchema, async (input) => (await service()).connectUrl(input), {
    badArgument: failed,
    failure: failed,
  }),
  EMAIL_OPEN_CONNECT: orElse(emailConnectSchema, async (input) => (await service()).openConnect(input), {
    badArgument: refusing('blocked'),
    failure: failed,
  }),
  EMAIL_DOMAINS_SEND_STEPS: orElse(emailSendStepsSchema, async (input) => (await service()).sendSteps(input), {
    badArgument: refusing('INVALID_ADDRESS'),
    failure: failed,
  }),
  EMAIL_TEST: orElse(emailTestSchema, async () => (await service()).sendTest(), {
    badArgument: unsent,
    failure: unsent,
  }),
}
