import { createContext, use } from 'react'

import type { WhatToSend } from '#shared/forms/formsSent.ts'

/** What the sheet starts with. */
export interface SendFormsRequest {
  what?: WhatToSend
  contact?: { name: string; email: string | null; phone: string | null }
  /** The start of the visit that the forms are for. */
  visitAt?: number | undefined
}

export interface SendForms {
  /** Owners and admins, in the practice build. Show a button only when this is true. */
  canSend: boolean
  open: (request?: SendFormsRequest) => void
  /** What the client still has to fill out, also past due, and whether forms sent now for the visit would be due then, too. */
  toFillOut: (
    client: { name: string; email: string | null },
    visitAt: number,
  ) => Promise<{ id: string; isDueForVisit: boolean }[]>
}

export const SendFormsContext = createContext<SendForms>({ canSend: false, open: () => {}, toFillOut: async () => [] })

/** Opens the "Send forms to a client" sheet from any page. */
export const useSendForms = (): SendForms => use(SendFormsContext)
