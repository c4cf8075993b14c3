/*
 * Maps the email channels to the settings and setup objects. Each entry hands orElse a schema, the
 * call to make and the fallback answers for a bad argument or a failure.
 */
import { z } from 'zod'

import { orElse } from '#main/email/orElse.ts'
import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { EmailSetupFailure } from '#shared/email/emailSettings.ts'
import type { emailSettings, emailSetup } from '#shared/ipcChannels/email.ts'

/**
 * Imported inside the call, so loading the handlers doesn't load the service; later calls get the
 * same module instance.
 */
const service = () => import('./emailSetupService.ts')

const noArgument = z.unknown()
const termsVersion = z.string().regex(/^[A-Za-z0-9.-]{1,16}$/)

const emailTermsAcceptSchema = z.strictObject({ terms_version: termsVersion, aup_version: termsVersion })

const emailSetupSchema = z.strictObject({
  local_part: z.string().min(1).max(64),
  display_name: z.string().min(1).max(200),
  request_key: z.string().regex(/^[A-Za-z0-9_-]{16,128}$/),
})

/**
 * Settings and usage fall back to a state, the other channels to ok: false, so that a fallback has
 * the shape its channel answers with.
 */
const unread = () => ({ state: 'error', code: 'failed' }) as const
const failed = (): EmailSetupFailure => ({ ok: false, code: 'failed' })

const reads = { badArgument: unread, failure: unread }
/**
 * EMAIL_TERMS takes these too, although it only reads, because its answer has the ok-and-code
 * shape.
 */
const writes = { badArgument: failed, failure: failed }

export const emailSetupHandlers: HandlersOf<typeof emailSettings & typeof emailSetup> = {
  EMAIL_SETTINGS: orElse(noArgument, async () => (await service()).emailSettings.settings(), reads),
  EMAIL_USAGE: orElse(noArgument, async () => (await service()).emailSettings.usage(), reads),
  EMAIL_TERMS: orElse(noArgument, async () => (await service()).emailSetup.terms(), writes),
  EMAIL_TERMS_ACCEPT: orElse(
    emailTermsAcceptSchema,
    async (versions) => (await service()).emailSetup.acceptTerms(versions),
    writes,
  ),
  EMAIL_SETUP: orElse(emailSetupSchema, async (input) => (await service()).emailSetup.setup(input), writes),
}
