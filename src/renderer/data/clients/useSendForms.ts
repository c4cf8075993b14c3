import { createContext, use } from 'react'

import type { WhatToSend } from '#shared/forms/formsSent.ts'

/** What the sheet starts with. */
export interface SendFormsRequest {
  what?: WhatToSend
  contact?: { name: string; email: string | null; phone: string | null }
  /** The start of the visit that the forms are for. */
  visitAt?: number | undefined
}

/** Forms that a client has got and still has to fill out, also past due. */
export interface FormsToFillOut {
  id: string
  /** They are due when forms sent now for that visit would be. */
  isDueForVisit: boolean
}

export interface SendForms {
  /** Owners and admins, in the practice build. Show a button only when this is true. */
  canSend: boolean
  open: (request?: SendFormsRequest) => void
  toFillOut: (client: { name: string; email: string | null }, visitAt: number) => Promise<FormsToFillOut[]>
}

export const SendFormsContext = createContext<SendForms>({ canSend: false, open: () => {}, toFillOut: async () => [] })

/** Opens the "Send forms to a client" sheet from any page. */
export const useSendForms = (): SendForms => use(SendFormsContext)
