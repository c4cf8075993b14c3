import { z } from 'zod'

import { requireSession } from '#main/core/session/currentSession.ts'
import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import { currentLineIds } from '#main/lines/currentLineIds.ts'
import { E164_RE } from '#shared/contactPayments.ts'
import { isDay } from '#shared/day.ts'
import type { contacts, people } from '#shared/ipcChannels/contacts.ts'
import { numberOrNull, recordOf, textOrNull, textsIn } from '#shared/read.ts'

import { contactLookups, contactsService, peopleApi } from './contactsService.ts'
import { personIdSchema } from './payments/contactPaymentsIpc.ts'

/** The practice, and the line whose feed carries changes to the other computers. */
async function feedTarget(argument: unknown) {
  const { token, practiceId } = await requireSession()
  const lineId = textOrNull(recordOf(argument).lineId) ?? currentLineIds()[0]
  return { practiceId, syncContext: lineId ? { lineId, token } : undefined }
}

const inPractice = async () => (await requireSession()).practiceId

const day = /^\d{4}-\d{2}-\d{2}([T ]\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/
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

export const contactHandlers: HandlersOf<{ contacts: typeof contacts; people: typeof people }> = {
  CONTACTS_CREATE: async (argument) => {
    const { practiceId, syncContext } = await feedTarget(argument)
    return contactsService.create(practiceId, argument.input, syncContext)
  },
  CONTACTS_UPDATE: async (argument) => {
    const { practiceId, syncContext } = await feedTarget(argument)
    return contactsService.update(practiceId, argument.id, argument.patch, syncContext)
  },
  CONTACTS_REMOVE: async (argument) => {
    const { practiceId, syncContext } = await feedTarget(argument)
    return contactsService.remove(practiceId, argument.id, syncContext)
  },
  CONTACTS_PUSH_ALL: async () => {
    const { practiceId, syncContext } = await feedTarget(null)
    if (!syncContext) throw new Error('No line available for push')
    return contactsService.pushAll(practiceId, syncContext)
  },
  CONTACTS_GET_BY_PHONE: async ({ phoneNorm }) => contactLookups.getByPhone(await inPractice(), phoneNorm),
  CONTACTS_LIST_ALL: async () => contactLookups.listAll(await inPractice()),
  CONTACTS_BATCH_LOOKUP: async ({ phones }) => contactLookups.names(await inPractice(), textsIn(phones)),

  PEOPLE_STATE: peopleApi.state,
  PEOPLE_LIST: peopleApi.list,
  PEOPLE_CHANGES: ({ cursor }) => peopleApi.changes(textOrNull(cursor)),
  PEOPLE_PAST_OWNERS: peopleApi.pastOwners,
  PEOPLE_CHANNEL_PREFS: ({ to }) => peopleApi.channelPrefs(textsIn(to)),
  PEOPLE_CREATE: ({ input }) => peopleApi.create(recordOf(input)),
  PEOPLE_UPDATE: ({ personId, patch }) => peopleApi.update(String(personId), recordOf(patch)),
  PEOPLE_REMOVE: ({ personId, rev }) => peopleApi.remove(String(personId), numberOrNull(rev) ?? undefined),
  PEOPLE_MERGE: ({ keepId, dropId }) => peopleApi.merge(String(keepId), String(dropId)),
  PEOPLE_RECORD_CONSENT: checked(recordConsentSchema, ({ personId, input }) =>
    peopleApi.recordConsent(personId, input),
  ),
}
