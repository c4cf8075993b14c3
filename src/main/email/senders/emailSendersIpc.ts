/*
 * Checks the arguments of the sender and e-mail key channels, then calls the senders service or
 * the address keys. The list and the writes answer a bad argument or a failure with a record,
 * while `EMAIL_ADDRESS_OPEN` fails with an error whose message is fixed or has a known form. The
 * senders service is imported on demand; the address keys are imported at the start.
 */
import { z } from 'zod'

import { orElse, rejecting } from '#main/email/orElse.ts'
import { recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { emailKeysStatusView } from '#main/keys/addresses/addressKeyManagerCore.ts'
import { addressKeys } from '#main/keys/addresses/addressKeysService.ts'
import { DOMAIN_ID_PATTERN } from '#shared/email/emailDomains.ts'
import type { emailSenders } from '#shared/ipcChannels/email.ts'
import type { emailKeys } from '#shared/ipcChannels/keys.ts'

const service = async () => (await import('./emailSendersService.ts')).emailSenders

/**
 * A slash is refused because a member's id becomes one segment of a request path when a reader is
 * removed.
 */
const memberSub = z.string().regex(/^[^/\s]{1,200}$/)
/**
 * U+2028 and U+2029 break lines but are not in `Cc`, so they are named on their own to keep a name
 * on one line.
 */
const displayName = z.string().regex(/^[^\p{Cc}\u2028\u2029]{1,200}$/u)

/**
 * `op` picks the schema, and each one is strict: a `rename` that also carries a `signature` is
 * refused.
 */
const emailSenderSaveSchema = z.discriminatedUnion('op', [
  z.strictObject({
    op: z.literal('add'),
    local_part: z.string().regex(/^[A-Za-z0-9._-]{1,64}$/),
    domain_id: z.string().regex(DOMAIN_ID_PATTERN),
    display_name: displayName,
    kind: z.enum(['practice', 'personal']),
    owner_sub: memberSub.optional(),
  }),
  z.strictObject({ op: z.literal('rename'), sender_id: recordId, display_name: displayName }),
  z.strictObject({ op: z.literal('signature'), sender_id: recordId, signature: z.string().max(4000).nullable() }),
  z.strictObject({ op: z.literal('remove'), sender_id: recordId }),
])

/**
 * `confirm_all` is either true or left out; an explicit false fails the check.
 */
const emailReadersSchema = z.discriminatedUnion('op', [
  z.strictObject({
    op: z.literal('set'),
    sender_id: recordId,
    readers: z.array(memberSub).max(50),
    added: z.array(memberSub).max(50),
    confirm_all: z.literal(true).optional(),
  }),
  z.strictObject({ op: z.literal('remove'), sender_id: recordId, sub: memberSub }),
])

const emailTeamSwitchSchema = z.strictObject({
  team_regular_allowed: z.boolean(),
  confirm: z.literal('regular_email_part2').optional(),
})

/**
 * Base64 holds three bytes in four characters, so the upper limit lets through about 10.9 million
 * bytes.
 */
const emailAddressOpenSchema = z.strictObject({
  scopeKeyId: recordId,
  keyVersion: z.int().min(1).max(1_000_000),
  ciphertextB64: z.string().min(16).max(14_500_000),
})

/**
 * The list accepts any argument, so this answer comes from a service that failed to load or
 * rejected.
 */
const unread = () => ({ state: 'error' }) as const
const failure = (code: string) => () => ({ ok: false, code }) as const
const writes = { badArgument: failure('invalid_request'), failure: failure('failed') }

/**
 * Only a message in the form of an address code gets through: `address_not_found` does, while
 * `address_404` or a longer sentence is replaced, so no other error text reaches the caller.
 */
function openFailure(error: unknown): never {
  const message = error instanceof Error ? error.message : ''
  throw new Error(/^address_[a-z_]+$/.test(message) ? message : 'address_open_failed')
}

export const emailSenderHandlers: HandlersOf<typeof emailSenders & { keys: typeof emailKeys }> = {
  EMAIL_SENDERS_LIST: orElse(z.unknown(), async () => (await service()).list(), {
    badArgument: unread,
    failure: unread,
  }),
  EMAIL_SENDERS_SAVE: orElse(emailSenderSaveSchema, async (change) => (await service()).save(change), writes),
  EMAIL_SENDERS_READERS: orElse(emailReadersSchema, async (change) => (await service()).readers(change), writes),
  EMAIL_SETTINGS_SAVE: orElse(emailTeamSwitchSchema, async (change) => (await service()).saveSettings(change), writes),
  EMAIL_ADDRESS_OPEN: orElse(
    emailAddressOpenSchema,
    async ({ scopeKeyId, keyVersion, ciphertextB64 }) => addressKeys.open(scopeKeyId, keyVersion, ciphertextB64),
    { badArgument: rejecting('invalid_request'), failure: openFailure },
  ),
  EMAIL_KEYS_STATUS: () => emailKeysStatusView(addressKeys.status()),
}
