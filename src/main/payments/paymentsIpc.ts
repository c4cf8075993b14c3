import { z } from 'zod'

import { withOfflineLimit } from '#main/core/api/offlineLimit.ts'
import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { E164_RE } from '#shared/contactPayments.ts'
import type { payments } from '#shared/ipcChannels/payments.ts'

const service = async () => (await import('./paymentsService.ts')).paymentsService

const askSchema = z.strictObject({ lineId: recordId, phone: z.string().regex(E164_RE, 'Invalid phone') })

export const paymentHandlers: HandlersOf<Pick<typeof payments, 'capability' | 'consentScript' | 'askTextingConsent'>> =
  {
    PAYMENTS_CAPABILITY: async () => (await service()).capability(),
    PAYMENTS_CONSENT_SCRIPT: withOfflineLimit(async () => (await service()).consentScript()),
    PAYMENTS_ASK_TEXTING_CONSENT: withOfflineLimit(
      checked(askSchema, async ({ lineId, phone }) => (await service()).askTextingConsent(lineId, phone)),
    ),
  }
