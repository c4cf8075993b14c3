/*
 * Serves the three mailing address channels. Only a save carries input, and it must fit the strict
 * address schema before the service is imported and called.
 */
import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/practice.ts'

import { mailingAddressInputSchema } from './mailingAddressRecords.ts'

const service = async () => (await import('./mailingAddressService.ts')).mailingAddressService

/**
 * Picks just these channels from lines, whose others have their handlers elsewhere.
 */
type Channels = Pick<typeof lines, 'getMailingAddress' | 'saveMailingAddress' | 'removeMailingAddress'>

export const mailingAddressHandlers: HandlersOf<Channels> = {
  LINES_GET_MAILING_ADDRESS: async () => (await service()).get(),
  LINES_SAVE_MAILING_ADDRESS: checked(mailingAddressInputSchema, async (address) => (await service()).save(address)),
  LINES_REMOVE_MAILING_ADDRESS: async () => (await service()).remove(),
}
