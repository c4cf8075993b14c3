import { useLoad } from '#renderer/data/reading/useLoad.ts'

export const ADDRESSES_KEY = ['lines', 'emergencyAddresses'] as const

/** The practice's 911 addresses. Null comes from a service that keeps none; a failed read is `failed`, never null. */
export const useEmergencyAddresses = (enabled = true) =>
  useLoad({
    key: ADDRESSES_KEY,
    load: () => window.kivo.lineControls.emergencyAddresses(),
    live: { signals: ['line'], pageEvents: ['kivo:e911-setup'], pollMs: false },
    enabled,
  })
