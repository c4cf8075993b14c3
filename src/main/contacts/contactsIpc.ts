/*
 * Answers the app's requests about contact cards and practice contacts. Requests with arguments
 * pass a schema in `checked` before their handler runs, and the handlers only pass the values on.
 * Those for cards mostly add the practice id of the session, while those for practice contacts go
 * straight to `peopleApi`.
 */
import { z } from 'zod'

import { requireSession } from '#main/core/session/currentSession.ts'
import { checked, optionalNumber, recordId, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import { currentLineIds } from '#main/lines/currentLineIds.ts'
import type { ContactInput } from '#shared/clients/contacts.ts'
import { E164_RE } from '#shared/clients/phone.ts'
import type { contacts, people } from '#shared/ipcChannels/contacts.ts'
import { isDay } from '#shared/time/day.ts'

import { contactLookups, contactsService, peopleApi } from './contactsService.ts'
import { personIdSchema } from './payments/contactPaymentsIpc.ts'

/**
 * Asked for at each request and never taken from the arguments, so a caller can't choose the
 * practice.
 */
const inPractice = async () => (await requireSession()).practiceId

/**
 * The key may be left out, but an explicit undefined is refused.
 */
const text = z.string().exactOptional()
/**
 * A plain `z.object` drops keys it doesn't know without an error, unlike the strict objects for
 * consents below.
 */
const card = z.object({
  displayName: text,
  email: text,
  company: text,
  label: text,
  notes: text,
})
/** `contactFields.ts` cleans each field. */
const person = recordOfType<ContactInput>()

/**
 * A day, alone or with a time, whose seconds and zone may be missing: '2026-06-01' and
 * '2026-06-01T09:30Z' fit, '2026-6-1' doesn't.
 */
const day = /^\d{4}-\d{2}-\d{2}([T ]\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/
/**
 * The date needs all three checks. The pattern fixes the form, `isDay` refuses days that don't
 * exist, which `Date.parse` may roll over into the next month, and `Date.parse` refuses times such
 * as 25:00.
 */
const recordConsentSchema = z.strictObject({
  personId: personIdSchema,
  input: z.strictObject({
    number: z.string().regex(E164_RE, 'Invalid phone'),
    scriptVersion: z.string().regex(/^[a-z0-9_]{1,40}$/, 'Invalid script version'),
    scriptCoversPayments: z.boolean(),
    date: z
      .string()
      .max(40, 'Invalid date')
      .refine((date) => day.test(date) && isDay(date.slice(0, 10)) && !Number.isNaN(Date.parse(date)), 'Invalid date'),
  }),
})

/**
 * Lookups by number and the full list go through `contactLookups`, not `contactsService`, so that
 * they answer with practice contacts where the build has them. `PEOPLE_CREATE` needs `sharesPhone`
 * to be true before it allows for a shared number; left out, it is a plain create.
 */
export const contactHandlers: HandlersOf<{ contacts: typeof contacts; people: typeof people }> = {
  CONTACTS_CREATE: checked(z.object({ input: card.extend({ phoneNorm: z.string() }) }), async ({ input }) =>
    contactsService.create(await inPractice(), input),
  ),
  CONTACTS_UPDATE: checked(strings('id').extend({ patch: card }), async ({ id, patch }) =>
    contactsService.update(await inPractice(), id, patch),
  ),
  CONTACTS_REMOVE: checked(strings('id'), async ({ id }) => contactsService.remove(await inPractice(), id)),
  CONTACTS_COUNT_UNSENT: () => contactsService.countUnsent(),
  CONTACTS_PUSH_ALL: async () => {
    const practiceId = await inPractice()
    // Only the first line is used. Without one this throws, so that the caller doesn't take the
    // push for done.
    const [lineId] = currentLineIds()
    if (!lineId) throw new Error('No line available for push')
    return contactsService.pushAll(practiceId, lineId)
  },
  CONTACTS_GET_BY_PHONE: checked(strings('phoneNorm'), async ({ phoneNorm }) =>
    contactLookups.getByPhone(await inPractice(), phoneNorm),
  ),
  CONTACTS_LIST_ALL: async () => contactLookups.listAll(await inPractice()),
  CONTACTS_BATCH_LOOKUP: checked(z.object({ phones: z.array(z.string()) }), async ({ phones }) =>
    contactLookups.names(await inPractice(), phones),
  ),

  PEOPLE_STATE: peopleApi.state,
  PEOPLE_LIST: peopleApi.list,
  PEOPLE_CHANGES: checked(z.object({ cursor: z.string().nullable() }), ({ cursor }) => peopleApi.changes(cursor)),
  PEOPLE_PAST_OWNERS: peopleApi.pastOwners,
  PEOPLE_CHANNEL_PREFS: checked(z.object({ to: z.array(z.string()) }), ({ to }) => peopleApi.channelPrefs(to)),
  PEOPLE_CREATE: checked(z.object({ input: person, sharesPhone: z.boolean().optional() }), ({ input, sharesPhone }) =>
    sharesPhone ? peopleApi.createSharing(input) : peopleApi.create(input),
  ),
  PEOPLE_UPDATE: checked(strings('personId').extend({ patch: person }), ({ personId, patch }) =>
    peopleApi.update(personId, patch),
  ),
  PEOPLE_NOTE_VISIT: checked(z.object({ personId: personIdSchema, visitId: recordId }), ({ personId, visitId }) =>
    peopleApi.noteVisit(personId, visitId),
  ),
  PEOPLE_REMOVE: checked(strings('personId').extend({ rev: optionalNumber }), ({ personId, rev }) =>
    peopleApi.remove(personId, rev),
  ),
  PEOPLE_MERGE: checked(strings('keepId', 'dropId'), ({ keepId, dropId }) => peopleApi.merge(keepId, dropId)),
  PEOPLE_RECORD_CONSENT: checked(recordConsentSchema, ({ personId, input }) =>
    peopleApi.recordConsent(personId, input),
  ),
}
